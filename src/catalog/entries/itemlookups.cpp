/*
 * Finds items by name or path, lists the files below a folder by class, and passes the stored
 * fields of catalogs to a visitor. Each search works on one snapshot, so edits made meanwhile
 * don't affect it. Both name searches use findChild(), but a path from the disk prefers names on
 * disk, while a search in a single folder prefers the shown names.
 */
#include "catalog/entries/itemlookups.h"

#include "catalog/entries/itempaths.h"
#include "catalog/media/filekinds.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "core/text/strings.h"

#include <algorithm>

namespace {
// Holds a name in its stored form, prepared once for comparing it with many items. It keeps a
// reference to the snapshot, which must outlive it.
class WantedName {
public:
    WantedName(const CatalogSnapshot &catalog, const QString &name)
        : m_catalog(catalog)
        , m_text(catalog.storedName(name))
        , m_utf8(m_text.toUtf8())
    {
    }

    bool is(QByteArrayView stored) const
    {
        if (stored.isEmpty())
            return false;
        // UTF-8 catalogs compare the exact bytes. In older ones, the stored bytes must be decoded
        // first.
        return m_catalog.usesUtf8() ? stored == QByteArrayView(m_utf8)
                                    : PMRStringCompare(m_catalog.text(stored), m_text, false) == 0;
    }

private:
    const CatalogSnapshot &m_catalog;
    QString m_text;
    QByteArray m_utf8;
};

// An item's shown name can be the name that another item has on disk, so the order matters.
quint32 findChild(const CatalogSnapshot &catalog, quint32 folder, const QString &name, bool diskFirst)
{
    const WantedName wanted(catalog, name);
    // The first match of the other kind, used only if no child matches in the preferred way.
    // Suppose child 1 is shown as "a" but is "b" on disk, and child 2 is shown as "b". Then "b"
    // finds child 1 with `diskFirst`, and child 2 without it.
    quint32 second = noID;
    for (quint32 id : catalog.children(folder)) {
        const ItemReader child(catalog, id);
        const QByteArrayView onDisk = child.field(ItemField::NameOnDisk);
        const bool isShown = wanted.is(child.field(ItemField::Name));
        // Without a stored name on disk, the shown name is also the one on disk.
        const bool isOnDisk = onDisk.isEmpty() ? isShown : wanted.is(onDisk);
        if (diskFirst ? isOnDisk : isShown)
            return id;
        if ((isShown || isOnDisk) && second == noID)
            second = id;
    }
    return second;
}

bool isOfClass(const ItemReader &file, FileClass fileClass)
{
    constexpr quint32 media = FileKind::Song | FileKind::Photo | FileKind::Movie | FileKind::Photoshop
        | FileKind::Pdf | FileKind::Eps;
    switch (fileClass) {
    case FileClass::All:
        return true;
    case FileClass::WithBlocks:
        return file.hasFlag(ItemFlag::HasBlocks);
    case FileClass::Photos:
        return fteIsPhotoSuffix(file.nameOnDisk());
    case FileClass::Songs:
        return fteIsSongSuffix(file.nameOnDisk());
    case FileClass::Movies:
        return fteIsMovieSuffix(file.nameOnDisk());
    case FileClass::Media:
        const QString name = file.nameOnDisk();
        return (fileKinds(name) & media) || name.endsWith(u".indd", Qt::CaseInsensitive);
    }
    return false;
}
}

quint32 dbFindItemInFolder(quint32 catalog, quint32 folder, const QString &name)
{
    return findChild(CatalogSnapshot(catalog), folder, name, false);
}

quint32 dbFindCatItemByFinderPath(quint32 catalog, const QString &path)
{
    QString start = catalogStartPath(catalog);
    if (start.isNull())
        return noID;
    // Without the slash, a catalog of /Volumes/Disk would also accept paths in /Volumes/Disk2.
    if (!start.endsWith('/'))
        start += '/';
    if (!path.startsWith(start))
        return noID;
    const CatalogSnapshot snapshot(catalog);
    quint32 item = 0;
    for (const QString &name : path.sliced(start.size()).split('/', Qt::SkipEmptyParts)) {
        item = findChild(snapshot, item, name, true);
        if (item == noID)
            break;
    }
    // Item 0 is the top and not a real item. It remains if the path names nothing below the start.
    return item == 0 ? noID : item;
}

std::vector<quint32> AllItemsToList(quint32 catalog, quint32 folder, FileClass fileClass)
{
    const CatalogSnapshot snapshot(catalog);
    std::vector<quint32> files = snapshot.descendants(folder);
    std::erase_if(files, [&](quint32 id) {
        const ItemReader item(snapshot, id);
        return item.record().isFolder() || !isOfClass(item, fileClass);
    });
    return files;
}

int dbWalkThroughAllCatNamesOfOneCat(quint32 catalog, const FieldVisitor &visitor)
{
    const CatalogSnapshot snapshot(catalog);
    for (const flexRecord &field : snapshot.data().fields) {
        if (!visitor(snapshot, field))
            break;
    }
    // A visitor that stops early causes no error here. The result tells only how the snapshot
    // went.
    return snapshot.result();
}

void dbWalkThroughAllCatNames(const FieldVisitor &visitor)
{
    const CatalogList::List list = CatalogList::singleton().all();
    // The result is ignored, so a visitor that returns false ends the walk through one catalog,
    // and the next one still follows.
    for (const CatalogRef &catalog : list)
        dbWalkThroughAllCatNamesOfOneCat(catalog->id(), visitor);
}

void dbWalkThroughCatNamesInCatalogs(const std::vector<quint32> &catalogs, const FieldVisitor &visitor)
{
    const CatalogList::List list = CatalogList::singleton().all();
    for (const CatalogRef &catalog : list) {
        // The list sets the order, so a catalog given twice is visited once, and IDs that aren't
        // in the list are skipped.
        if (std::ranges::find(catalogs, catalog->id()) != catalogs.end())
            dbWalkThroughAllCatNamesOfOneCat(catalog->id(), visitor);
    }
}
