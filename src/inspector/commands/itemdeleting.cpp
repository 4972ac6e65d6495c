/*
 * Deletes items from the library, entries from their catalogs and, if wanted, the originals on
 * disk, and offers to undo that. askAndDeleteItems() first makes a Plan, which deletes nothing,
 * asks people with the numbers from it, and then checks disks and entries again. carryOut() moves
 * files to the Trash, removes the entries of those that went, deletes library items, and saves the
 * catalogs. A repeated deletion takes the same path through deleteAgain(), without the question.
 * ChosenDuplicates decides along the way which copies have to stay, and Removal gathers what is
 * needed to take the deletion back.
 */
#include "inspector/commands/itemdeleting.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemsasseen.h"
#include "catalog/entries/missingfiles.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/fileplaces.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/library.texts.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/bulkchange.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/leftalone.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/countedtext.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/lastcopies.h"
#include "inspector/commands/removal.h"
#include "search/found/founditems.h"

#include <QDirIterator>
#include <QSet>
#include <cerrno>
#include <map>
#include <memory>
#include <optional>

namespace {
// With 5 items, BulkChange gets false; from 6 on, it gets true.
constexpr qsizetype mostOneByOne = 5;

// The catalog isn't stored here, because it is the key of the map that holds the entries.
struct Entry {
    quint32 item;
    QString original; // null if nothing goes to the Trash
    bool isFolder; // that goes to the Trash
};

// A count of 0 means that there is nothing to do, or that people have stopped. Callers check this
// before they use the plan, but lastCopies can then still explain why nothing is left.
struct Plan {
    std::set<DuplicateMember> lastCopies; // these stay even if they were selected
    bool anyWithoutCopy = false; // true if all copies of a duplicate will be deleted
    QSet<QString> originals; // a set, since two catalogs can list the same file
    std::map<quint32, std::vector<Entry>> entries; // by catalog
    std::map<quint32, QString> startPaths; // start paths of the catalogs whose originals are deleted
    std::map<quint32, ItemsAsSeen> seen;
    ItemList libraryItems; // catalogs come before the folders that may contain them
    // Its name appears in the question when count is 1.
    ItemRef first;
    // Library items and entries together. An entry whose original already goes with another entry
    // isn't counted.
    qsizetype count = 0;
    quint64 filesOnDisk = 0;
    std::map<QString, quint64> filesInFolders; // the same files by their folders
    quint64 goneFromDisk = 0; // entries whose file or folder is no longer there
    bool areDuplicates = false; // their names don't tell which of the copies will be deleted
    bool isInAlbum = false; // people may only want to remove the items from the album
};

// Entries stay if their files can't be reached, because nothing else tells where the files are.
bool reachesOriginals(quint32 catalog, FileFinder &finder)
{
    // No message here. If the finder has given up, planFor() drops the whole plan, otherwise just
    // this catalog.
    if (!finder.bringMedium(catalog))
        return false;
    if (!catalogStartPath(catalog).isNull())
        return true;
    ioErrorNameRef(
        Text::ToFindOriginal, whyNotFound({}, catalog), dbGetCatalogString(catalog, CatalogString::Name));
    return false;
}

// Counts the files on disk, since a folder may contain more than its catalog lists.
quint64 countFiles(const QString &path, const Progress &progress)
{
    if (!fePathIsFolder(path))
        return 1;
    quint64 count = 0;
    // Folders themselves aren't counted, so an empty folder gives 0. Links to folders aren't
    // followed, which keeps files elsewhere out of the count.
    const QDir::Filters all = QDir::Files | QDir::Hidden | QDir::System;
    QDirIterator file(path, all, QDirIterator::Subdirectories);
    // After Stop, the count ends early and is too small.
    for (; file.hasNext() && !progress.isCancelled(); file.next())
        ++count;
    return count;
}

struct Original {
    // The path is what goes to the Trash. The place serves to recognize the same file in two
    // catalogs.
    QString path, place; // null if nothing goes to the Trash
    quint64 files = 0;
    QString unreachable; // the path of a file that may be there, but whose name isn't valid UTF-8
};

// For an item in an archive, the path is that of the archive, which contains other files, too. So this
// finds nothing.
Original findOriginal(quint32 catalog, quint32 item, FilePlaces &places, const Progress &progress)
{
    if (itemAttribute(ItemReader(catalog, item), ItemAttribute::InsideArchive))
        return {};
    const QString path = dbGetCatalogItemPath(catalog, item);
    if (feFileExists(path))
        return {path, places.of(*VextalItem::itemWithCatItem(catalog, item)), countFiles(path, progress)};
    // A file that isn't found normally counts as gone. A replacement character in the path shows
    // that part of the name was lost in conversion, so the file may still be there, and
    // addEntries() then leaves its entry alone.
    return {.unreachable = path.contains(QChar::ReplacementCharacter) ? path : QString()};
}

using ItemsByCatalog = std::map<quint32, std::vector<quint32>>;
using Originals = std::map<std::pair<quint32, quint32>, Original>; // by catalog and item

// Returns nothing if people press Stop, or after an error, which it shows.
std::optional<Originals> findOriginals(const ItemsByCatalog &items)
{
    // The task captures its own reference, so the map lives as long as the task does.
    const auto found = std::make_shared<Originals>();
    const auto find = [=](Progress &progress) {
        const ManyItemReads reads;
        FilePlaces places;
        for (const auto &[catalog, ids] : items) {
            for (const quint32 id : ids) {
                if (progress.isCancelled())
                    return int(Result::Cancelled);
                const Original original = findOriginal(catalog, id, places, progress);
                // If the disk was just unplugged, its files only seem to be gone.
                if (original.path.isNull() && !feFileExists(catalogStartPath(catalog)))
                    return int(Result::MediumMissing);
                (*found)[{catalog, id}] = original;
                progress.setDone(found->size());
            }
        }
        return int(Result::Ok);
    };
    // Progress is counted in items and not in files, whose number isn't known yet.
    quint64 total = 0;
    for (const auto &[catalog, ids] : items)
        total += ids.size();
    const ProgressLook look = {.title = Text::Delete(), .caption = Text::LookingForOriginals, .total = total};
    const Result error = lookBehindPanel(look, find);
    // Stop needs no message. After any error the function returns nothing, so no entry is removed
    // because of a search that didn't finish.
    if (error && error != Result::Cancelled)
        ioError(Text::ToFindOriginal, error);
    const auto unreachable =
        std::ranges::find_if(*found, [](const auto &entry) { return !entry.second.unreachable.isNull(); });
    // Names the first such file alone. The others can still be deleted, so this doesn't end the
    // search with an error.
    if (!error && unreachable != found->end())
        ioErrorNameRef(Text::ToFindOriginal, Result::FileNotFound, unreachable->second.unreachable);
    return error ? std::nullopt : std::optional(std::move(*found));
}

// Files that go with a selected folder are counted with it.
void countOnce(Originals &originals)
{
    QSet<QString> paths;
    for (const auto &[item, original] : originals)
        paths << original.path;
    // Walks up from each path and looks for a selected folder. If /A/B with 10 files and /A/B/c
    // with 1 file are both here, c gets 0 and the sum is 10, not 11. The loop ends before the path
    // becomes empty, so the null paths of missing originals in the set don't match.
    for (auto &[item, original] : originals) {
        QString folder = original.path;
        while (folder.lastIndexOf('/') > 0 && original.files > 0) {
            folder.truncate(folder.lastIndexOf('/'));
            if (paths.contains(folder))
                original.files = 0;
        }
    }
}

void addEntries(Plan &plan, quint32 catalog, const std::vector<quint32> &items, Originals &originals)
{
    const CatalogSnapshot snapshot(catalog);
    for (quint32 id : items) {
        const ItemReader item(snapshot, id);
        // The entry may have disappeared while the originals were looked for.
        if (!item)
            continue;
        // If no originals were wanted, the map is empty. This then gives a blank Original, and the
        // entry is counted in goneFromDisk, so that number means something only together with
        // withOriginals.
        Original original = originals[{catalog, id}];
        if (!original.unreachable.isNull())
            continue;
        // If catalogs 3 and 7 list the same file, the entry in 3 takes it to the Trash. The entry
        // in 7 is still removed, but with a blank original, so the file is counted once and
        // trashed once.
        const bool goesAlready = plan.originals.contains(original.place);
        if (goesAlready) {
            original = {};
        } else if (!original.path.isNull()) {
            plan.originals << original.place;
            if (original.files > 0)
                plan.filesInFolders[QFileInfo(original.path).path()] += original.files;
        } else {
            ++plan.goneFromDisk;
        }
        plan.entries[catalog].push_back(
            {id, original.path, !original.path.isNull() && item.record().isFolder()});
        plan.filesOnDisk += original.files;
        // Library items are already in the count, so `first` is set here only if there are none.
        // The order of the operands matters: an entry that goes along with another must not raise
        // the count.
        if (!goesAlready && plan.count++ == 0)
            plan.first = VextalItem::itemWithCatItem(catalog, id);
    }
}

// Handles events if looking for the originals takes long. Empty if people then press Stop, if they don't
// connect a medium, or if a disk disappears.
Plan planFor(const ItemList &items, bool withOriginals)
{
    Plan plan;
    ItemsByCatalog inCatalogs;
    for (const ItemRef &item : items) {
        // Catalogs go to the front of the list and other library items to its end: folder F,
        // catalog A and catalog B become B, A, F. If originals are to go, items without a file of
        // their own are passed over.
        const RealItem real(*item);
        if (!real.isItem())
            plan.libraryItems.insert(
                real.isCatalog() ? 0 : plan.libraryItems.size(), VextalItem::itemWithPMRToken(real));
        else if (!withOriginals || hasOwnFile(*item))
            inCatalogs[real.catID].push_back(real.catItemID);
    }
    plan.areDuplicates = std::ranges::any_of(
        items, [](const ItemRef &item) { return dynamic_cast<const VextalItemDuplicate *>(item.get()); });
    plan.isInAlbum = std::ranges::any_of(
        items, [](const ItemRef &item) { return item->parent() && item->parent()->isAlbum(); });
    plan.count = plan.libraryItems.size();
    // Null if there are no library items; addEntries() then fills it in.
    plan.first = plan.libraryItems.value(0);
    // Remembered before the steps below handle events, so that a change during the search or the
    // question is noticed later.
    for (const auto &[catalog, ids] : inCatalogs)
        plan.seen.try_emplace(catalog, catalog, QList(ids.begin(), ids.end()));
    if (withOriginals) {
        FileFinder finder;
        // Catalogs whose disk can't be reached drop out, and their entries stay. Once the finder
        // has given up, no further disk is asked for.
        std::erase_if(inCatalogs,
            [&](const auto &entry) { return finder.hasGivenUp() || !reachesOriginals(entry.first, finder); });
        if (finder.hasGivenUp())
            return {};
        const ChosenDuplicates duplicates(items);
        if (duplicates.wasStopped())
            return {};
        plan.lastCopies = duplicates.lastCopies();
        plan.anyWithoutCopy = duplicates.anyWithoutCopy();
        // Deleting duplicates can concern entries that weren't selected, also in other catalogs.
        // They have to pass the same tests as the selected ones, and they join `seen` so that
        // changes to them are noticed, too.
        for (const auto &[catalog, item] : duplicates.furtherEntries()) {
            const ItemRef further = VextalItem::itemWithCatItem(catalog, item);
            if (!canDeleteItem(*further) || !hasOwnFile(*further))
                continue;
            inCatalogs[catalog].push_back(item);
            plan.seen[catalog].add(catalog, item);
        }
    }
    for (auto &[catalog, ids] : inCatalogs) {
        // Last copies leave the list first, so outermost() works with just the entries that may
        // go.
        std::erase_if(ids, [&](quint32 id) { return plan.lastCopies.contains({catalog, id}); });
        ids = CatalogSnapshot(catalog).outermost(ids);
        // Without originals, no path is kept, and stillHolds() then checks no disk.
        if (withOriginals)
            plan.startPaths[catalog] = catalogStartPath(catalog);
    }
    // Null means stopped or failed, while an empty map means that no originals were wanted.
    std::optional<Originals> originals = withOriginals ? findOriginals(inCatalogs) : Originals();
    if (!originals)
        return {};
    // Has to come before addEntries(), which adds up the numbers that this corrects.
    countOnce(*originals);
    for (const auto &[catalog, ids] : inCatalogs)
        addEntries(plan, catalog, ids, *originals);
    return plan;
}

bool isInFileTree(const ItemRef &item)
{
    return FileTree::of(item->itemClass());
}

bool isGroupOfFileTree(const ItemRef &item)
{
    return item->isAlbumGroup() || item->isSmartFolderGroup();
}

struct Wording {
    TextID ofOne, ofSeveral, button;
};

// The question and its button must make clear what goes where, even if people read nothing else.
Wording wordingOf(const Plan &plan, bool withOriginals)
{
    const auto isCatalog = [](const ItemRef &item) { return item->isCatalog(); };
    // If 3 entries are planned and the files of 3 are gone, nothing goes to the Trash, so the
    // question speaks of removing. If 2 of the 3 are gone, it still speaks of the Trash.
    const bool areAllGone = plan.goneFromDisk == quint64(plan.count);
    if (plan.libraryItems.isEmpty() && withOriginals && !areAllGone)
        return {Text::TrashOriginalQuestion, Text::TrashOriginalsQuestion, Text::MoveToTrash};
    if (plan.libraryItems.isEmpty())
        return {Text::RemoveItemQuestion, Text::RemoveItemsQuestion, Text::RemoveButton};
    // The list isn't empty from here on, so all_of() can't hold for lack of items. A mixture of
    // kinds falls through to the general wording at the end.
    if (plan.entries.empty() && std::ranges::all_of(plan.libraryItems, isInFileTree))
        return {Text::TrashKeptQuestion, Text::TrashKeptItemsQuestion, Text::MoveToTrash};
    if (plan.entries.empty() && std::ranges::all_of(plan.libraryItems, isCatalog))
        return {Text::TrashCatalogQuestion, Text::TrashCatalogsQuestion, Text::MoveCatalogToTrash};
    return {Text::DeleteCatalogFolderQuestion, Text::DeleteItemsQuestion, Text::Delete};
}

// Whether the next update finds the file again. Of many files, the first ones are enough to tell.
bool comesBack(const Plan &plan)
{
    return std::ranges::any_of(plan.entries, [](const auto &entries) {
        const auto &[catalog, items] = entries;
        return !items.empty()
            && feFileExists(dbGetCatalogItemPath(catalog, items.front().item, PathOption::CheckExistence));
    });
}

// If there are many folders, names those that contain them.
QStringList whereFilesAre(std::map<QString, quint64> folders)
{
    constexpr size_t mostLines = 4;
    const auto depthOf = [](const auto &folder) { return folder.first.count('/'); };
    // Replaces the deepest folders by their parents and adds up the files, until 4 lines are
    // enough. From /p/a/1 with 2 files, /p/a/2 with 3, /p/b, /q and /r, one round makes /p/a with
    // 5, /p/b, /q and /r. Folders on higher levels keep their own lines as long as possible.
    while (folders.size() > mostLines) {
        const auto deepest = depthOf(*std::ranges::max_element(folders, {}, depthOf));
        std::map<QString, quint64> outer;
        for (const auto &folder : folders)
            outer[depthOf(folder) == deepest ? QFileInfo(folder.first).path() : folder.first] +=
                folder.second;
        folders = std::move(outer);
    }
    // Reads the first folder before the size is checked, so the map must not be empty.
    // peopleAgree() calls this when filesOnDisk is above 0, and then at least one folder is
    // listed.
    if (const auto &[folder, files] = *folders.begin(); folders.size() == 1)
        return {(files == 1 ? Text::OriginalIsIn : Text::OriginalsAreIn)(folder)};
    QStringList lines;
    for (const auto &[folder, files] : folders)
        lines << (files == 1 ? Text::OneOriginalIsIn(folder) : Text::SomeOriginalsAreIn(files, folder));
    return lines;
}

bool peopleAgree(const Plan &plan, bool withOriginals)
{
    const ItemList catalogs = VextalItem::catalogListFromItemList(plan.libraryItems);
    QStringList consequences;
    if (!catalogs.isEmpty())
        consequences << CountedText{Text::OneCatalogGoesToTrash, Text::CatalogsGoToTrash}(
            quint64(catalogs.size()));
    const auto hasOtherVersions = [](const ItemRef &item) {
        return !fileNameOfVersion(item->itemID()).isNull();
    };
    if (std::ranges::any_of(catalogs, hasOtherVersions))
        consequences << (plan.count == 1 ? Text::VersionMayHaveMore() : Text::VersionsMayHaveMore());
    if (plan.filesOnDisk > 0)
        consequences << CountedText{Text::OneOriginalGoesToTrash, Text::OriginalsGoToTrash}(plan.filesOnDisk);
    if (plan.filesOnDisk > 0 && plan.areDuplicates)
        consequences << whereFilesAre(plan.filesInFolders);
    // Depends on withOriginals, because goneFromDisk also counts entries whose files nobody looked
    // for.
    if (withOriginals && plan.goneFromDisk > 0)
        consequences << (plan.count == 1
                ? Text::ItIsGoneFromDisk()
                : CountedText{Text::OneIsGoneFromDisk, Text::SeveralAreGoneFromDisk}(plan.goneFromDisk));
    // If the originals stay on disk, the next update may find them again, so this is the case in
    // which comesBack() matters.
    if (!plan.entries.empty() && !withOriginals) {
        consequences << (plan.isInAlbum
                ? CountedText{Text::OneLeavesCatalogToo, Text::SeveralLeaveCatalogToo}(quint64(plan.count))
                : CountedText{Text::OneLeavesCatalogOnly, Text::SeveralLeaveCatalogOnly}(
                    quint64(plan.count)));
        if (comesBack(plan))
            consequences << (plan.count == 1 ? Text::UpdateAddsItAgain() : Text::UpdateAddsThemAgain());
    }
    // One group is enough to replace the remark that items stay in their catalogs by the one about
    // contents.
    if (std::ranges::any_of(plan.libraryItems, isGroupOfFileTree))
        consequences << Text::GroupsGoWithContents();
    else if (std::ranges::any_of(plan.libraryItems, isInFileTree))
        consequences << Text::ItemsStayInCatalogs();
    if (plan.anyWithoutCopy)
        consequences << (plan.count == 1 ? Text::NoCopyOfItIsLeft() : Text::NoCopyOfSomeIsLeft());
    if (!plan.lastCopies.empty())
        consequences << CountedText{Text::OneLastCopyStays, Text::LastCopiesStay}(plan.lastCopies.size());
    const Wording wording = wordingOf(plan, withOriginals);
    // The caller has made sure that count isn't 0, so when it is 1 there is a first item to name.
    const QString question =
        plan.count == 1 ? wording.ofOne(plan.first->name()) : wording.ofSeveral(plan.count);
    return confirm(question, consequences.join('\n'), wording.button, Stakes::High);
}

// Adds the entries that can be removed now to `items`: that of the file, and those of its sidecars. Adds
// nothing if the file has to stay.
Result trashOriginal(quint32 catalog, const Entry &entry, ChosenDuplicates &duplicates,
    PanelProgress &progress, Removal &removal, std::vector<quint32> *items)
{
    const DuplicateMember member = {catalog, entry.item};
    const QString &path = entry.original;
    // If there is no original, or if this Removal has already moved it, just this entry goes. A
    // file that is missing for another reason still goes through trash(), and an error from there
    // keeps the entry.
    std::vector<quint32> gone = {entry.item};
    // A selected sidecar may have been moved together with its file.
    if (!path.isNull() && (feFileExists(path) || !removal.hasTrashed(path))) {
        // trash() fills in the list itself, including the entry of the file.
        gone.clear();
        if (const Result error = removal.trash(catalog, entry.item, path, &gone))
            return error;
        // Checked after the move, while putBackLast() can still reverse it. The entry isn't added
        // to the list, so it stays in its catalog. If putting the file back succeeds, the deletion
        // goes on with the next entry.
        if (!duplicates.copiesRemain(member, progress))
            return removal.putBackLast();
    }
    // Reached only when nothing has failed, so the list doesn't name an entry whose file was put
    // back.
    items->insert(items->end(), gone.begin(), gone.end());
    removal.countOne();
    return Result::Ok;
}

// While people waited or the question was open, another disk may have replaced the one we looked at, and
// updates may have ended.
bool stillHolds(const Plan &plan)
{
    const auto isOnSameDisk = [](const auto &planned) {
        const auto &[catalog, path] = planned;
        // The same path isn't enough, since another disk can be mounted there, so Volumes is asked
        // as well. all_of() stops at the first failure, so people see the message about a changed
        // path once at most.
        if (catalogStartPath(catalog) == path)
            return ask<Volumes>()->volumeIsCertain(catalog, true);
        ioErrorNameRef(Text::ToFindOriginal, whyNotFound(path), path);
        return false;
    };
    return std::ranges::all_of(plan.startPaths, isOnSameDisk)
        && std::ranges::all_of(plan.seen, [](const auto &seen) { return seen.second.stillHold(); });
}

void tellNothingWent(size_t lastCopies)
{
    displayMessageAndInformation(
        Text::NothingWentToTrash(), CountedText{Text::OneLastCopyStays, Text::LastCopiesStay}(lastCopies));
}

void tellWhatWasKept(const ChosenDuplicates::Kept &kept)
{
    QStringList reasons;
    // With 2 that differ and 1 that has more than its copies, the title speaks of 3 and both
    // reasons follow. If both numbers are 0, no message appears.
    if (kept.withoutCopy > 0)
        reasons << CountedText{Text::OneIsDifferent, Text::SeveralAreDifferent}(kept.withoutCopy);
    if (kept.withMore > 0)
        reasons << CountedText{Text::OneHasMoreThanCopies, Text::SeveralHaveMoreThanCopies}(kept.withMore);
    if (!reasons.isEmpty())
        displayMessageAndInformation(CountedText{Text::OneDuplicateWasKept, Text::DuplicatesWereKept}(
                                         kept.withoutCopy + kept.withMore),
            reasons.join('\n'));
}

// A disk may have been removed since people were asked, or another program may have deleted files.
bool copiesAreStillThere(const Plan &plan, const ChosenDuplicates &now)
{
    // What has to stay now must be among what people were told would stay. If they were told of A,
    // and now A and B are last copies, nothing is deleted. Fewer last copies than before are no
    // obstacle. includes() needs both ranges in sorted order.
    if (std::ranges::includes(plan.lastCopies, now.lastCopies()))
        return true;
    tellNothingWent(now.lastCopies().size());
    return false;
}

bool deleteFromLibrary(VextalItem &item, Removal &removal)
{
    // Read before the deletion, since a deleted folder can no longer tell what it contained.
    const auto inside =
        item.isCatalogFolder() ? Removal::contentsOf(item.itemID()) : QMap<QString, pmrToken>();
    TrashedItem trashed;
    const Result error = item.pleaseDelete(&trashed);
    const TextID operation = item.isCatalog() ? Text::ToTrashCatalog
        : item.isCatalogFolder()              ? Text::ToDeleteCatalogFolder
                                              : Text::ToDeleteItem;
    // If a folder can't be deleted because it holds a file that doesn't belong to the library,
    // people learn the name of that file. Other errors get the general message, except for a
    // locked catalog, which gets none here.
    if (QString other; error == Result::Failed && item.isCatalogFolder()
        && lsCountForeignItems(lsGetCatFolderPath(RealItem(item).catID), &other))
        displayMessageAndInformation(Text::FolderHoldsOtherFile(item.name()), other);
    else if (error && error != Result::CatalogLocked)
        ioErrorNameRef(operation, error, item.name());
    removal.addFile(item.token(), trashed, inside);
    return !error;
}

// Removes all entries of a catalog in one edit, with dbDeleteCatalogItems() or dbCatItemFilesAreGone(). Call
// saveCatalog() afterward.
bool removeEntries(quint32 catalog, const ItemsAsSeen &seen, const std::vector<quint32> &items,
    decltype(dbDeleteCatalogItems) &remove, Removal &removal)
{
    // Items may have changed, since the progress window and remembering them handle events.
    if (items.empty() || !seen.stillHold())
        return false;
    // Made before the removal, while the entries can still be read.
    const RemovedItems removed(catalog, items);
    if (!seen.stillHold())
        return false;
    if (const Result error = remove(catalog, items, false)) {
        ioErrorNameRef(Text::ToDeleteItem, error, dbGetCatalogString(catalog, CatalogString::Name));
        return false;
    }
    // Comes after success alone, so entries that never went aren't brought back.
    removal.add(removed);
    return true;
}

void saveCatalog(quint32 catalog)
{
    // The catalog may no longer be in the list, and then there is nothing to save.
    if (const CatalogRef changed = CatalogList::singleton().find(catalog))
        saveBehindPanel(*changed).ignore("the periodic save tries again, and tells people");
}

using DuplicatesRef = std::shared_ptr<ChosenDuplicates>;
// Declared here because the functions need each other: deleteAll() gives Removal a callback that
// calls deleteAgain(), which comes back to deleteAll() through carryOut().
void deleteAgain(const ItemList &items, bool withOriginals, const DuplicatesRef &duplicates);

// This doesn't use runOnItems(), because after an error nothing more may be deleted.
bool deleteAll(const Plan &plan, bool withOriginals, const DuplicatesRef &duplicates)
{
    const BulkChange bulk(plan.count > mostOneByOne);
    PanelProgress progress({.title = Text::Delete(), .total = quint64(plan.count)});
    quint64 done = 0;
    // Counts one more item as done and tells whether to go on.
    const auto step = [&] {
        progress.setDone(++done);
        return !progress.isCancelled();
    };
    // The callback can run long after this function has returned, so it captures the shared
    // pointer by value. expectAgain() comes first, because the deletion that follows consults the
    // same object.
    Removal removal([withOriginals, duplicates](const ItemList &items) {
        duplicates->expectAgain(items);
        deleteAgain(items, withOriginals, duplicates);
    });
    // One list for all catalogs, so that the order below doesn't depend on the catalog of an
    // entry.
    std::vector<std::pair<quint32, Entry>> all;
    for (const auto &[catalog, entries] : plan.entries) {
        for (const Entry &entry : entries)
            all.emplace_back(catalog, entry);
    }
    // Folders go first, because their files may have been selected in another catalog. Then Undo restores all
    // of them together.
    std::ranges::stable_sort(all, {}, [](const auto &planned) {
        // False sorts before true, so folders lead, in the order of their paths: /A comes before
        // /A/B. The other entries have equal keys, and the stable sort keeps them in their order.
        const Entry &entry = planned.second;
        return std::pair(!entry.isFolder, entry.isFolder ? entry.original : QString());
    });
    std::map<quint32, std::vector<quint32>> items; // after an error, or if people press Stop, the others stay
    bool goOn = true, deletedAny = false;
    for (auto next = all.begin(); goOn && next != all.end(); ++next) {
        const auto &[catalog, entry] = *next;
        // An entry that may not go counts as Ok but isn't added to `items`, so it stays in its
        // catalog and the loop goes on.
        const bool mayGo = duplicates->mayGo({catalog, entry.item}, progress);
        const Result error = mayGo
            ? trashOriginal(catalog, entry, *duplicates, progress, removal, &items[catalog])
            : Result(Result::Ok);
        if (error)
            ioErrorNameRef(Text::ToDeleteItem, error, entry.original);
        // An error ends this loop and, because goOn stays false, also keeps the library items. An
        // entry that may go but has no original skips step(), so it neither moves the progress nor
        // looks for Stop.
        goOn = !error && ((mayGo && entry.original.isNull()) || step());
    }
    // Runs even after an error or Stop, because files that are already in the Trash must lose
    // their entries. If settle() fails for a catalog, its entries stay. A list can be empty here,
    // and removeEntries() then does nothing.
    for (const auto &[catalog, gone] : items) {
        if (const Result error = removal.settle(catalog))
            ioErrorNameRef(Text::ToDeleteItem, error, dbGetCatalogString(catalog, CatalogString::Name));
        else
            deletedAny |= removeEntries(catalog, plan.seen.at(catalog), gone,
                withOriginals ? dbCatItemFilesAreGone : dbDeleteCatalogItems, removal);
    }
    for (auto item = plan.libraryItems.begin(); goOn && item != plan.libraryItems.end(); ++item) {
        // True if the item was already deleted with its folder.
        const bool isGone = !(*item)->isCatalog() && (*item)->currentPath(false).isNull();
        // The right side of |= is evaluated in any case. With ||, an earlier success would keep
        // this item from being deleted.
        deletedAny |= !isGone && deleteFromLibrary(**item, removal);
        goOn = step();
    }
    // Also after an error or Stop, so that what was done until then can be taken back.
    removal.offerToTakeBack();
    return deletedAny;
}

// Saves last, when windows no longer show what was deleted.
bool carryOut(const Plan &plan, bool withOriginals, const DuplicatesRef &duplicates)
{
    const bool deletedAny = deleteAll(plan, withOriginals, duplicates);
    // Goes by the plan, so a catalog is saved even if its entries stayed in the end.
    for (const auto &[catalog, _] : plan.entries)
        saveCatalog(catalog);
    return deletedAny;
}

// Returns null for a folder.
QByteArray textOfFile(const QString &path)
{
    constexpr quint64 mostOfNewItem = 1 << 20;
    QByteArray text;
    // A failed load gives null, even if part of the text was read.
    return feLoadFile(path, &text, mostOfNewItem) ? QByteArray() : text;
}

// Looks at the disk, because other computers can use the item, too.
bool isUnused(const ItemRef &item, const QByteArray &textAsNew)
{
    const QString path = item->currentPath(false);
    if (path.isNull())
        return false;
    // A file is unused as long as it holds the text that it had when it was added. Without that
    // text there is nothing to compare, so the file counts as used.
    if (!fePathIsFolder(path))
        return !textAsNew.isNull() && textOfFile(path) == textAsNew;
    // Refreshed first, so that what others have put into the folder shows up below. For a catalog
    // folder, a file that doesn't belong to the library also counts as use.
    if (FileTree *tree = FileTree::of(item->itemClass()))
        tree->refresh();
    return item->reloadSubNodes().isEmpty() && !(item->isCatalogFolder() && lsCountForeignItems(path));
}

void removeNewItem(const ItemRef &added, const QByteArray &textAsNew)
{
    // Gets the item again by its token, since the object from the time of the addition may be
    // outdated.
    const ItemRef item = VextalItem::itemWithPMRToken(added->token());
    // Waits for the server before the disk is looked at. If it doesn't answer, the step is kept,
    // so people can try again later.
    if (const QString path = item->currentPath(false); !path.isNull() && !awaitHangingServer(path)) {
        ioErrorNameRef(Text::ToDeleteItem, ETIMEDOUT, item->name());
        return UndoManager::singleton().keepStep();
    }
    // Once people have put something into the item, taking back its addition must not destroy
    // that.
    if (!isUnused(item, textAsNew))
        return tellLeftAlone(1);
    // Goes through this function again, so an item that came back and was then filled is left
    // alone, too.
    Removal removal([textAsNew](const ItemList &items) {
        for (const ItemRef &again : items)
            removeNewItem(again, textAsNew);
    });
    if (!deleteFromLibrary(*item, removal))
        return UndoManager::singleton().keepStep();
    removal.offerToTakeBack();
}

void deleteAgain(const ItemList &items, bool withOriginals, const DuplicatesRef &duplicates)
{
    if (items.isEmpty())
        return;
    // Planned anew, because paths, disks and entries may have changed since the first deletion.
    const Plan plan = planFor(items, withOriginals);
    if (plan.count == 0 || !stillHolds(plan)) // people have pressed Stop, or a disk is missing
        return UndoManager::singleton().keepStep();
    carryOut(plan, withOriginals, duplicates);
    tellWhatWasKept(duplicates->kept());
}
}

