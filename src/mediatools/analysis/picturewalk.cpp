/*
 * Walks through the pictures of several catalogs, one catalog after another, with many threads
 * sharing the current one. Threads fetch stretches of items, call the task's look function and put
 * useful results in a bounded queue. One more thread, in deliver(), empties the queue in batches
 * and has the main thread save the results and pass on hits. Each catalog is tied to the version
 * its source was made from; `isGone` tells the threads to leave it once that version no longer
 * holds. The queue has its own mutex, apart from the one for opening catalogs.
 */
#include "mediatools/analysis/picturewalk.h"

#include "catalog/entries/itemreads.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/parallel.h"
#include "core/base/runloop.h"
#include "core/formats/imagedata.h"
#include "search/found/foundpart.h"
#include "search/matchers/rowmatcher.h"
#include "vision/vision.h"

#include <QDeadlineTimer>
#include <QThread>
#include <condition_variable>

using namespace std::chrono_literals;

// The value is set before reading, so a failed read is remembered as empty data and not tried
// again for this picture.
const QByteArray &WalkedPicture::data()
{
    if (!m_data) {
        m_data.emplace();
        const CatalogRef &catalog = m_item.snapshot().catalog();
        if (CatalogStorage::dbBlockIndexReadBlock(catalog, m_item.id(), BlockType::Thumbnail, &*m_data))
            m_data->clear();
    }
    return *m_data;
}

const QImage &WalkedPicture::image()
{
    if (!m_image)
        m_image = storedPicture(data());
    return *m_image;
}

// Fills in just the block and the fields, without the item data. UpdateMark::of() must depend on
// nothing else, or these marks would never match those made from complete contents.
static UpdateMark versionOf(const dbmemCatBlock &block, const CatalogFields &fields)
{
    CatalogContents catalog;
    catalog.block = block;
    catalog.fields = fields;
    return UpdateMark::of(catalog);
}

PictureSource::PictureSource(const CatalogRef &catalog)
    : catalog(catalog)
    , version(UpdateMark::of(catalog->contents()))
{
}

// Takes the version from the snapshot and not from the live catalog, so that it fits the ids even
// if an update comes in between.
PictureSource::PictureSource(const CatalogSnapshot &snapshot, std::vector<quint32> items)
    : catalog(snapshot.catalog())
    , version(versionOf(snapshot.block(), snapshot.fields()))
    , items(std::move(items))
{
}

// Includes folders and items without a picture. The walk counts those as done too, so progress can
// reach the total.
quint64 PictureSource::count() const
{
    return items ? items->size() : catalog->block().mNumberOfItems();
}

namespace {
// Compares the object and not just the id, so a catalog that was reloaded under the same id counts
// as gone.
bool isInList(const PictureSource &source)
{
    return CatalogList::singleton().find(source.catalog->id()) == source.catalog;
}

struct Stretch {
    size_t begin = 0, end = 0;
};

// The catalog that is being walked. Threads fetch the next items from it.
struct OpenSource {
    explicit OpenSource(const PictureSource &source)
        : source(source)
        , use(source.catalog, CatalogUse::Find)
        , snapshot(source.catalog)
        , count(source.items ? source.items->size() : snapshot.data().count())
    {
        isGone = snapshot.result() || versionOf(snapshot.block(), snapshot.fields()) != source.version;
    }
    bool stillHolds() const
    {
        return isInList(source) && UpdateMark::of(source.catalog->contents()) == source.version;
    }

    // Returns the next items for a thread. Neighboring pictures often have the same size, for which the
    // models are then already prepared. Stretches get shorter toward the end, so that all threads finish at
    // about the same time.
    Stretch nextStretch(size_t threads)
    {
        constexpr size_t most = 16, roundsLeft = 4;
        const size_t left = count - std::min(count, next.load());
        // With 8 threads and 1000 items left, 1000 / 8 / 4 = 31 is limited to 16. With 100 left, a
        // stretch has 3 items, and below 32 the division gives 0, which is raised to 1.
        const size_t length = std::clamp<size_t>(left / threads / roundsLeft, 1, most);
        // fetch_add() gives each thread its own range, even if two of them computed the same
        // length. `next` may pass `count`; both ends are then cut to `count`, and the empty
        // stretch ends the loop in work().
        const size_t begin = std::min(count, next.fetch_add(length));
        return {begin, std::min(count, begin + length)};
    }

