/*
 * Adds, removes and moves items in a catalog's tree, and keeps the item counts and the sizes of
 * all folders above them in step. Each public function passes a change to changeTree(), which
 * reads the old state from the snapshot `before` and writes to the Edit, so records read from
 * `before` don't show what the same edit has already done. A folder's ID is lower than those of
 * its contents, and so some moves must give items new IDs. Messages about items are sent only
 * after the edit has succeeded, and the albums are warned before items are removed or moved.
 */
#include "catalog/entries/itemedits.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/contents/updatemark.h"
#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemadding.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/lostandfound.h"
#include "catalog/hooks/albums.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/notifications.h"

#include <QHash>
#include <QSet>
#include <algorithm>
#include <map>

namespace {
using TreeEdit = std::function<int(Catalog::Edit &, const CatalogSnapshot &before)>;

int changeTree(quint32 catalog, const TreeEdit &change)
{
    return takesEdits(catalog) ? editTree(catalog, change) : refusalOfEdits(catalog);
}

// 0 stands for the top, which has no record to ask.
bool isFolderOrTop(const CatalogSnapshot &catalog, quint32 folder)
{
    return folder == 0 || ItemReader(catalog, folder).record().isFolder();
}

// Returns a folder and its parents; empty for the top.
std::vector<quint32> withAncestors(const CatalogSnapshot &catalog, quint32 folder)
{
    std::vector<quint32> folders = catalog.ancestors(folder);
    if (folder != 0)
        folders.insert(folders.begin(), folder);
    return folders;
}

// Returns the item and everything inside it, with each folder before its contents.
std::vector<quint32> subtree(const CatalogSnapshot &catalog, quint32 item)
{
    std::vector<quint32> items = {item};
    // The list grows while the loop runs, so it goes by index; an iterator would become invalid.
    // If 5 holds 7 and 9, and 7 holds 8, the result is 5, 7, 9, 8.
    for (size_t i = 0; i < items.size(); ++i) {
        if (isFolderOrTop(catalog, items[i])) {
            const std::span<const quint32> children = catalog.children(items[i]);
            items.insert(items.end(), children.begin(), children.end());
        }
    }
    return items;
}

int removeRecord(ItemData &data, quint32 item)
{
    memDeleteAllFlexData(data.fields, item);
    // The mark only rises, so it still covers this ID when the record is gone.
    data.highestUsedID = std::max(data.highestUsedID, item);
    return memDeleteItemWithID(data.items, item);
}

int removeSubtree(Catalog::Edit &edit, const CatalogSnapshot &before, quint32 item)
{
    std::vector<quint32> items = subtree(before, item);
    std::ranges::sort(items, std::greater()); // backward, so that little data must be moved
    quint64 bytes = 0;
    for (quint32 id : items) {
        // The record comes from the snapshot, so the reference stays valid while records are
        // deleted from `edit.data`.
        const ItemRecord &record = *before.data().record(id);
        quint64 &count = record.isFolder() ? edit.block.mNumberOfFolders : edit.block.mNumberOfFiles;
        // The counts are unsigned. A count of 0 stays 0 instead of wrapping around to a huge
        // number.
        count -= count > 0;
        // A folder's size is the sum of its contents, so adding it here would count the same bytes
        // twice.
        bytes += record.isFolder() ? 0 : record.size();
        if (const int error = removeRecord(edit.data, id))
            return error;
    }
    addToContentSize(edit, -qint64(bytes));
    // The folders above lose the size of the removed item alone, because that already includes
    // everything inside it.
    return addToFolders(edit.data, before.ancestors(item), -qint64(before.data().record(item)->size()), -1);
}

// The item's blocks stay in the file under the old ID, so the item must remember that ID.
int appendAs(ItemData &data, const ItemData &before, ItemRecord record, quint32 newID)
{
    // The values and blocks are looked up by the old ID, so both calls must come before the record
    // gets its new one.
    ItemValues values = itemValues(before.fields, record.id);
    keepBlocksOf(values, record.id);
    record.id = newID;
    record.flags |= ItemFlag::HasDetails;
    int error = memAppendItem(data.items, &record);
    for (auto value = values.begin(); !error && value != values.end(); ++value)
        error =
            memAddFlexDataAtEnd(data.fields, newID, value.key(), quint64(value->size()), value->constData());
    return error;
}

using NewIDs = QHash<quint32, quint32>; // by their old IDs

// Appends copies of the item and all its contents under new IDs, then removes the old records. The
// contents must follow, or they would have lower IDs than their folder. If 5, which holds 7, moves
// into 12 and the next free ID is 20, then 5 becomes 20 with parent 12, and 7 becomes 21 with
// parent 20. The counts of files and folders don't change.
int renumber(ItemData &data, const CatalogSnapshot &before, quint32 item, quint32 folder, NewIDs *newIDs)
{
    std::vector<quint32> items = subtree(before, item);
    quint32 nextID = data.nextItemID();
    // Refuses before anything is changed if the new IDs would not fit into 32 bits.
    if (items.size() >= std::numeric_limits<quint32>::max() - nextID)
        return Result::Failed;
    for (quint32 id : items) {
        ItemRecord record = *before.data().record(id);
        // The new ID of the parent is already in the map, because subtree() lists a folder before
        // its contents.
        record.parent = id == item ? folder : newIDs->value(record.parent);
        newIDs->insert(id, nextID);
        if (const int error = appendAs(data, before.data(), record, nextID++))
            return error;
    }
    std::ranges::sort(items, std::greater());
    for (quint32 id : items) {
        if (const int error = removeRecord(data, id))
            return error;
    }
    return Result::Ok;
}

int move(Catalog::Edit &edit, const CatalogSnapshot &before, quint32 item, quint32 folder, NewIDs *newIDs)
{
    // The list starts with the target folder itself, so this also catches moving an item into
    // itself, not just into something deeper inside it.
    const std::vector<quint32> newFolders = withAncestors(before, folder);
    if (std::ranges::find(newFolders, item) != newFolders.end())
        return Result::Failed; // can't move a folder into itself
    ItemRecord record = *before.data().record(item);
    // Folders above both the old and the new place lose the size here and get it back below, so
    // their totals stay the same.
    int error = addToFolders(edit.data, before.ancestors(item), -qint64(record.size()), -1);
    if (!error)
        error = addToFolders(edit.data, newFolders, qint64(record.size()), 1);
    if (error)
        return error;
    edit.treeChanged = true;
    record.parent = folder;
    // Item 30 can go into folder 12 and keep its ID. Item 5 can't, as its ID would then be lower
    // than that of its folder.
    return folder > item ? renumber(edit.data, before, item, folder, newIDs) : storeRecord(edit.data, record);
}

// Moves all items that can be moved with this snapshot of the tree, and removes them from `folders`. Items
// whose place depends on another move stay there.
int moveIndependent(
    Catalog::Edit &edit, const CatalogSnapshot &before, QMap<quint32, quint32> *folders, NewIDs *newIDs)
{
    QSet<quint32> moved, around; // the moved items, and the folders they came from or went to
    const auto hasMoved = [&](quint32 item) { return moved.contains(item); };
    // A copy of the keys, since the loop removes entries from `folders`.
    const QList<quint32> items = folders->keys();
    for (const quint32 item : items) {
        const quint32 folder = folders->value(item);
        const ItemReader reader(before, item);
        if (!reader || !isFolderOrTop(before, folder))
            return Result::Failed;
        const std::vector<quint32> left = before.ancestors(item), entered = withAncestors(before, folder);
        // move() stores the item's record from `before`. If an earlier move has changed the total
        // of this folder, that would bring back the old size, so the item waits for a fresh
        // snapshot. It also waits if it or its target lies inside something that has moved, or if
        // the target is still inside the item. Example: 5 holds 7, 7 shall go to the top and 5
        // into 7. First 5 is skipped and 7 moves, and the next round moves 5.
        if (around.contains(item) || std::ranges::find(entered, item) != entered.end()
            || std::ranges::any_of(left, hasMoved) || std::ranges::any_of(entered, hasMoved))
            continue;
        // An item that is already in place counts as moved. So it leaves `folders`, and the
        // caller's loop gets shorter.
        const int error = reader.parent() == folder ? 0 : move(edit, before, item, folder, newIDs);
        if (error)
            return error;
        moved.insert(item);
        around += QSet(left.begin(), left.end());
        around += QSet(entered.begin(), entered.end());
        folders->remove(item);
    }
    return moved.isEmpty() ? Result::Failed : Result::Ok; // fails if items should be moved into each other
}

void tellOfMoves(quint32 catalog, const std::vector<quint32> &items, const NewIDs &newIDs)
{
    // Goes out first, so that whoever stores IDs can replace them before the messages about single
    // items arrive.
    Notifications::center().post(Notify::ItemsRenumbered, {catalog, newIDs});
    for (const quint32 item : items) {
        // An item with a new ID is reported as deleted under the old one and as moved under the
        // new one. Its contents get no messages of their own; they are just in `newIDs`.
        if (newIDs.contains(item))
            announce(Notify::ItemDeleted, dbGetCatItemToken(catalog, item));
        announce(Notify::ItemMoved, dbGetCatItemToken(catalog, newIDs.value(item, item)));
    }
}

// Goes backward, because folders come before their contents.
void sumUpNewFolders(std::vector<AddedItem> &items)
{
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        if (item->newFolder < 0)
            continue;
        // By the time a folder is added to its own parent, it has the sizes of all its contents.
        // With folder 0, folder 1 inside it and a file of 10 bytes inside that, the 10 bytes go to
        // folder 1 first and from there to folder 0.
        ItemRecord &folder = items[size_t(item->newFolder)].record;
        folder.setSize(folder.size() + item->record.size());
        // In a folder's record, this counts its direct children.
        ++folder.type;
    }
}

