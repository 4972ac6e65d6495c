/*
 * Checks files against their checksums, keeps those that failed in one list and shows that list as
 * children of a virtual item. A check drops the old results, then goes through the catalogs one by
 * one. Failures noted while files are being read wait in a buffer until takeFailures() turns them
 * into items and announces them. The list item then copies just the results it hasn't taken yet.
 * Changes to a catalog arrive as notifications, which drop its results and also make a running
 * check of it stop.
 */
#include "organize/filecheck/filecheckresults.h"

#include "catalog/hooks/volumes.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/realitem.h"
#include "core/base/format.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/feedback/feedback.texts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/text/countedtext.h"
#include "organize/filecheck/filecheck.h"
#include "organize/filecheck/filecheck.texts.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace {
class FileCheckResultList : public VextalItem {
public:
    FileCheckResultList(const pmrToken &token, const ItemRef &parent)
        : VextalItem(token, parent)
    {
        setCanExpand(true);
    }

    QString name() const override
    {
        const quint32 catalog = VXFileCheckResultManager::singleton().catID();
        const QString catalogName = dbGetCatalogString(catalog, CatalogString::Name);
        return catalogName.isEmpty() ? Text::FileCheckResults()
                                     : formatText("%@ - %@", {Text::FileCheckResults(), catalogName});
    }

    QString iconName() const override { return "caution"; }

    // If the children aren't loaded yet, loading them already takes all results so far, so nothing
    // needs to be appended.
    void appendNewSubNodes() override
    {
        if (ItemList *children = loadedSubNodes())
            *children += takeNewResults();
        else
            subNodes();
    }

protected:
    std::optional<ItemList> loadSubNodes() override
    {
        // A new load replaces the children, so it starts again at the first result.
        m_taken = 0;
        return takeNewResults();
    }

private:
    ItemList takeNewResults()
    {
        const ItemList &results = VXFileCheckResultManager::singleton().items();
        const ManyItemReads reads;
        ItemList children;
        // The exchange returns the old count and stores the new one, so a result is taken once per
        // load. With 3 taken and 5 in the list, mid(3) gives the last two and m_taken becomes 5.
        // Skipped results count as taken too.
        for (const ItemRef &result : results.mid(std::exchange(m_taken, results.size()))) {
            // Skip it if people have removed it from the catalog meanwhile.
            if (ItemReader(result->itemID(), result->itemSubID()))
                children << result->copyWithParent(shared_from_this());
        }
        return children;
    }

    qsizetype m_taken = 0;
};

// Adds up the files of all catalogs, so 2 in one and 1 in another give a single note about 3.
// Without such files the string is null, so callers can append it in any case.
QString noteOnUnchecked(const std::vector<FileCheck> &checks)
{
    qsizetype unchecked = 0;
    for (const FileCheck &check : checks)
        unchecked += check.unchecked;
    constexpr CountedText note = {Text::OneFileWithoutChecksum, Text::FilesWithoutChecksum};
    return unchecked > 0 ? "\n\n" + note(unchecked) + ' ' + Text::HowToStoreChecksums() : QString();
}

// Returns one check for each catalog. It may have no files to check.
std::vector<FileCheck> fileChecksOf(const ItemList &items)
{
    // Groups the items by catalog. Files 7 and 9 of catalog 3, chosen together with catalog 5
    // itself, give {3: [7, 9], 5: [0]}. Items that belong to no catalog are left out.
    std::map<quint32, std::vector<quint32>> chosen;
    for (const ItemRef &item : items) {
        if (const RealItem real(*item); real.hasCatalog())
            chosen[real.catID].push_back(real.isItem() ? real.catItemID : 0);
    }
    std::vector<FileCheck> checks;
    for (const auto &[catalog, ids] : chosen)
        checks.push_back(FileCheck::of(catalog, ids));
    // The check ends if people can't find a disk, so those that are connected come first.
    std::ranges::stable_partition(
        checks, [](quint32 catalog) { return !ask<Volumes>()->mountedPath(catalog).isNull(); },
        &FileCheck::catalog);
    return checks;
}
}

