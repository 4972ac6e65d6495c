/*
 * Reads the values of items from a snapshot of their catalog. itemNumber() and itemAttribute() are
 * the core: they map a selector to the item's record, flags, fields or blocks, and give 0 or false
 * for a selector they don't know. Most functions that take a catalog and an item ID create an
 * ItemReader and hand over to these or to the reader itself. Functions that fill a list or a
 * struct return a result code instead. The contents of blocks, such as thumbnails, are fetched
 * separately by dbGetBLOBForCatItem().
 */
#include "catalog/entries/itemreads.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/media/mediatexts.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/formats/imagedata.h"

#include <algorithm>

namespace {

tmMediaInfo mediaInfoOf(const ItemReader &item)
{
    // Missing or unreadable media info becomes an empty tmMediaInfo, so callers don't need to
    // check for it.
    return tmMediaInfo::decode(item.field(ItemField::MediaInfo)).value_or(tmMediaInfo());
}

// The flag is tested first, which saves the search for items without blocks. The block itself
// isn't read, just its length.
quint32 blockLength(const ItemReader &item, quint32 type)
{
    return item.hasFlag(ItemFlag::HasBlocks) ? findBlock(item.snapshot().data(), item.id(), type).length : 0;
}

bool hasCodes(const ItemRecord &record, quint32 type, quint32 creator)
{
    return record.type == type && record.creator == creator;
}

// Also checks the parents, because an archive inside an archive has the same flags as one on disk. But it has
// no file of its own that could be changed.
bool isInsideArchive(const ItemReader &item)
{
    const auto isContainer = [&](quint32 id) {
        return ItemReader(item.snapshot(), id).hasFlag(ItemFlag::Archive);
    };
    // An item with Archive but without ArchiveFile is part of an archive's contents. An archive on
    // disk has both flags and counts as outside, unless one of its ancestors has the Archive flag
    // too.
    return (item.hasFlag(ItemFlag::Archive) && !item.hasFlag(ItemFlag::ArchiveFile))
        || std::ranges::any_of(item.snapshot().ancestors(item.id()), isContainer);
}

bool isFolder(const CatalogSnapshot &catalog, quint32 item)
{
    return ItemReader(catalog, item).record().isFolder();
}

// Looks at direct children and stops at the first folder. Files give false.
bool containsFolders(const ItemReader &item)
{
    return item.record().isFolder()
        && std::ranges::any_of(
            item.snapshot().children(item.id()), [&](quint32 id) { return isFolder(item.snapshot(), id); });
}

// Exif data alone isn't enough: a GPS version of 0 means that there is no position. The flag is
// required here as well as in dbGetCatItemGPSCoordinates(), so both ignore Exif data of items
// without it.
bool hasGps(const ItemReader &item)
{
    const auto exif = exifDataRecord::decodeNumbers(item.field(ItemField::Exif));
    return item.hasFlag(ItemFlag::HasMetadata) && exif && exif->exifGPSVersion != 0;
}

// An unknown catalog is tested first, so that it gets its own result and doesn't look like an
// empty list.
int listingResult(const CatalogSnapshot &catalog)
{
    return catalog.catalog() ? catalog.result() : Result::UnknownCatalog;
}
}

quint64 itemNumber(const ItemReader &item, ItemNumber::Code selector)
{
    const ItemRecord &record = item.record();
    switch (selector) {
    case ItemNumber::Size:
        return record.size();
    case ItemNumber::Created:
        return convTamblorTime2MacTime(record.created);
    case ItemNumber::Modified:
        return convTamblorTime2MacTime(record.modified);
    case ItemNumber::Duration:
        // For a track of an audio CD, the duration is stored directly in tmmiSortValue1. For other
        // media, it is worked out from the media info and the item's details.
        return itemAttribute(item, ItemAttribute::AudioTrack)
            ? mediaInfoOf(item).tmmiSortValue1
            : miGetDuration(mediaInfoOf(item), item.details());
    // The stored value without conversion, unlike Created, which is converted to classic seconds.
    case ItemNumber::CreatedAsStored:
        return record.created;
    case ItemNumber::ModifiedAsStored:
        return record.modified;
    case ItemNumber::Height:
        return miGetHeight(mediaInfoOf(item));
    case ItemNumber::Width:
        return miGetWidth(mediaInfoOf(item));
    case ItemNumber::ThumbnailSize:
        return blockLength(item, BlockType::Thumbnail);
    default:
        return 0;
    }
}