int append(Catalog::Edit &edit, const AddedItem &item)
{
    ItemEditor editor(edit, item.record);
    int error = memAppendItem(edit.data.items, &item.record);
    for (auto value = item.values.begin(); !error && value != item.values.end(); ++value) {
        // The values arrive as UTF-8. Catalogs without the Utf8 flag store the fields up to
        // SecondVersion in their older encoding, so these are converted; higher fields are stored
        // as they are.
        const bool isInOldEncoding =
            value.key() <= ItemField::SecondVersion && !(edit.block.mMoreFlags & CatalogFlag::Utf8);
        const QByteArray bytes = isInOldEncoding ? editor.encoded(QString::fromUtf8(*value)) : *value;
        error = memAddFlexDataAtEnd(
            edit.data.fields, item.record.id, value.key(), quint64(bytes.size()), bytes.constData());
    }
    return error;
}

int add(Catalog::Edit &edit, const CatalogSnapshot &before, std::vector<AddedItem> &items)
{
    struct Growth {
        qint64 bytes = 0;
        int children = 0;
    };
    // Sums up what each existing folder gains, so that it and its parents are updated once after
    // the loop, not once per item. New folders aren't in here, because sumUpNewFolders() has
    // already given them their totals.
    std::map<quint32, Growth> growth; // of the existing folders
    quint32 nextID = edit.data.nextItemID();
    if (nextID == 0 || items.size() > std::numeric_limits<quint32>::max() - nextID)
        return Result::Failed;
    edit.treeChanged = true;
    for (AddedItem &item : items) {
        ItemRecord &record = item.record;
        record.id = nextID++;
        if (item.newFolder >= 0) {
            // The folder must come before its contents in `items`, or it would have no ID yet.
            record.parent = items[size_t(item.newFolder)].record.id;
        } else {
            if (!isFolderOrTop(before, record.parent))
                return Result::Failed;
            growth[record.parent].bytes += qint64(record.size());
            ++growth[record.parent].children;
        }
        ++(record.isFolder() ? edit.block.mNumberOfFolders : edit.block.mNumberOfFiles);
        addToContentSize(edit, record.isFolder() ? 0 : qint64(record.size()));
        if (const int error = append(edit, item))
            return error;
    }
    for (const auto &[folder, grown] : growth) {
        if (const int error =
                addToFolders(edit.data, withAncestors(before, folder), grown.bytes, grown.children))
            return error;
    }
    return Result::Ok;
}
}