// Tells how far verify() came. If it isn't complete and gives no reason,
// runFileCheckVerificationForFiles() shows no message about the early end.
struct VXFileCheckResultManager::Ending {
    bool isComplete = false;
    bool hasFailures = false;
    QString whyNotComplete; // null if people stopped the check
};

VXFileCheckResultManager &VXFileCheckResultManager::singleton()
{
    static auto *const manager = new VXFileCheckResultManager;
    return *manager;
}

VXFileCheckResultManager::VXFileCheckResultManager()
{
    VextalItem::registerKind(
        ItemClass::FileCheckResults, [](const pmrToken &token, const ItemRef &parent) -> ItemRef {
            return std::make_shared<FileCheckResultList>(token, parent);
        });
    Notifications &center = Notifications::center();
    // Tokens of other classes are ignored. If a single file is deleted, takeNewResults() skips it
    // later.
    for (const auto &name : {Notify::CatalogUpdated, Notify::ItemDeleted}) {
        center.observe(name, &m_observer, [this](const pmrToken &item) {
            if (item.theClass == ItemClass::Catalog)
                catalogHasChanged(item.catID);
        });
    }
    // The IDs may stand for other items in the database that is loaded next. Emptying the set also
    // makes a running check cancel itself at its next takeFailures().
    center.observe(Notify::DatabaseWillLoad, &m_observer, [this] {
        m_catID = 0;
        m_unchangedCatalogs.clear();
        dropResults();
    });
}

ItemRef VXFileCheckResultManager::results() const
{
    constexpr quint32 baseID = 12;
    return VextalItem::itemCreateMetaItem(ItemClass::FileCheckResults, baseID);
}

void VXFileCheckResultManager::runFileCheckVerificationForCatalog(const ItemRef &catalog)
{
    runFileCheckVerificationForFiles({catalog});
}

void VXFileCheckResultManager::runFileCheckVerificationForFiles(const ItemList &items)
{
    if (items.isEmpty())
        return;
    const QString names = VextalItem::displayNameFromArray(items);
    // A folder is an item too, but its failures belong in the list, so it doesn't count as one
    // file.
    const bool isOneFile = items.size() == 1 && RealItem(*items[0]).isItem() && !items[0]->isFolder();
    const std::vector<FileCheck> checks = fileChecksOf(items);
    // Set before dropResults(), so that those who hear its notification already find the new
    // catalog. addResults() may change it later.
    m_catID = items[0]->catalogID();
    dropResults();
    // This is also true if there are no checks at all, so items without a catalog end here as
    // well.
    if (std::ranges::all_of(checks, &std::vector<quint32>::empty, &FileCheck::files))
        return displayMessageAndInformation(Text::NothingWasChecked(), Text::NoChecksumsStored(names));

    const Ending ending = verify(checks, !isOneFile);
    const QString failures =
        CountedText{Text::FileHasChanged, Text::FilesHaveChanged}(quint64(m_resultItems.size()));
    // The reason for an early end comes first, with the failures found until then. If people stop
    // a check of several files, no branch applies and no message appears.
    if (!ending.whyNotComplete.isNull())
        displayMessageAndInformation(Text::FileCheckEndedEarly(),
            ending.whyNotComplete
                + (m_resultItems.isEmpty() ? "" : "\n\n" + failures + ' ' + Text::UneditedFilesAreDamaged()));
    else if (ending.isComplete && !ending.hasFailures)
        displayMessageAndInformation(Text::FileCheckFoundNoChanges(), names + noteOnUnchecked(checks));
    else if (ending.hasFailures && isOneFile)
        displayMessageAndInformation(Text::FileHasChanged(), names);
    else if (ending.isComplete)
        displayMessageAndInformation(failures, Text::UneditedFilesAreDamaged() + noteOnUnchecked(checks));
}