bool itemAttribute(const ItemReader &item, ItemAttribute::Code attribute)
{
    using namespace ItemAttribute;
    switch (attribute) {
    case Folder:
        return item.hasFlag(ItemFlag::Folder);
    case InsideArchive:
        return isInsideArchive(item);
    case ArchiveFile:
        return item.hasFlag(ItemFlag::ArchiveFile);
    case HasMetadata:
        return item.hasFlag(ItemFlag::HasMetadata);
    case HasGps:
        return hasGps(item);
    case HasExif:
        // Tests the field itself, not the flag, so the answer can differ from that of HasMetadata.
        return !item.field(ItemField::Exif).isEmpty();
    case HasIptc:
        return !item.field(ItemField::Iptc).isEmpty();
    case HasId3:
        return !item.field(ItemField::Id3).isEmpty();
    case ItemAttribute::AudioTrack:
        return hasCodes(item.record(), fileCode("auCD"), fileCode("KVCD"));
    case HasThumbnail:
        // A block with a length of 0 counts as no thumbnail.
        return blockLength(item, BlockType::Thumbnail) != 0;
    case HasTextExcerpt:
        return item.hasFlag(ItemFlag::HasTextExcerpt);
    case Alias:
        return item.hasFlag(ItemFlag::Alias);
    case HasAudioPreview:
        return blockLength(item, BlockType::AudioPreview) != 0;
    case Package:
        return item.hasFlag(ItemFlag::Package);
    case HasKeywordsOrTags:
        // Either source is enough. The IPTC data is searched for keywords if there are no Finder
        // tags.
        return !item.field(ItemField::FinderTags).isEmpty()
            || !iptcStoredText(item.field(ItemField::Iptc), IptcText::Keywords).isEmpty();
    case MetaItem:
        return hasCodes(item.record(), fileCode("META"), fileCode("META"));
    case ContainsFolders:
        return containsFolders(item);
    default:
        return false;
    }
}

quint64 dbGetCatItemIntegerData(quint32 catalog, quint32 item, ItemNumber::Code selector)
{
    return itemNumber(ItemReader(catalog, item), selector);
}

bool dbGetCatItemAttribute(quint32 catalog, quint32 item, ItemAttribute::Code attribute)
{
    return itemAttribute(ItemReader(catalog, item), attribute);
}

int dbGetCatItemLabel(quint32 catalog, quint32 item)
{
    return labelOf(ItemReader(catalog, item).record());
}

// `info` is cleared first, so it contains zeros after a failure too, and not the values of an
// earlier call.
int dbGetCatItemShortInfo(quint32 catalog, quint32 item, CatItemShortInfo *info)
{
    *info = {};
    if (item == 0)
        return Result::Ok;
    const ItemReader reader(catalog, item);
    if (!reader)
        return Result::Failed;
    // The record has one word that means the creator for files and something else for folders, so
    // it goes to `creator` or to `folderWord`, and the other one is 0. The track number is the
    // item's ID: item 12 gives 12 if it has a track number text, otherwise 0.
    const ItemRecord &record = reader.record();
    *info = {
        .catalog = catalog,
        .item = item,
        .parent = reader.parent(),
        .label = quint16(labelOf(record)),
        .flags = record.flags,
        .created = convTamblorTime2MacTime(record.created),
        .modified = convTamblorTime2MacTime(record.modified),
        .size = record.size(),
        .creator = record.isFolder() ? 0 : record.creator,
        .folderWord = record.isFolder() ? record.creator : 0,
        .catalogStatus = reader.snapshot().block().mCatalogStatus,
        .trackNumber = quint16(itemString(reader, ItemString::TrackNumber).isNull() ? 0 : item),
    };
    return Result::Ok;
}

// `index` is a position in the item data, not an item ID. If there is no record at this position,
// `record` stays unchanged.
int dbCopyCatItemInfoByIndex(quint32 catalog, quint64 index, ItemRecord *record)
{
    const CatalogSnapshot snapshot(catalog);
    const ItemRecord *found = snapshot.data().recordAt(index);
    if (!found)
        return Result::Failed;
    *record = *found;
    return Result::Ok;
}

