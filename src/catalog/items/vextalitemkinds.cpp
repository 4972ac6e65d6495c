// The kind of an item, and what can be done with it.
#include "catalog/items/realitem.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itempaths.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/clouditems.h"
#include "catalog/library/folderdata.h"
#include "catalog/media/filekinds.h"
#include "catalog/media/mediainfo.h"
#include "catalog/records/catalogprefs.h"
#include "core/files/fileengine.h"

namespace {

// Suffixes must include the dot, or "leaf" would match "af". A null name, as nameOfFile() returns
// for folders, matches none of them.
bool endsWithOneOf(const QString &name, std::initializer_list<QStringView> suffixes)
{
    return std::ranges::any_of(
        suffixes, [&](QStringView suffix) { return name.endsWith(suffix, Qt::CaseInsensitive); });
}

bool isFileOrFolder(const VextalItem &item)
{
    return item.isCatalogItem() || item.isFoundItem();
}

// The name on disk, because people may have given the item a name without an extension in the catalog. Null
// for anything that isn't a file.
QString nameOfFile(const VextalItem &item)
{
    return isFileOrFolder(item) && !item.isFolder() ? item.fileName() : QString();
}

}

bool VextalItem::isFoundCatalogItem() const
{
    // The own class is tested first, so the real item is looked up only for hits.
    return isFoundItem() && RealItem(*this).isItem();
}

bool VextalItem::isFoundCatalog() const
{
    return isFoundItem() && RealItem(*this).isCatalog();
}

bool VextalItem::isMetaCatalogItem() const
{
    return RealItem(*this).attribute(ItemAttribute::MetaItem);
}

bool VextalItem::isFolder() const
{
    // An item of a catalog knows this since it was created, which saves a lookup. For other
    // classes, such as hits, the attribute of the real item decides.
    return isCatalogItem() ? m_isFolder : RealItem(*this).attribute(ItemAttribute::Folder);
}

bool VextalItem::isPackage() const
{
    return RealItem(*this).attribute(ItemAttribute::Package);
}

bool VextalItem::isPhoto() const
{
    return isFileOrFolder(*this) && fteIsPhotoSuffix(fileName());
}

bool VextalItem::isSong() const
{
    return fteIsSongSuffix(nameOfFile(*this));
}

bool VextalItem::isMovie() const
{
    return fteIsMovieSuffix(nameOfFile(*this));
}

bool VextalItem::isAudioCD() const
{
    const RealItem real(*this);
    // isOfAudioCD() holds for the disc as well as for its tracks. The class of the real item tells
    // them apart: a catalog is the disc here, and an item is a track in isAudioTrack().
    return real.isCatalog() && real.isOfAudioCD();
}

bool VextalItem::isAudioTrack() const
{
    const RealItem real(*this);
    return real.isItem() && real.isOfAudioCD();
}

bool VextalItem::isOnBackblaze() const
{
    return RealItem(*this).liesInCatalogWith(CatalogFeature::Backblaze);
}

bool VextalItem::isOnDropbox() const
{
    return RealItem(*this).liesInCatalogWith(CatalogFeature::Dropbox);
}

bool VextalItem::isInHedgeCanister() const
{
    return RealItem(*this).liesInCatalogWith(CatalogFeature::Canister);
}

bool VextalItem::fileIsInsideArchive() const
{
    return RealItem(*this).attribute(ItemAttribute::InsideArchive);
}

bool VextalItem::hasEXIF() const
{
    return !getEXIFDataPtr().isEmpty();
}

bool VextalItem::hasGeotag() const
{
    return geotag().has_value();
}

bool VextalItem::hasIPTC() const
{
    return !getXMPDataPtr().isEmpty();
}

bool VextalItem::hasID3() const
{
    return !getID3DataPtr().isEmpty();
}

bool VextalItem::hasKeywordsOrTags() const
{
    // Loose files have no attributes in a catalog, so their values must be read. One call is
    // enough for both, because keywords() falls back to the tags. For other items, the attribute
    // saves reading and decoding the values.
    return isLooseFile() ? !keywords().isEmpty()
                         : RealItem(*this).attribute(ItemAttribute::HasKeywordsOrTags);
}

bool VextalItem::hasMediaInfo() const
{
    return isLooseFile() ? copyMediaInfoRecord().has_value()
                         : RealItem(*this).attribute(ItemAttribute::HasMetadata);
}

std::optional<float> VextalItem::similarity() const
{
    return {};
}

bool VextalItem::isEditable() const
{
    const RealItem real(*this);
    // Catalog folders must be handled first, since they have their own lock and the test below
    // requires a catalog. The folder with the ID 0 can't be edited, just as canDelete() refuses to
    // delete it.
    if (real.isCatalogFolder())
        return real.catID != 0 && !dbGetCatFolderLocked(real.catID);
    // refusalOfChanges() matters only for files and folders in the catalog. The catalog itself is
    // editable as soon as it isn't locked.
    return real.hasCatalog() && !dbGetCatalogLocked(real.catID) && !(real.isItem() && refusalOfChanges());
}