    const PictureSource &source;
    const CatalogInUse use;
    const CatalogSnapshot snapshot;
    // Computed from `snapshot`, so it must stay declared after it.
    const size_t count;
    std::atomic<size_t> next = 0;
    std::atomic<bool> isGone = false;
};

struct SeenPicture {
    // Keeps the snapshot alive until the result is delivered, even if the threads have moved on to
    // the next catalog.
    std::shared_ptr<OpenSource> source;
    quint32 item = 0;
    PictureNews news;
};

class PictureWalk {
public:
    PictureWalk(const std::vector<PictureSource> &sources, const PictureTask &task, Progress &progress)
        : m_sources(sources)
        , m_task(task)
        , m_progress(progress)
        , m_threads(size_t(task.threads > 0 ? task.threads : QThread::idealThreadCount()))
        , m_working(m_threads)
    {
    }
    int run(); // returns the error of the last catalog that couldn't be loaded

private:
    std::shared_ptr<OpenSource> sourceAfter(const std::shared_ptr<OpenSource> &done);
    void work();
    void lookAt(const std::shared_ptr<OpenSource> &source, const CatalogSnapshot &snapshot, quint32 item,
        QDeadlineTimer &nextReport);
    void handOver(SeenPicture &&seen);
    void deliver();
    void keep(std::span<SeenPicture> seen); // all from the same source
    void store(OpenSource &source, std::span<SeenPicture> seen);

    static constexpr size_t mostWaiting = 256;

    const std::vector<PictureSource> &m_sources;
    const PictureTask &m_task;
    Progress &m_progress;
    const size_t m_threads;
    std::atomic<quint64> m_done = 0;

    // Protects the members up to `m_error`. It is held while a catalog loads, so other threads
    // wait for that catalog instead of opening another, and results can still be delivered.
    std::mutex m_opening;
    std::shared_ptr<OpenSource> m_open;
    size_t m_nextSource = 0;
    int m_error = Result::Ok;

    std::mutex m_mutex; // protects everything below
    std::condition_variable m_news, m_room;
    std::vector<SeenPicture> m_seen;
    // Starts at the full number of threads, so deliver() can't mistake a walk that hasn't begun
    // for a finished one.
    size_t m_working;
};

int PictureWalk::run()
{
    // The extra part is for deliver(). It has to run alongside the others, because they block in
    // handOver() when the queue is full.
    runInParallel(m_threads + 1, [this](size_t part) {
        if (part == 0)
            return deliver();
        work();
        const std::lock_guard lock(m_mutex);
        --m_working;
        m_news.notify_one();
    });
    return m_error;
}

// `done` is the catalog that the calling thread has finished, or null at first. If it is still the
// open one, this thread opens the next; otherwise it joins the one that is open. Returns null when
// no catalog is left or the walk is canceled.
std::shared_ptr<OpenSource> PictureWalk::sourceAfter(const std::shared_ptr<OpenSource> &done)
{
    const std::lock_guard lock(m_opening);
    if (m_open != done) // another thread has already opened the next one
        return m_open;
    m_open.reset();
    while (!m_open && m_nextSource < m_sources.size() && !m_progress.isCancelled()) {
        const PictureSource &source = m_sources[m_nextSource++];
        if (!isInList(source)) // the catalog was removed, so its file must not be loaded
            continue;
        if (m_sources.size() > 1)
            m_progress.setCaption(source.catalog->name());
        m_open = std::make_shared<OpenSource>(source);
        if (const int error = m_open->snapshot.result()) {
            TavLog(
                formatText("pictures: cannot load catalog '%@', error %i", {source.catalog->name(), error}));
            m_error = error;
        }
        if (m_open->isGone)
            m_open.reset();
    }
    return m_open;
}

void PictureWalk::work()
{
    std::shared_ptr<OpenSource> source;
    QDeadlineTimer nextReport(0);
    while ((source = sourceAfter(source))) {
        const CatalogSnapshot snapshot = source->snapshot; // each thread needs its own snapshot
        for (Stretch places = source->nextStretch(m_threads); places.begin < places.end;
             places = source->nextStretch(m_threads)) {
            for (size_t place = places.begin; place < places.end && !source->isGone; ++place) {
                // Results that were already handed over are still delivered.
                if (m_progress.isCancelled())
                    return;
                ++m_done;
                const ItemRecord *record = source->source.items
                    ? snapshot.data().record((*source->source.items)[place])
                    : snapshot.data().recordAt(place);
                if (record && !record->isFolder() && record->flags & ItemFlag::HasBlocks)
                    lookAt(source, snapshot, record->id, nextReport);
            }
        }
    }
}

void PictureWalk::lookAt(const std::shared_ptr<OpenSource> &source, const CatalogSnapshot &snapshot,
    quint32 item, QDeadlineTimer &nextReport)
{
    const ItemReader reader(snapshot, item);
    if (!itemAttribute(reader, ItemAttribute::HasThumbnail))
        return;
    WalkedPicture picture(reader);
    PictureNews news = m_task.look(picture);
    if (news.isHit || news.store)
        handOver({source, item, std::move(news)});
    // Limits reports to one per 50 ms and thread. The timer starts out expired, so a thread's
    // first analyzed picture is reported at once.
    if (!nextReport.hasExpired())
        return;
    nextReport.setRemainingTime(50ms);
    if (!source->stillHolds()) // pictures of an outdated version can't be read, so nothing else would notice
        source->isGone = true;
    m_progress.setItemName(reader.name());
    // If the look function didn't need the picture, it isn't read just to be shown.
    if (picture.wasRead())
        m_progress.setPictureData(picture.data());
    m_progress.setDone(m_done); // this also waits while people pause the work
}

void PictureWalk::handOver(SeenPicture &&seen)
{
    std::unique_lock lock(m_mutex);
    // Doesn't check for cancellation, so deliver() must keep emptying the queue until the last
    // thread has finished.
    m_room.wait(lock, [this] { return m_seen.size() < mostWaiting; });
    m_seen.push_back(std::move(seen));
    // deliver() waits either for a first result or for a full queue, so waking it at other sizes
    // would be useless.
    if (m_seen.size() == 1 || m_seen.size() == mostWaiting)
        m_news.notify_one();
}

// Each edit copies the data it changes, so collect results for a moment and save them together.
void PictureWalk::deliver()
{
    constexpr auto moment = 250ms;
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_news.wait(lock, [this] { return !m_seen.empty() || m_working == 0; });
        if (m_seen.empty())
            return;
        m_news.wait_for(lock, moment, [this] { return m_seen.size() >= mostWaiting || m_working == 0; });
        std::vector<SeenPicture> seen = std::exchange(m_seen, {});
        // Saving can take a while. Without the lock, threads can fill the new queue meanwhile.
        lock.unlock();
        m_room.notify_all();
        // Puts results from the same catalog next to each other, so that each catalog in the batch
        // needs one edit. From (A, 9), (B, 2), (A, 4) come the groups A with 4 and 9, and B with
        // 2, if A precedes B in the sources.
        std::ranges::sort(
            seen, {}, [](const SeenPicture &one) { return std::pair(&one.source->source, one.item); });
        const auto keepAll = [&] {
            for (auto begin = seen.begin(); begin != seen.end();) {
                const auto end = std::find_if(
                    begin, seen.end(), [&](const SeenPicture &one) { return one.source != begin->source; });
                keep({begin, end});
                begin = end;
            }
        };
        // `keepAll` refers to local variables, so this has to wait for it. After a failure the
        // loop goes on, to release threads that wait for room.
        if (!RunLoop::onMain(keepAll, true))
            m_progress.cancel(); // the program is quitting
        lock.lock();
    }
}