Result trashReplaced(const QString &path, quint32 catalog, quint32 entry)
{
    // The caller names the file, so there is no selection of duplicates to consider, here or when
    // it is deleted again.
    Removal removal([](const ItemList &items) {
        deleteAgain(items, true, std::make_shared<ChosenDuplicates>(ItemList()));
    });
    removal.countOne();
    std::vector<quint32> items;
    // The steps depend on each other: entries are removed only after the file has gone to the
    // Trash and settle() has succeeded.
    Result error = removal.trash(catalog, entry, path, &items);
    if (!error)
        error = removal.settle(catalog);
    // removeEntries() shows its own errors, and its outcome doesn't change the result that is
    // returned.
    if (!error)
        removeEntries(catalog, ItemsAsSeen(catalog, QList(items.begin(), items.end())), items,
            dbCatItemFilesAreGone, removal);
    removal.offerToTakeBack(Text::Move());
    saveCatalog(catalog);
    return error;
}

void offerToRemoveNewItem(const ItemRef &added, QObject *context)
{
    // Read while the item is still as new, because removeNewItem() later compares the file with
    // this text.
    const QByteArray text = textOfFile(added->currentPath(false));
    UndoManager::singleton().registerUndo(
        context, Text::AdditionToLibrary(), [added, text] { removeNewItem(added, text); });
}