Result dbCatItemAddItem(quint32 catalog, quint32 folder, const NewCatItem &item, quint32 *id)
{
    std::vector<AddedItem> items(1);
    ItemRecord &record = items.front().record;
    record = {.parent = folder, .created = item.created, .modified = item.modified};
    record.flags = item.isFolder ? quint32(ItemFlag::Folder) : 0;
    record.setSize(item.isFolder ? 0 : item.size);
    items.front().values.insert(ItemField::Name, CatalogSnapshot(catalog).storedName(item.name).toUtf8());
    const Result error = dbCatItemAddItems(catalog, items);
    // add() writes the new ID into the record in `items`, which `record` still refers to.
    if (!error && id)
        *id = record.id;
    return error;
}

Result dbCatItemAddItems(quint32 catalog, std::vector<AddedItem> &items)
{
    // This adds to the records in `items`. Passing the same list a second time would count the
    // contents of its new folders twice.
    sumUpNewFolders(items);
    const int error = changeTree(catalog,
        [&](Catalog::Edit &edit, const CatalogSnapshot &before) { return add(edit, before, items); });
    if (error)
        return error;
    for (const AddedItem &item : items)
        announce(Notify::ItemAdded, dbGetCatItemToken(catalog, item.record.id));
    return Result::Ok;
}

static Result removeItems(quint32 catalog, const std::vector<quint32> &items, bool save)
{
    // Must come before the edit, while the items can still be found.
    ask<Albums>()->itemsWillChange(catalog);
    std::vector<quint32> removed;
    const int error = changeTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
        // Items inside other items of the list are dropped, as removeSubtree() takes them along.
        // Otherwise their records would be gone when their turn came.
        removed = before.outermost(items);
        edit.treeChanged = true;
        for (auto item = removed.rbegin(); item != removed.rend(); ++item) {
            if (const int result =
                    before.data().record(*item) ? removeSubtree(edit, before, *item) : Result::Failed)
                return result;
        }
        return int(Result::Ok);
    });
    if (error)
        return error;
    for (quint32 item : removed)
        announce(Notify::ItemDeleted, dbGetCatItemToken(catalog, item));
    if (save)
        lsSaveOneCatalog(catalog).ignore("the periodic save tries again, and tells people");
    return Result::Ok;
}