void PictureWalk::keep(std::span<SeenPicture> seen)
{
    OpenSource &source = *seen.front().source;
    if (!source.isGone && !source.stillHolds())
        source.isGone = true;
    if (source.isGone)
        return;
    store(source, seen);
    // store() may have found a newer version, in which case the hits are outdated too.
    if (source.isGone || !m_task.found)
        return;
    const CatalogSnapshot &snapshot = source.snapshot;
    const CatalogContents contents = {snapshot.block(), snapshot.fields(), snapshot.data(), true};
    FindItem item(contents);
    FoundPart hits;
    for (const SeenPicture &one : seen) {
        if (one.news.isHit) {
            // The id was read from this same snapshot, so the record exists.
            item.moveTo(*contents.data.record(one.item));
            hits.add(item, one.news.similarity);
        }
    }
    if (!hits.hits.empty())
        m_task.found(std::move(hits));
}

void PictureWalk::store(OpenSource &source, std::span<SeenPicture> seen)
{
    const auto isNew = [](const SeenPicture &one) { return bool(one.news.store); };
    if (std::ranges::none_of(seen, isNew) || !takesEdits(source.source.catalog->id()))
        return;
    const auto storeAll = [&](Catalog::Edit &edit) {
        // Another thread may have just applied an update.
        source.isGone = versionOf(edit.block, edit.fields) != source.source.version;
        if (source.isGone)
            return int(Result::Ok);
        for (const SeenPicture &one : seen) {
            const ItemRecord *record = one.news.store ? edit.data.record(one.item) : nullptr;
            if (!record)
                continue;
            ItemEditor editor(edit, *record);
            const int error = one.news.store(editor);
            if (error || storeRecord(edit.data, editor.record))
                return error ? error : int(Result::Failed);
        }
        // Later batches are still compared with the version from before the walk. Saving must
        // therefore not change what UpdateMark looks at, or the walk would drop its own remaining
        // results.
        edit.block.mModificationVersionInfo = thisVersionInfo;
        return int(Result::Ok);
    };
    source.source.catalog->edit(storeAll).logFailure("storing what pictures show");
}
}

int walkPictures(const std::vector<PictureSource> &sources, const PictureTask &task, Progress &progress)
{
    const int result = PictureWalk(sources, task, progress).run();
    // Must come after run(), when no thread uses the models for this walk anymore.
    freeVisionMemory();
    // Cancellation takes precedence over a loading error.
    return progress.isCancelled() ? int(Result::Cancelled) : result;
}