bool canDeleteItem(const VextalItem &item)
{
    const RealItem real(item);
    // Folders and the items of file trees answer for themselves, since the locks below belong to
    // catalogs.
    if (real.isCatalogFolder() || FileTree::of(item.itemClass()))
        return item.canDelete();
    if (!real.hasCatalog() || real.isBeingUpdated() || (real.isItem() && refusalOfChanges()))
        return false;
    // For a catalog, the lock of its file decides. For an entry, it is the lock of the catalog,
    // and meta items can't be deleted at all.
    return real.isCatalog() ? !dbGetCatalogFileIsLocked(real.catID)
                            : !dbGetCatalogLocked(real.catID) && !real.attribute(ItemAttribute::MetaItem);
}

bool hasOwnFile(const VextalItem &item)
{
    // planFor() relies on this when originals are to go: what fails here is left out of the plan.
    return RealItem(item).isItem() && !item.fileIsInsideArchive() && !item.isAudioTrack()
        && !item.isMetaCatalogItem();
}

static void tellWhyNot(const VextalItem &item)
{
    const RealItem real(item);
    // An update under way is told first, then a refusal of changes, then the lock. An item without
    // a catalog counts as locked.
    const Result refusal = real.isItem() ? refusalOfChanges() : Result(Result::Ok);
    const Result lock = real.hasCatalog() ? whyLocked(real.catID) : Result(Result::FileLocked);
    if (real.isBeingUpdated())
        tellCatalogIsBeingUpdated(dbGetCatalogString(real.catID, CatalogString::Name));
    else
        displayMessage(resultText(refusal ? refusal : lock));
}