VXFileCheckResultManager::Ending VXFileCheckResultManager::verify(
    const std::vector<FileCheck> &checks, bool listsFailures)
{
    quint64 total = 0, done = 0;
    // Holds all catalogs before the first is read, so that a change to a later one is noticed in
    // the meantime.
    m_unchangedCatalogs.clear();
    for (const FileCheck &check : checks) {
        total += check.files.size();
        m_unchangedCatalogs << check.catalog;
    }
    // The total covers all catalogs. With 100 and 50 files, the second check starts at 100 of 150,
    // because done has grown by then.
    PanelProgress progress({Text::FileCheckTitle(), Text::Processing, total});
    Ending ending;
    for (const FileCheck &check : checks) {
        // Otherwise, people might be asked for a disk from which nothing is to be read.
        if (check.files.empty())
            continue;
        const QString name = dbGetCatalogString(check.catalog, CatalogString::Name);
        if (!FileFinder().bringMedium(check.catalog)) {
            if (checks.size() > 1) // otherwise, people were just asked for the only volume
                ending.whyNotComplete = Text::VolumeIsAway(name);
            return ending;
        }

        std::mutex mutex;
        // The first list is the buffer that reading threads fill under the lock. The second keeps
        // all failures for remember(), and those threads don't touch it.
        std::vector<quint32> failed, allFailed;
        const auto noteFailure = [&](quint32 file) {
            const std::lock_guard lock(mutex);
            failed.push_back(file);
        };
        const auto takeFailures = [&] {
            if (!m_unchangedCatalogs.contains(check.catalog)) // an update gave the IDs to other items
                return progress.cancel();
            // Empties the buffer and unlocks before addResults(), so that reading threads don't
            // wait while others handle its notifications.
            std::unique_lock lock(mutex);
            const std::vector<quint32> files = std::exchange(failed, {});
            lock.unlock();
            ending.hasFailures |= !files.empty();
            allFailed.insert(allFailed.end(), files.begin(), files.end());
            if (listsFailures)
                addResults(check.catalog, files);
        };
        const auto work = [&](Progress &shown) -> int { return check.run(shown, done, noteFailure); };
        const int result = runJob(progress, work, {.watch = takeFailures});
        // Fetches the failures that were noted after the last call during the job.
        takeFailures();

        // A stopped check stores its failures too, but only a complete one may mark the other
        // files as good again. If the catalog has changed, nothing is stored, because the IDs may
        // belong to other items.
        if (m_unchangedCatalogs.contains(check.catalog))
            check.remember(allFailed, result == Result::Ok)
                .logFailure("storing the results of the file check");
        else
            ending.whyNotComplete = Text::CatalogChangedDuringCheck(name);
        if (ending.whyNotComplete.isNull() && result == Result::NoSuchVolume)
            ending.whyNotComplete = Text::VolumeHasVanished(name);
        if (result != Result::Ok || !ending.whyNotComplete.isNull())
            return ending;
        done += check.files.size();
    }
    ending.isComplete = true;
    return ending;
}

// Adds all files to the list before announcing the first, so that views add them in one go.
void VXFileCheckResultManager::addResults(quint32 catalog, const std::vector<quint32> &files)
{
    ItemList added;
    for (const quint32 file : files)
        added << VextalItem::itemWithCatItem(catalog, file);
    // Must happen before the notifications below, so that the name of the list already fits the
    // first result.
    if (m_resultItems.isEmpty() && !added.isEmpty())
        m_catID = catalog;
    m_resultItems += added;
    for (const ItemRef &item : added)
        Notifications::center().post(Notify::NewFileCheckResult, item->token());
}

// A running check finds the ID missing from the set and cancels itself.
void VXFileCheckResultManager::catalogHasChanged(quint32 catalog)
{
    m_unchangedCatalogs.remove(catalog);
    if (m_resultItems.removeIf([=](const ItemRef &item) { return item->itemID() == catalog; }) > 0)
        Notifications::center().post(Notify::FileCheckResultsDropped);
}

void VXFileCheckResultManager::dropResults()
{
    m_resultItems.clear();
    Notifications::center().post(Notify::FileCheckResultsDropped);
}
