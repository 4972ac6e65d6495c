/*
 * Runs analysis orders on one detached thread, which starts with the first order and ends once the
 * queue is empty. withoutKnown() first reduces an order to items that have a thumbnail and lack a
 * wanted aspect. walkPictures() then analyzes these on several threads and saves the results
 * through the `store` functions that the look callback returns. picturesAmong() turns a selection
 * into the sources that such an order needs. The queue and its running flag share one mutex, while
 * deleteFeaturePrints() edits a catalog directly, without the queue.
 */
#include "mediatools/analysis/imageanalysis.h"

#include "catalog/entries/itemreads.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/listedprogress.h"
#include "mediatools/analysis/analysis.texts.h"
#include "platform/desktop/desktop.h"
#include "search/findengine.h"

#include <QMap>
#include <QThread>
#include <deque>
#include <thread>

namespace {
// The waiting orders, and the thread that handles them.
class ImageAnalysis {
public:
    void add(AnalysisOrder &&order)
    {
        const std::lock_guard lock(m_mutex);
        m_orders.push_back(std::move(order));
        // exchange() sets the flag and returns its old value, so a thread starts only if none is
        // running. For two orders in quick succession it returns false, then true, and the second
        // order just joins the queue.
        if (!std::exchange(m_isRunning, true))
            std::thread([this] { run(); }).detach();
    }
    bool isRunning()
    {
        const std::lock_guard lock(m_mutex);
        return m_isRunning;
    }

private:
    std::optional<AnalysisOrder> next()
    {
        const std::lock_guard lock(m_mutex);
        // Finding the queue empty and clearing the flag happen under one lock. Otherwise add()
        // could push an order in between, see a running thread, and leave the order waiting
        // although that thread is about to end.
        m_isRunning = !m_orders.empty();
        if (!m_isRunning)
            return {};
        AnalysisOrder order = std::move(m_orders.front());
        m_orders.pop_front();
        return order;
    }
    void run();

    std::mutex m_mutex;
    std::deque<AnalysisOrder> m_orders;
    bool m_isRunning = false;
};

ImageAnalysis &imageAnalysis()
{
    // Never deleted, because its thread may still run when the program exits.
    static auto *const analysis = new ImageAnalysis;
    return *analysis;
}

// A new look takes the aspects as ordered; otherwise stored ones are left out. If Faces, Tags and
// Text are ordered (1 + 2 + 4 = 7) and Tags are known, 7 & ~2 = 5 remains: Faces and Text. If
// nothing remains, the result is 0, and withoutKnown() skips the item.
PictureAspects wantedOf(const ItemReader &item, const AnalysisOrder &order)
{
    return order.isNewLook ? order.aspects : order.aspects & ~knownAspects(item.details());
}

// Returns only the files that have something left to analyze. Sets `error` if the catalog can't be loaded.
PictureSource withoutKnown(const PictureSource &source, const AnalysisOrder &order, int &error)
{
    const CatalogSnapshot snapshot(source.catalog);
    if (snapshot.result())
        error = snapshot.result();
    std::vector<quint32> wanted;
    const auto add = [&](const ItemRecord *record) {
        if (!record || record->isFolder() || !(record->flags & ItemFlag::HasBlocks))
            return;
        const ItemReader item(snapshot, record->id);
        if (itemAttribute(item, ItemAttribute::HasThumbnail) && wantedOf(item, order))
            wanted.push_back(record->id);
    };
    if (source.items) {
        for (const quint32 item : *source.items)
            add(snapshot.data().record(item));
    } else {
        for (quint64 i = 0; i < snapshot.data().count(); ++i)
            add(snapshot.data().recordAt(i));
    }
    PictureSource left(snapshot, std::move(wanted));
    // The ids in `source` belong to its version. After an update they may stand for other items,
    // so the source is emptied, and carryOut() then leaves it out.
    if (left.version != source.version)
        left.items->clear();
    return left;
}

// People are waiting for the search, and it needs all cores.
void giveWayToSearches(const Progress &progress)
{
    constexpr int msBetweenLooks = 50;
    // Cancellation is checked here as well, or Cancel would have no effect until the search ends.
    while (findIsRunning() && !progress.isCancelled())
        QThread::msleep(msBetweenLooks);
}

// During an update, results can't be saved. Once it ends, they would belong to outdated items.
bool wasUpdatedMeanwhile(const PictureSource &source, bool someAreUnsaved)
{
    const CatalogRef now = CatalogList::singleton().find(source.catalog->id());
    // A catalog that is no longer in the list doesn't count, because its items can't be analyzed
    // again.
    return now && (someAreUnsaved || UpdateMark::of(now->contents()) != source.version);
}

// Returns false if people canceled.
bool carryOut(const AnalysisOrder &order)
{
    std::vector<PictureSource> sources;
    quint64 total = 0;
    int error = 0;
    for (const PictureSource &all : order.sources) {
        PictureSource source = withoutKnown(all, order, error);
        total += source.count();
        if (source.count() > 0)
            sources.push_back(std::move(source));
    }
    if (total == 0) {
        // Holds `error` by value, so the message doesn't depend on this function still running.
        const auto tell = [error] {
            if (error)
                return ioError(Text::ToAnalyzeImages, error);
            displayMessageAndInformation(Text::NothingToAnalyze(), Text::OnlyNewPhotosAreAnalyzed());
        };
        RunLoop::onMain(tell, false);
        return true;
    }
    const platform::StayAwake awake("Image Analyzer");
    ListedProgress progress({.title = Text::AnalyzingImages(), .total = total, .stopButton = Text::Cancel},
        ListedProgress::Pause::Possible);
    // Counts results whose `store` hasn't been called. The analyzing threads raise it and the main
    // thread lowers it, so it must be atomic. If 3 pictures gave results and the walk dropped one
    // of them, 1 remains at the end, and people are told that the analysis is incomplete.
    std::atomic<int> unsaved = 0;
    const auto look = [&](WalkedPicture &picture) {
        giveWayToSearches(progress);
        if (progress.isCancelled())
            return PictureNews();
        // An item is in the list if at least one aspect is missing, so the aspects are worked out
        // again here to skip those it already has.
        PictureNews news = imageEngineAnalyseOneImage(picture.image(), wantedOf(picture.item(), order))
                               .asNews(false, order.isNewLook);
        if (news.store) {
            ++unsaved;
            news.store = [&unsaved, store = news.store](ItemEditor &item) {
                --unsaved;
                return store(item);
            };
        }
        return news;
    };
    if (walkPictures(sources, {.look = look}, progress) == Result::Cancelled)
        return false;
    const auto isIncomplete = [&](const PictureSource &source) {
        return wasUpdatedMeanwhile(source, unsaved > 0);
    };
    if (std::ranges::any_of(sources, isIncomplete))
        RunLoop::onMain(
            [] { displayMessageAndInformation(Text::AnalysisIsIncomplete(), Text::HowToAnalyzeTheRest()); },
            false);
    return true;
}

void ImageAnalysis::run()
{
    while (const std::optional<AnalysisOrder> order = next()) {
        if (carryOut(*order))
            continue;
        // The running flag stays true until next() finds no order. An order that is added after
        // this block is therefore handled by the same thread.
        const std::lock_guard lock(m_mutex);
        m_orders.clear();
    }
}
}

