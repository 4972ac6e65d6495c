/*
 * Turns lists of paths into catalogue data, saves and opens it as files in a temporary folder, and
 * reads or changes the result by path. The numeric ID links everything: a record names its parent
 * by ID, 0 being the top level, and its name and comment lie in a separate field array under the
 * same ID. The changing functions first resolve a path with itemAt and then work on that ID inside
 * Catalog::edit, whose result they return. description writes a whole catalogue as text, so that
 * two states can be compared as strings.
 */
#include "samplecatalog.h"

#include "catalog/contents/childrenindex.h"
#include "catalog/contents/itemvalues.h"

#include <QHash>
#include <QStringList>

// Adds the record and its name under one new ID, which it returns so that children can refer to
// it. The parent must already have its ID, so folders are appended before their contents.
static quint32 appendItem(ItemData &data, quint32 parent, const QByteArray &name, quint64 size, bool folder)
{
    ItemRecord record;
    record.id = data.nextItemID();
    record.parent = parent;
    record.setSize(size);
    record.flags = folder ? quint32(ItemFlag::Folder) : 0;
    // Derived from the ID rather than the clock, so equal input gives equal data: item 3 gets
    // 30,000,003.
    record.created = 30'000'000 + record.id;
    memAppendItem(data.items, &record);
    memAddFlexDataAtEnd(data.fields, record.id, ItemField::Name, quint64(name.size()), name.constData());
    return record.id;
}

ItemData sampleItems(const std::vector<SampleFile> &files)
{
    ItemData data;
    memNewDynArrayOf<ItemRecord>(data.items);
    memNewFlexDynArray(data.fields, 0);
    // Maps each folder path, with its trailing slash, to the ID already given to it. The empty
    // path stands for the top level.
    QHash<QString, quint32> folders = {{QString(), 0}};
    for (const SampleFile &file : files) {
        QStringList names = file.path.split('/');
        // Taking the file name off leaves only the folders: none for "one.txt", whose parent
        // therefore stays 0.
        const QString last = names.takeLast();
        QString path;
        quint32 parent = 0;
        for (const QString &name : names) {
            // For "a/b/one.txt" this grows from "a/" to "a/b/". Keying by the whole path keeps
            // "a/b" and "c/b" apart, and a second file in "a/b" finds both folders there already.
            path += name + '/';
            if (!folders.contains(path))
                folders.insert(path, appendItem(data, parent, name.toUtf8(), 0, true));
            parent = folders.value(path);
        }
        // Files aren't looked up first, so a path listed twice gives two items.
        appendItem(data, parent, last.toUtf8(), file.size, false);
    }
    return data;
}

QByteArray sampleThumbnail(quint32 item, int size)
{
    // Begins with the ID in digits and is padded to `size` with the ID's low byte, so a test can
    // tell whose thumbnail it got and whether it is complete. Padding never shortens: a size below
    // the length of the text has no effect.
    QByteArray bytes = "JPEG " + QByteArray::number(item);
    return bytes.leftJustified(size, char(item));
}

CatalogRef SharedFolder::create(
    const QString &name, const ItemData &items, bool withBlocks, int *result) const
{
    dbmemCatBlock block;
    block.mCatID = CatalogList::singleton().takeNextID();
    // The last character of the file name decides this, so a test chooses it through the name it
    // passes.
    block.mCatalogIs64 = name.endsWith("7");
    const CatalogFields fields = {
        {CatalogField::Name, "Disk"},
        {CatalogField::FileName, name.toUtf8()},
        {CatalogField::FullPath, path(name).toUtf8()},
    };
    const auto catalog = std::make_shared<Catalog>(block, fields);
    // Stays null without blocks, and is then passed on to saveNew like that.
    std::unique_ptr<BLOBWriterRef> blocks;
    if (withBlocks) {
        blocks = BLOBWriterRef::dbBlockStoreOpen(folder(), true);
        for (quint64 i = 0; i < items.count(); ++i) {
            const ItemRecord *item = items.recordAt(i);
            // Folders get no thumbnail.
            if (!item->isFolder())
                blocks->dbBlockStoreAddBlock(item->id, BlockType::Thumbnail, sampleThumbnail(item->id));
        }
    }
    const int error = CatalogStorage::saveNew(catalog, items, std::move(blocks));
    // The catalogue is returned even when saving failed, so a caller that cares must pass
    // `result`.
    if (result)
        *result = error;
    return catalog;
}

CatalogRef SharedFolder::open(const QString &name, int *result) const
{
    CatalogRef catalog;
    // On failure the reference may stay null, which is why the place is set only after a check.
    const int error = CatalogStorage::open(path(name), 0, &catalog);
    if (result)
        *result = error;
    if (catalog)
        catalog->setPlace(0, name, path(name));
    return catalog;
}

// Writes one line per item, depth first, so that a folder's line comes directly before those of
// its contents. The flags are hexadecimal, the other numbers decimal.
static void describe(const CatalogRef &catalog, const ItemData &data, const ChildrenIndex &children,
    quint32 folder, const QByteArray &path, QByteArray *text)
{
    for (quint32 id : children.children(folder)) {
        const ItemRecord &item = *data.record(id);
        const QByteArray itemPath = path + '/' + itemName(data, id);
        *text += itemPath + " size " + QByteArray::number(item.size()) + " flags "
            + QByteArray::number(item.flags, 16) + " dates " + QByteArray::number(item.created) + ' '
            + QByteArray::number(item.modified);
        // Percent encoding leaves spaces readable but turns a line break inside a value into %0A,
        // which keeps each item on one line.
        const ItemValues values = itemValues(data.fields, id);
        for (auto value = values.begin(); value != values.end(); ++value)
            *text += ' ' + QByteArray::number(value.key()) + '=' + value->toPercentEncoding(" ");
        // A thumbnail that can't be read is left out of the line rather than reported as an error.
        QByteArray thumbnail;
        if (!item.isFolder()
            && CatalogStorage::dbBlockIndexReadBlock(catalog, id, BlockType::Thumbnail, &thumbnail) == 0)
            *text += " thumbnail " + thumbnail.toPercentEncoding(" ");
        *text += '\n';
        describe(catalog, data, children, id, itemPath, text);
    }
}