bool askAndDeleteItems(const ItemList &items, bool withOriginals)
{
    ItemList deletable = items;
    deletable.removeIf([](const ItemRef &item) { return !canDeleteItem(*item); });
    // If some items can be deleted, the others are passed over without a message. If none can, the
    // first one speaks for all, and the empty plan ends the function below.
    if (deletable.isEmpty() && !items.isEmpty())
        tellWhyNot(*items.first());
    const Plan plan = planFor(deletable, withOriginals);
    // Here the chosen copies turned out to be the last ones, so people learn why no question
    // comes.
    if (plan.count == 0 && !plan.lastCopies.empty())
        tellNothingWent(plan.lastCopies.size());
    if (plan.count == 0 || !peopleAgree(plan, withOriginals))
        return false;
    // Looks at the duplicates again, since the first look was before the question. Without
    // originals no copies have to be compared, so the list is empty. The same object then serves
    // the deletion and its repetition.
    const auto duplicates = std::make_shared<ChosenDuplicates>(withOriginals ? deletable : ItemList());
    if (duplicates->wasStopped() || !stillHolds(plan) || !copiesAreStillThere(plan, *duplicates))
        return false;
    const bool deletedAny = carryOut(plan, withOriginals, duplicates);
    // Comes after the deletion, during which further copies may turn out to be missing.
    tellWhatWasKept(duplicates->kept());
    return deletedAny;
}

// Takes hits out of the found items and registers no undo step. Other items in the list are
// skipped, though they count toward the limit for BulkChange.
void removeFromFoundItems(const ItemList &hits)
{
    const BulkChange bulk(hits.size() > mostOneByOne);
    for (const ItemRef &hit : hits) {
        if (!hit->isFoundItem())
            continue;
        Notifications::center().post(Notify::ItemDeleted, hit->token()); // before the result is deleted
        dbFoundItemsRemoveItem(hit->itemSubID());
    }
}
