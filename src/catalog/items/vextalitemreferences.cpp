// References to items in preferences, bookmarks, scripts and other programs.
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"

#include "catalog/entries/bookmarks.h"
#include "catalog/entries/itempaths.h"
#include "catalog/hooks/albums.h"
#include "catalog/items/copysource.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderdata.h"
#include "core/base/format.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"

namespace {

// persistentID() writes these marks and tokenOfPersistentID() reads them, so changing one makes
// stored IDs unreadable. The space at the end matters: it keeps "vxCAT " from matching an ID that
// starts with "vxCATFOLDER ".
const QString catalogPrefix = QStringLiteral("vxCAT ");
const QString itemPrefix = QStringLiteral("vxITEM ");
const QString itemNumberMark = QStringLiteral("  ID=");
const QString albumPrefix = QStringLiteral("vxALB ");
const QString folderPrefix = QStringLiteral("vxCATFOLDER ");

// The result is empty both if the prefix is missing and if nothing follows it, so callers treat a
// bare prefix as no match.
QString behind(const QString &prefix, const QString &text)
{
    return text.startsWith(prefix) ? text.sliced(prefix.size()) : QString();
}

// Folders and albums in different groups can have the same name. A "/" in a name becomes ":".
QString pathInLibrary(const VextalItem &item)
{
    QString path;
    for (const ItemRef &group : item.parents())
        path += feColonNameForString(group->name()) + '/';
    return path + feColonNameForString(item.name());
}

quint32 folderAt(const QString &path)
{
    // The walk starts at folder 0, the root of all catalog folders, and looks up each name inside
    // the folder found before it.
    quint32 folder = 0;
    for (const QString &name : path.split('/')) {
        folder = dbGetCatFolderIDFromName(folder, name);
        if (folder == noID)
            return dbFindCatFolderByName(path); // older versions stored only the name
    }
    return folder;
}

// Tries the four kinds of ID in turn. If a prefix fits but its catalog, album or folder no longer
// exists, the remaining prefixes can't fit either, and the result is a null token.
pmrToken tokenOfPersistentID(const QString &id)
{
    if (const QString uuid = behind(catalogPrefix, id); !uuid.isEmpty()) {
        if (const quint32 catalog = dbGetCatIDFromUUID(uuid); catalog != noID)
            return dbGetCatalogToken(catalog);
    }
    // Without the prefix, an empty string is split, which gives a single part. The size therefore
    // checks both the prefix and the mark. "vxITEM U  ID=12" gives the UUID "U" and the item
    // number 12.
    if (const QStringList words = behind(itemPrefix, id).split(itemNumberMark); words.size() > 1) {
        if (const quint32 catalog = dbGetCatIDFromUUID(words[0]); catalog != noID)
            return dbGetCatItemToken(catalog, quint32(PMRStringGetLongLongValue(words[1])));
    }
    if (const QString path = behind(albumPrefix, id); !path.isEmpty()) {
        if (const quint32 album = ask<Albums>()->findAlbumByName(path))
            return {ItemClass::Album, album, 0};
    }
    if (const QString path = behind(folderPrefix, id); !path.isEmpty()) {
        if (const quint32 folder = folderAt(path); folder != noID)
            return dbGetCatFolderToken(folder);
    }
    return {};
}

}

QString VextalItem::persistentID() const
{
    // Albums and catalog folders are identified by their path of names, so renaming or moving one
    // of them or a group above it makes an earlier ID useless. Catalogs and their items use the
    // UUID of the catalog instead.
    if (isAlbum() || isCatalogFolder())
        return (isAlbum() ? albumPrefix : folderPrefix) + pathInLibrary(*this);
    const QString uuid = isCatalog() || isCatalogItem() ? dbGetCatalogUUID(itemID()) : QString();
    if (uuid.isEmpty())
        return {};
    if (isCatalog())
        return catalogPrefix + uuid;
    return itemPrefix + uuid + itemNumberMark + QString::number(itemSubID());
}

ItemRef VextalItem::itemWithPersistentID(const QString &id)
{
    const pmrToken token = tokenOfPersistentID(id);
    return token.isNull() ? nullptr : itemWithPMRToken(token);
}

QString VextalItem::tavrolindBookmarkString() const
{
    const RealItem real(*this);
    return real.hasCatalog() ? copyXMLPersistentDataForCatItem(real.catID, real.catItemID) : QString();
}

ItemRef VextalItem::VextalItemForTavrolindBookmark(const QString &bookmark, BookmarkError *error)
{
    quint32 catalog = noID, item = noID;
    const int result = findCatItemForPersistentXMLData(bookmark, &catalog, &item);
    // An item number of 0 stands for the catalog itself.
    if (result == Result::Ok)
        return item ? itemWithCatItem(catalog, item) : itemWithCatalog(catalog);
    if (error) {
        const bool lacksCatalog = result == Result::BookmarkCatalogNotFound;
        // Names the missing catalog or item as the bookmark recorded it. The general text is used
        // only if the bookmark has no such name.
        const QString missing = XMLTagContent(bookmark, lacksCatalog ? "catName" : "iName");
        const QString fallback = lacksCatalog ? "Catalog not found" : "Catalog item not found";
        *error = {result, missing.isEmpty() ? fallback : missing};
    }
    return nullptr;
}

QString VextalItem::uniqueID() const
{
    // Hits have their own prefix, so a hit and its item stay apart even if both numbers are equal.
    // Item 7 of catalog 3 gives "VXCatITEM-3-7". Other classes, such as catalog folders, give a
    // null string.
    switch (itemClass()) {
    case ItemClass::Catalog:
        return formatText("VXCatalog-%i", {itemID()});
    case ItemClass::Item:
        return formatText("VXCatITEM-%i-%i", {itemID(), itemSubID()});
    case ItemClass::FoundItem:
        return formatText("VXFoundItem-%i-%i", {itemID(), itemSubID()});
    case ItemClass::Album:
        return formatText("VXALB-%i", {itemID()});
    }
    return {};
}

QString VextalItem::displayNameFromArray(const ItemList &items)
{
    constexpr qsizetype mostNames = 4;
    QStringList names;
    for (const ItemRef &item : items.mid(0, mostNames))
        names << item->name();
    if (items.size() > mostNames)
        names << Text::AndMore(items.size() - mostNames);
    return names.join(", ");
}

Result VextalItem::writePromiseToPath(const QString &path) const
{
    const RealItem real(*this);
    // Has to come before the copy, because the path of such an item would lead to the archive that
    // contains it.
    if (real.isItem() && answersPathOfArchive(ItemReader(real.catID, real.catItemID)))
        return Result::NoPath;
    const QString source = currentPath(true);
    // A file that is already at the target is not overwritten. Without a source path this check is
    // left out, and the result is up to copyTo().
    if (!source.isNull() && feFileExists(path))
        return Result::FileExistsAlready;
    platform::CopyObserver nobody;
    return CopySource(*this, source).copyTo(path, false, nobody);
}