QByteArray description(const CatalogRef &catalog)
{
    ItemData data;
    // A failed load becomes text as well, such as "error 5", so a comparison fails visibly instead
    // of seeing an empty catalogue.
    if (const int error = catalog->load(&data))
        return "error " + QByteArray::number(error);
    QByteArray text;
    CatalogFields fields = catalog->fields();
    // The full path contains the temporary folder, so it would make equal catalogues in different
    // places look different.
    fields.remove(CatalogField::FullPath);
    for (auto field = fields.begin(); field != fields.end(); ++field)
        text += QByteArray::number(field.key()) + '=' + field->toPercentEncoding(" ") + '\n';
    const dbmemCatBlock block = catalog->block();
    text += "files " + QByteArray::number(block.mNumberOfFiles) + " folders "
        + QByteArray::number(block.mNumberOfFolders) + " label " + QByteArray::number(block.mTheLabel)
        + " features " + QByteArray::number(block.mFeatureFlags1) + ' '
        + QByteArray::number(block.mFeatureFlags2) + " reserved " + QByteArray::number(block.mReservedWord)
        + '\n';
    describe(catalog, data, ChildrenIndex(data.items), 0, {}, &text);
    return text;
}

// Walks down from the top level one name at a time, taking the first child whose name matches
// exactly. A catalogue that can't be loaded gives 0 just as a missing path does.
quint32 itemAt(const CatalogRef &catalog, const QString &path)
{
    ItemData data;
    if (catalog->load(&data) != 0)
        return 0;
    const auto children = catalog->children();
    quint32 item = 0;
    for (const QString &name : path.split('/')) {
        const auto inside = children->children(item);
        const auto found = std::find_if(
            inside.begin(), inside.end(), [&](quint32 id) { return itemName(data, id) == name.toUtf8(); });
        if (found == inside.end())
            return 0;
        item = *found;
    }
    return item;
}

// Shared by comment and name, which differ only in the field number. The code from
// memChangeFlexData becomes the result of the edit callback.
static int setField(const CatalogRef &catalog, const QString &path, quint32 field, const QByteArray &value)
{
    const quint32 item = itemAt(catalog, path);
    return catalog->edit([&](Catalog::Edit &edit) {
        return memChangeFlexData(edit.data.fields, item, field, quint64(value.size()), value.constData());
    });
}

int setComment(const CatalogRef &catalog, const QString &path, const QByteArray &comment)
{
    return setField(catalog, path, ItemField::Comment, comment);
}

int rename(const CatalogRef &catalog, const QString &path, const QByteArray &name)
{
    return setField(catalog, path, ItemField::Name, name);
}

QByteArray comment(const CatalogRef &catalog, const QString &path)
{
    ItemData data;
    const quint32 item = itemAt(catalog, path);
    catalog->load(&data);
    // The text tells a wrong path from an item without a comment, which gives an empty array.
    return item ? itemValues(data.fields, item).value(ItemField::Comment) : QByteArray("no such item");
}

int setLabel(const CatalogRef &catalog, const QString &path, quint32 label)
{
    const quint32 item = itemAt(catalog, path);
    return catalog->edit([&](Catalog::Edit &edit) {
        quint64 index = 0;
        memGetItemIndexFromID(edit.data.items, item, &index);
        ItemRecord record = *edit.data.recordAt(index);
        // Clears the old label bits before putting in the new ones, since merely adding bits would
        // mix two labels. The other flags stay. The label isn't masked, so it must fit its bits.
        record.flags = (record.flags & ~ItemFlag::Label) | label << ItemFlag::LabelShift;
        return memSetItem(edit.data.items, index, &record);
    });
}

int addFile(const CatalogRef &catalog, const QString &folder, const QByteArray &name, quint64 size)
{
    // An empty string has to be caught here: splitting it gives one empty name, which itemAt would
    // search for as an item.
    const quint32 parent = folder.isEmpty() ? 0 : itemAt(catalog, folder);
    return catalog->edit([&](Catalog::Edit &edit) {
        appendItem(edit.data, parent, name, size, false);
        // Set here and in remove, where records come or go. Changes of fields and labels leave it
        // alone.
        edit.treeChanged = true;
        return 0;
    });
}

int remove(const CatalogRef &catalog, const QString &path)
{
    const quint32 item = itemAt(catalog, path);
    return catalog->edit([&](Catalog::Edit &edit) {
        quint64 index = 0;
        const int error = memGetItemIndexFromID(edit.data.items, item, &index);
        if (!error) {
            // The index counts within the record array, while fields are found by ID, so the two
            // deletions take different keys. Both are needed, or fields would remain for an ID
            // without a record.
            memDeleteOneItem(edit.data.items, index);
            memDeleteAllFlexData(edit.data.fields, item);
        }
        edit.treeChanged = true;
        return error;
    });
}