bool VextalItem::allowsLabel() const
{
    return true;
}

bool VextalItem::canDelete() const
{
    // Looks at the item's own class, not at the real item. A hit therefore doesn't take the branch
    // of the catalog or file that it found.
    switch (itemClass()) {
    case ItemClass::Catalog:
    case ItemClass::Item:
        return !dbGetCatalogFileIsLocked(itemID()) && !isMetaCatalogItem();
    case ItemClass::CatalogFolder:
        return itemID() != 0;
    case ItemClass::Library:
    case ItemClass::AlbumsRoot:
    case ItemClass::SmartFoldersRoot:
    case ItemClass::SourceListRoot:
        return false;
    }
    // Reached by hits, found sets, albums and smart folders, among others. A new class that must
    // not be deleted needs a case above.
    return true;
}

bool VextalItem::canRevealInFinder() const
{
    // This covers hits for files too. The line below tests the item's own class, so a hit for a
    // catalog returns false.
    if (RealItem(*this).isItem())
        return !isInCloud(*this) && !isAudioTrack();
    return isCatalog() || isCatalogFolder() || itemClass() == ItemClass::Library
        || itemClass() == ItemClass::SmartFoldersRoot;
}

bool VextalItem::isOnlineNow() const
{
    if (isCatalog() || isCatalogFolder() || itemClass() == ItemClass::Library)
        return true; // the catalog itself is always available, even if its volume isn't
    const RealItem real(*this);
    // Hits for catalogs also come here, because the tests above look at the own class. For them,
    // the volume counts and not the catalog.
    return real.hasCatalog() && !ask<Volumes>()->mountedPath(real.catID).isNull();
}

bool VextalItem::isWriteProtected() const
{
    const RealItem real(*this);
    if (!real.isItem())
        return false;
    // These reasons hold whether or not there is a path, so they are tested before the path is
    // looked up.
    if (refusalOfChanges() || isInCloud(*this))
        return true;
    const QString path = dbGetCatalogItemPath(real.catID, real.catItemID);
    // Without a path, nothing can be tested and the result is false. So false doesn't promise that
    // writing will work.
    return !path.isNull() && !feCanWrite(path);
}

bool VextalItem::canExportPhoto() const
{
    const QString file = nameOfFile(*this);
    return fteIsPhotoSuffix(file) || endsWithOneOf(file, {u".pdf"});
}

bool VextalItem::canXMP() const
{
    const QString file = nameOfFile(*this);
    // Photos and movies qualify unless their suffix is listed as an exception; all other files
    // qualify only if their suffix is listed. So "clip.mov" passes by its kind, "voice.wav" by the
    // second list, and "notes.txt" fails.
    const bool formatTakesIt = fileKinds(file) & (FileKind::AnyPhoto | FileKind::Movie)
        ? !endsWithOneOf(file, {u".hdr", u".exr", u".eyetv"})
        : endsWithOneOf(file,
            {u".indd", u".ai", u".psd", u".psb", u".pdf", u".afdesign", u".afphoto", u".afpub", u".af",
                u".wav", u".wave"});
    // The format alone isn't enough: the file must also lie where it can be changed.
    // canHaveRating() and canTurn() depend on this line too.
    return formatTakesIt && !fileIsInsideArchive() && !isInHedgeCanister() && !isInCloud(*this);
}

bool VextalItem::canHaveRating() const
{
    return canXMP();
}

bool VextalItem::canSetGeotag() const
{
    const QString file = nameOfFile(*this);
    // Must come before the test for photos, which could otherwise accept some of these formats.
    if (endsWithOneOf(file, {u".afdesign", u".afphoto", u".afpub", u".icns", u".insp"}))
        return false;
    // MP4 and M4V files qualify only while the setting for XMP inside movies isn't 0. MOV files
    // don't depend on it.
    const bool qualifies = fteIsPhotoSuffix(file) || endsWithOneOf(file, {u".mov"})
        || (endsWithOneOf(file, {u".mp4", u".m4v"}) && Prefs::internalMovieXMP.get() != 0);
    return qualifies && !isInCloud(*this) && ask<MetadataTool>()->canWrite(file);
}

bool VextalItem::canTurn() const
{
    const QString file = nameOfFile(*this);
    const bool qualifies = fileKinds(file) & (FileKind::Jpeg | FileKind::Tiff) || isUndevelopedPhoto(file);
    // canHaveRating() adds the conditions of canXMP(), so a JPEG inside an archive can't be
    // turned. The suffix .jxl is refused even if the file qualified above.
    return qualifies && !endsWithOneOf(file, {u".jxl"}) && canHaveRating()
        && ask<MetadataTool>()->canWrite(file);
}