std::vector<PictureSource> picturesAmong(const ItemList &items)
{
    std::vector<PictureSource> sources;
    QMap<quint32, std::vector<quint32>> chosen;
    ItemList containers;
    for (const ItemRef &item : items) {
        const pmrToken real = item->realToken();
        if (real.theClass == ItemClass::Item)
            chosen[real.catID].push_back(real.catItemID);
        else
            containers << item;
    }
    const auto isLocked = [](const CatalogRef &catalog) {
        if (catalog && catalog->block().mCatalogStatus != CatalogStatus::Writable)
            TavDebugLog(formatText("Image Analyzer: '%@' is locked", {catalog->name()}));
        return !catalog || catalog->block().mCatalogStatus != CatalogStatus::Writable;
    };
    for (const ItemRef &item : VextalItem::catalogListFromItemList(containers)) {
        const CatalogRef catalog = CatalogList::singleton().find(item->itemID());
        if (isLocked(catalog))
            continue;
        sources.emplace_back(catalog);
        // The whole catalog is already a source, so items chosen from it would be analyzed twice.
        chosen.remove(catalog->id());
    }
    for (const auto &[id, chosenItems] : chosen.asKeyValueRange()) {
        const CatalogSnapshot snapshot(id);
        if (snapshot.result() || isLocked(snapshot.catalog()))
            continue;
        std::vector<quint32> files;
        // Everything inside a chosen folder is added below. Starting from the outermost items
        // keeps a file that was chosen together with its folder from being listed twice.
        for (const quint32 item : snapshot.outermost(chosenItems)) {
            files.push_back(item);
            const std::vector<quint32> inside = snapshot.descendants(item);
            files.insert(files.end(), inside.begin(), inside.end());
        }
        sources.emplace_back(snapshot, std::move(files));
    }
    return sources;
}

void analyzeImages(AnalysisOrder order)
{
    imageAnalysis().add(std::move(order));
}

bool isAnalyzingImages()
{
    return imageAnalysis().isRunning();
}

int deleteFeaturePrints(quint32 catalog)
{
    const CatalogRef found = takesEdits(catalog) ? CatalogList::singleton().find(catalog) : nullptr;
    if (!found)
        return 0;
    int deleted = 0;
    const auto deleteAll = [&](Catalog::Edit &edit) {
        for (quint64 i = 0; i < edit.data.count(); ++i) {
            ItemEditor item(edit, *edit.data.recordAt(i));
            // Items without a print are skipped before editing, so they are neither rewritten nor
            // counted.
            if (!ItemDetails::decode(item.field(ItemField::Details)).has(ItemDetail::AnalysisCache))
                continue;
            int error = item.editDetails([](ItemDetails &details) {
                details.remove(ItemDetail::AnalysisCache);
                return int(Result::Ok);
            });
            if (!error)
                error = storeRecord(edit.data, item.record);
            if (error)
                return error;
            ++deleted;
        }
        return int(Result::Ok);
    };
    const Result error = found->edit(deleteAll);
    error.logFailure("deleting feature prints");
    // An error ends the loop early. The count reached by then isn't returned, so 0 can also mean
    // that the edit failed.
    return error ? 0 : deleted;
}
