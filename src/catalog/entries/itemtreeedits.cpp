#include "catalog/entries/itemedits.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/hooks/albums.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"

#include <QHash>
#include <algorithm>

namespace {
using TreeEdit = std::function<int(Catalog::Edit &, const CatalogSnapshot &before)>;

int changeTree(quint32 catalog, const TreeEdit &change)
{
    return takesEdits(catalog) ? editTree(catalog, change) : Result::Failed;
}

bool isFolderOrTop(const CatalogSnapshot &catalog, quint32 folder)
{
    return folder == 0 || ItemReader(catalog, folder).record().isFolder();
}

// A folder and those around it; none for the top.
std::vector<quint32> withAncestors(const CatalogSnapshot &catalog, quint32 folder)
{
    std::vector<quint32> folders = catalog.ancestors(folder);
    if (folder != 0)
        folders.insert(folders.begin(), folder);
    return folders;
}

// The item first, and every folder before what lies in it.
std::vector<quint32> subtree(const CatalogSnapshot &catalog, quint32 item)
{
    std::vector<quint32> items = {item};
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
    quint64 index = 0;
    const int error = memGetItemIndexFromID(data.items, item, &index);
    memDeleteAllFlexData(data.fields, item);
    return error ? error : memDeleteOneItem(data.items, index);
}

int removeSubtree(Catalog::Edit &edit, const CatalogSnapshot &before, quint32 item)
{
    std::vector<quint32> items = subtree(before, item);
    std::ranges::sort(items, std::greater()); // from the end of each block, so that little has to move up
    quint64 bytes = 0;
    for (quint32 id : items) {
        const ItemRecord &record = *before.data().record(id);
        quint64 &count = record.isFolder() ? edit.block.mNumberOfFolders : edit.block.mNumberOfFiles;
        count -= count > 0;
        bytes += record.isFolder() ? 0 : record.size();
        if (const int error = removeRecord(edit.data, id))
            return error;
    }
    addToContentSize(edit, -qint64(bytes));
    return addToFolders(edit.data, before.ancestors(item), -qint64(before.data().record(item)->size()), -1);
}

// The blocks stay where they are in the file, so the item remembers the ID that they have.
int appendAs(ItemData &data, const ItemData &before, ItemRecord record, quint32 newID)
{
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

using NewIDs = QHash<quint32, quint32>; // by the old ones

int renumber(ItemData &data, const CatalogSnapshot &before, quint32 item, quint32 folder, NewIDs *newIDs)
{
    std::vector<quint32> items = subtree(before, item);
    quint32 nextID = data.nextItemID();
    if (items.size() >= std::numeric_limits<quint32>::max() - nextID)
        return Result::Failed;
    for (quint32 id : items) {
        ItemRecord record = *before.data().record(id);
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
    const std::vector<quint32> newFolders = withAncestors(before, folder);
    if (std::ranges::find(newFolders, item) != newFolders.end())
        return Result::Failed; // into itself
    ItemRecord record = *before.data().record(item);
    int error = addToFolders(edit.data, before.ancestors(item), -qint64(record.size()), -1);
    if (!error)
        error = addToFolders(edit.data, newFolders, qint64(record.size()), 1);
    if (error)
        return error;
    edit.treeChanged = true;
    record.parent = folder;
    return folder > item ? renumber(edit.data, before, item, folder, newIDs) : storeRecord(edit.data, record);
}
}

Result dbCatItemAddItem(quint32 catalog, quint32 folder, const NewCatItem &item, quint32 *id)
{
    ItemRecord record = {.parent = folder, .created = item.created, .modified = item.modified};
    record.flags = item.isFolder ? quint32(ItemFlag::Folder) : 0;
    record.setSize(item.isFolder ? 0 : item.size);
    const int error = changeTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
        record.id = edit.data.nextItemID();
        ItemEditor editor(edit, record);
        const std::optional<QByteArray> name = editor.encoded(before.storedName(item.name));
        if (!isFolderOrTop(before, folder) || !name || record.id == 0
            || record.id == std::numeric_limits<quint32>::max())
            return int(name ? Result::Failed : Result::BadParameter);
        edit.treeChanged = true;
        ++(item.isFolder ? edit.block.mNumberOfFolders : edit.block.mNumberOfFiles);
        addToContentSize(edit, qint64(record.size()));
        int result = memAppendItem(edit.data.items, &record);
        if (!result)
            result = editor.setField(ItemField::Name, *name);
        return result ? result
                      : addToFolders(edit.data, withAncestors(before, folder), qint64(record.size()), 1);
    });
    if (error)
        return error;
    if (id)
        *id = record.id;
    announce(Notify::ItemAdded, dbGetCatItemToken(catalog, record.id));
    return Result::Ok;
}

Result dbDeleteCatalogItem(quint32 catalog, quint32 item)
{
    return dbDeleteCatalogItems(catalog, {item});
}

Result dbDeleteCatalogItems(quint32 catalog, const std::vector<quint32> &items)
{
    ask<Albums>()->itemsWillChange(catalog);
    std::vector<quint32> removed;
    const int error = changeTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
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
    lsSaveOneCatalog(catalog).ignore("the periodic save tries again, and tells people");
    return Result::Ok;
}

Result dbMoveCatItemToNewFolder(quint32 catalog, quint32 item, quint32 folder, quint32 *newID)
{
    ask<Albums>()->itemsWillChange(catalog);
    NewIDs newIDs;
    bool isThere = false;
    const int error = changeTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
        const ItemReader moved(before, item);
        if (!moved || !isFolderOrTop(before, folder))
            return int(Result::Failed);
        isThere = moved.parent() == folder;
        return isThere ? int(Result::Ok) : move(edit, before, item, folder, &newIDs);
    });
    if (!error && newID)
        *newID = newIDs.value(item, item);
    if (error || isThere)
        return error;
    for (auto id = newIDs.begin(); id != newIDs.end(); ++id)
        ask<Albums>()->itemRenumbered(catalog, id.key(), id.value());
    if (!newIDs.isEmpty())
        announce(Notify::ItemDeleted, dbGetCatItemToken(catalog, item));
    announce(Notify::ItemMoved, dbGetCatItemToken(catalog, newIDs.value(item, item)));
    return Result::Ok;
}