quint32 dbGetLastUsedCatItemID(quint32 catalog)
{
    if (dbGetCatalogLocked(catalog) || dbIsCatalogLockedForUpdate(catalog))
        return noID;
    const CatalogSnapshot snapshot(catalog);
    const ItemData &data = snapshot.data();
    // There are three outcomes: noID if the catalog couldn't be read, 0 if it is empty, otherwise
    // the ID of the last record. The count is tested before 1 is subtracted, because there is no
    // last record in an empty catalog.
    return snapshot.result() ? noID : data.count() ? data.recordAt(data.count() - 1)->id : 0;
}

QByteArray dbGetCatItemExtraNameData(quint32 catalog, quint32 item, ItemField::Code field)
{
    const ItemReader reader(catalog, item);
    // This is a view of bytes that belong to the catalog's data, so the reader has to stay alive
    // until they are copied below.
    const QByteArrayView bytes = reader.field(field);
    return bytes.isEmpty() ? QByteArray() : bytes.toByteArray();
}

ItemDetails dbGetCatItemDetails(quint32 catalog, quint32 item)
{
    return ItemReader(catalog, item).details();
}

bool dbCatItemGetMoreFlag(quint32 catalog, quint32 item, quint64 mask)
{
    // True if at least one bit of the mask is set: with mask 6, a value of 2 or 4 is enough.
    return dbGetCatItemDetails(catalog, item).number(ItemDetail::MoreFlags) & mask;
}

std::optional<ExifPosition> dbGetCatItemGPSCoordinates(quint32 catalog, quint32 item)
{
    const ItemReader reader(catalog, item);
    return reader.hasFlag(ItemFlag::HasMetadata) ? exifGetGPSValues(reader.field(ItemField::Exif))
                                                 : std::nullopt;
}

int dbGetAllCatItemsInFolder(quint32 catalog, quint32 folder, std::vector<quint32> *items, bool includeFiles)
{
    const ItemReader reader(catalog, folder);
    const CatalogSnapshot &snapshot = reader.snapshot();
    const std::span<const quint32> children = snapshot.children(folder);
    // Replaces the contents of the list, while dbGetAllCatItemsInFolderAndSubFolders() adds to it.
    items->assign(children.begin(), children.end());
    if (!includeFiles)
        std::erase_if(*items, [&](quint32 id) { return !isFolder(snapshot, id); });
    // Folder 0 has no record, so a missing one is no error there. For other folders, NotFound is
    // returned if the catalog itself could be read; otherwise its own error is more useful.
    return folder && !reader && !snapshot.result() ? int(Result::NotFound) : listingResult(snapshot);
}

int dbGetAllCatItemsInFolderAndSubFolders(
    quint32 catalog, quint32 folder, std::vector<quint32> *items, bool filesOnly)
{
    const CatalogSnapshot snapshot(catalog);
    // The descendants come from the snapshot as one list, so `filesOnly` leaves out the folders
    // themselves but not the files in them.
    for (quint32 id : snapshot.descendants(folder)) {
        if (!filesOnly || !isFolder(snapshot, id))
            items->push_back(id);
    }
    return listingResult(snapshot);
}

QByteArray dbGetBLOBForCatItem(quint32 catalog, quint32 item, BlockType::Code type)
{
    // The blocks of deleted items stay in the file, so check that the item exists.
    QByteArray bytes;
    // A block that can't be read gives null, the same as a missing one.
    return ItemReader(catalog, item) && dbGetBlock(catalog, item, type, &bytes) == Result::Ok ? bytes
                                                                                              : QByteArray();
}

QImage dbGetPreviewForCatItem(quint32 catalog, quint32 item)
{
    const QByteArray bytes = dbGetBLOBForCatItem(catalog, item, BlockType::Thumbnail);
    if (bytes.isEmpty())
        return {};
    const QImage image = storedPicture(bytes);
    // Data that can't be decoded is logged, but callers get a null image, just as if there were no
    // thumbnail.
    if (image.isNull()) {
        TavDebugLog(formatText("dbGetPreviewForCatItem invalid JPG data for '%@',  data size: %i",
            {ItemReader(catalog, item).name(), int(bytes.size())}));
    }
    return image;
}
