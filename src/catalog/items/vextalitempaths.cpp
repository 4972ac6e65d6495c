// The path of an item on its volume and in its catalog.
#include "catalog/items/realitem.h"

#include "catalog/entries/itempaths.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/catalogfolders.h"
#include "core/files/fileengine.h"

// Turns an item into a path, either the one on its volume or the one inside its catalog. Files in
// a catalog go through pathOfFile(), and the methods differ mainly in the options they hand to it.
// Catalogs and catalog folders are resolved in currentPath(), to which several other methods also
// turn for loose files. The sidecar methods start from POSIXPathIfOnline(), so an item that is
// offline has no sidecar path.
static QString pathOfFile(const RealItem &real, int options)
{
    return real.isItem() ? dbGetCatalogItemPath(real.catID, real.catItemID, options) : QString();
}

static QString sidecarOf(const VextalItem &item, const QString &extension, bool checkOwnership)
{
    const QString path = item.POSIXPathIfOnline();
    return path.isNull() ? QString() : feCopySidecarPath(path, extension, checkOwnership);
}

QString VextalItem::currentPath(bool mount, int *error) const
{
    const RealItem real(*this);
    // Tells only whether an item of this class can have a path. A file that isn't found still
    // gives Ok, so callers have to check the returned path too.
    if (error)
        *error = real.hasCatalog() || real.isCatalogFolder() ? Result::Ok : Result::Failed;
    if (real.isCatalog())
        return lsGetCatalogPath(real.catID);
    if (real.isCatalogFolder())
        return lsGetCatFolderPath(real.catID);
    return pathOfFile(real, mount ? PathOption::All : PathOption::CheckExistence);
}

QString VextalItem::POSIXPath() const
{
    if (isLooseFile())
        return currentPath(false);
    return pathOfFile(RealItem(*this), PathOption::AskForMedium | PathOption::CheckExistence);
}

QString VextalItem::POSIXPathIfOnline() const
{
    if (isLooseFile())
        return currentPath(false);
    return isOnlineNow() ? pathOfFile(RealItem(*this), PathOption::CheckExistence) : QString();
}

QString VextalItem::realFinderPath(bool mustExist) const
{
    const RealItem real(*this);
    return real.isItem() ? pathOfFile(real, mustExist ? PathOption::CheckExistence : 0) : currentPath(false);
}

QString VextalItem::fullItemPath() const
{
    const RealItem real(*this);
    return real.isItem() ? real.string(ItemString::CatalogPath) : currentPath(false);
}

// For a hit, the path ends with the folder that contains the found item.
QString VextalItem::pathInCatalog(bool leadingSlash, bool addVolumeName) const
{
    const RealItem real(*this);
    if (!real.isItem())
        return isLooseFile() ? currentPath(false) : QString();
    const ItemReader item(real.catID, real.catItemID);
    QString path = isCatalogItem() ? fileName() : QString(); // left out for a hit
    for (const quint32 folder : item.snapshot().ancestors(item.id())) {
        // Each folder goes in front, so ancestors() has to begin with the nearest one. For "c.jpg"
        // in "b" in "a", the path grows from "c.jpg" to "b/c.jpg" to "a/b/c.jpg"; a hit gives
        // "a/b/".
        path.prepend(ItemReader(item.snapshot(), folder).name() + '/');
        leadingSlash = true;
    }
    if (addVolumeName) {
        const QString volume = dbGetCatalogString(real.catID,
            dbGetCatalogIsJustFolder(real.catID) ? CatalogString::FolderPath : CatalogString::VolumeName);
        if (!volume.isEmpty())
            path.prepend(volume.endsWith('/') ? volume : volume + '/');
    }
    // An item inside a folder gets the slash even if the caller didn't ask for it. With the volume
    // "Disk" the result is "/Disk/a/b/c.jpg", and a path that already starts with "/" gets no
    // second one.
    return leadingSlash && !path.startsWith('/') ? '/' + path : path;
}

QString VextalItem::xmpSidecarFilePath() const
{
    return sidecarOf(*this, "xmp", true);
}

QString VextalItem::phosSidecarFilePath() const
{
    return sidecarOf(*this, "phos", false);
}