Result dbDeleteCatalogItem(quint32 catalog, quint32 item)
{
    return dbDeleteCatalogItems(catalog, {item});
}

Result dbDeleteCatalogItems(quint32 catalog, const std::vector<quint32> &items, bool save)
{
    const Result refusal = refusalOfChanges();
    return refusal ? refusal : removeItems(catalog, items, save);
}

// Unlike dbDeleteCatalogItems(), this doesn't ask refusalOfChanges(), since the files are gone
// already. It first hands the texts of the items and all their contents to LostAndFound. If that
// fails, `mustKeepTexts` decides whether the items stay or the failure is just logged.
static Result removeWithoutFiles(
    quint32 catalog, const std::vector<quint32> &items, bool save, bool mustKeepTexts)
{
    if (!takesEdits(catalog))
        return refusalOfEdits(catalog);
    const CatalogSnapshot before(catalog);
    std::vector<quint32> gone = before.outermost(items);
    // Goes through a copy, because `gone` grows inside the loop.
    for (const quint32 item : std::vector(gone))
        std::ranges::copy(before.descendants(item), std::back_inserter(gone));
    const Result notKept = LostAndFound::singleton().keep(catalog, gone);
    if (UpdateMark::of(CatalogSnapshot(catalog).contents()) != UpdateMark::of(before.contents()))
        return Result::UpdateOvertaken; // the IDs belong to other items now
    if (notKept && mustKeepTexts)
        return notKept;
    notKept.logFailure("keeping what people wrote about deleted files");
    return removeItems(catalog, items, save);
}

Result dbCatItemFilesAreGone(quint32 catalog, const std::vector<quint32> &items, bool save)
{
    return removeWithoutFiles(catalog, items, save, false);
}

Result dbCatItemFilesAreMissing(quint32 catalog, const std::vector<quint32> &items, bool save)
{
    return removeWithoutFiles(catalog, items, save, true);
}

Result dbMoveCatItemToNewFolder(quint32 catalog, quint32 item, quint32 folder, quint32 *newID)
{
    if (const Result refusal = refusalOfChanges())
        return refusal;
    ask<Albums>()->itemsWillChange(catalog);
    NewIDs newIDs;
    bool isThere = false;
    const int error = changeTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
        const ItemReader moved(before, item);
        if (!moved || !isFolderOrTop(before, folder))
            return int(Result::Failed);
        // Moving an item to where it already is succeeds without a change, and then no messages
        // are sent.
        isThere = moved.parent() == folder;
        return isThere ? int(Result::Ok) : move(edit, before, item, folder, &newIDs);
    });
    if (!error && newID)
        *newID = newIDs.value(item, item);
    if (error || isThere)
        return error;
    tellOfMoves(catalog, {item}, newIDs);
    return Result::Ok;
}

Result dbCatItemFilesWereMoved(quint32 catalog, QMap<quint32, quint32> folders, NewIDs *newIDs)
{
    ask<Albums>()->itemsWillChange(catalog);
    const QList<quint32> items = folders.keys();
    // IDs from here on are given out during this call, so the caller can't know them.
    const quint32 firstNewID = CatalogSnapshot(catalog).data().nextItemID();
    // Each round moves at least one item or fails, so the loop ends.
    while (!folders.isEmpty()) {
        NewIDs renumbered;
        QMap<quint32, quint32> left;
        const Result error = changeTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
            left = folders;
            return moveIndependent(edit, before, &left, &renumbered);
        });
        if (error)
            return error;
        folders.clear();
        // Waiting items and their targets may have been renumbered in this round, so both sides
        // are translated for the next one.
        for (const auto &[item, folder] : left.asKeyValueRange())
            folders.insert(renumbered.value(item, item), renumbered.value(folder, folder));
        // Joins the rounds. If 5 became 20 earlier and 20 becomes 31 now, the entry for 5 must say
        // 31. The step below leaves out 20 itself, because it isn't below `firstNewID`.
        for (quint32 &id : *newIDs)
            id = renumbered.value(id, id);
        for (const auto &[before, now] : renumbered.asKeyValueRange()) {
            if (before < firstNewID)
                newIDs->insert(before, now);
        }
    }
    tellOfMoves(catalog, {items.begin(), items.end()}, *newIDs);
    return Result::Ok;
}
