/*
 * Fills the open database with catalogues made of sample paths and hands them out as items. add
 * builds the data, lets the caller adjust it and passes it to the database, which gives the ID
 * that the returned item is made from. The other functions take such an item, find its catalogue
 * in the global list by ID and read or edit it there.
 */
#include "samplelibrary.h"

#include "catalog/library/folderdata.h"

ItemRef SampleLibrary::add(const QString &name, const std::vector<SampleFile> &files, const ItemRef &folder,
    const std::function<void(NewCatalog &)> &prepare) const
{
    NewCatalog catalog;
    catalog.data = sampleItems(files);
    catalog.fields = {{CatalogField::Name, name.toUtf8()}, {CatalogField::VolumeName, name.toUtf8()}};
    catalog.block.mCatFolderID = folder ? folder->itemID() : 0;
    catalog.block.mNumberOfFiles = files.size();
    // Records include the folders: "a/one" and "a/two" make three records, less two files, so one
    // folder.
    catalog.block.mNumberOfFolders = catalog.data.count() - files.size();
    // Runs last, so it can override everything set above, the counts included.
    if (prepare)
        prepare(catalog);
    quint32 id = 0;
    lsAddNewCatalog(std::move(catalog), &id);
    return VextalItem::itemWithCatalog(id);
}

ItemRef SampleLibrary::addFolder(const QString &name, const ItemRef &folder) const
{
    return VextalItem::itemWithCatalogFolder(dbCreateCatFolder(folder ? folder->itemID() : 0, name));
}

ItemRef itemAt(const ItemRef &catalog, const QString &path)
{
    // The catalogue must be in the list, for the path is resolved in the object found there.
    const quint32 item = itemAt(CatalogList::singleton().find(catalog->itemID()), path);
    return item ? VextalItem::itemWithCatItem(catalog->itemID(), item) : nullptr;
}

QStringList namesOf(const ItemList &items)
{
    QStringList names;
    for (const ItemRef &item : items)
        names << item->name();
    return names;
}

void storeField(const ItemRef &item, quint32 field, const QByteArray &bytes, quint32 flags)
{
    CatalogList::singleton().find(item->itemID())->edit([&](Catalog::Edit &edit) {
        return memChangeFlexData(
            edit.data.fields, item->itemSubID(), field, quint64(bytes.size()), bytes.constData());
    });
    // A second, separate edit. With flags of 0 it changes no bits.
    storeFlags(item, flags);
}

void storeFlags(const ItemRef &item, quint32 flags)
{
    CatalogList::singleton().find(item->itemID())->edit([&](Catalog::Edit &edit) {
        quint64 index = 0;
        memGetItemIndexFromID(edit.data.items, item->itemSubID(), &index);
        ItemRecord record = *edit.data.recordAt(index);
        // Flags can only be added this way, not cleared.
        record.flags |= flags;
        return memSetItem(edit.data.items, index, &record);
    });
}
