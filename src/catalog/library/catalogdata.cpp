/*
 * Answers questions about a catalog from its header block and its extra fields, found by ID in the
 * catalog list. Many functions work on a copy of the block. For an unknown ID, several of them
 * read from a default block instead, while the two checks for locked catalogs answer true, so that
 * callers don't try to change it.
 */
#include "catalog/library/catalogdata.h"

#include "catalog/records/audiodisc.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/results.h"

namespace {
std::optional<dbmemCatBlock> blockOf(quint32 catalog)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    return found ? std::optional(found->block()) : std::nullopt;
}

// A stored content size takes precedence. Without one, the size of the whole volume stands in, so
// the result can be larger than what the files really use.
quint64 usedSize(const Catalog &catalog, const dbmemCatBlock &block)
{
    const QByteArray contentSize = catalog.field(CatalogField::ContentSize);
    if (block.mVolumeType == VolumeType::AudioCD)
        return 0;
    return contentSize.isEmpty() ? block.mSizeOfVolume : ByteReader(contentSize).u64();
}

quint64 discDuration(const Catalog &catalog, const dbmemCatBlock &block)
{
    const QByteArray disc = catalog.field(CatalogField::AudioDisc);
    return disc.isEmpty() ? block.mNumberOfItems() : AudioDisc::decode(disc).seconds;
}
}

quint64 dbGetCatalogIntegerData(quint32 catalog, CatalogNumber::Code selector)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found)
        return 0;
    const dbmemCatBlock block = found->block();
    using namespace CatalogNumber;
    switch (selector) {
    case VolumeSize:
        return block.mSizeOfVolume;
    case Created:
        return block.mCatalogCreated;
    case Modified:
        return block.mCatalogModified;
    case VolumeCreated:
        return block.mVolumeCreated;
    case VolumeModified:
        return block.mVolumeModified;
    case FreeSpace:
        return block.mFreeSpaceOnVolume;
    case DiscDuration:
        return discDuration(*found, block);
    case Items:
        return block.mNumberOfItems();
    case Files:
        return block.mNumberOfFiles;
    case Folders:
        return block.mNumberOfFolders;
    case UsedSize:
        return usedSize(*found, block);
    case Updated:
        return block.mCatalogUpdated;
    default:
        return 0;
    }
}

bool dbHasCatalogFeature(quint32 catalog, CatalogFeature::Code feature)
{
    const std::optional<dbmemCatBlock> block = blockOf(catalog);
    if (!block)
        return false;
    // This looks the catalog up again for its fields. If it has been removed since blockOf(), the
    // value is null and the feature counts as missing.
    const auto has = [catalog](
                         CatalogField::Code field) { return !dbCopyCatExtras(catalog, field).isEmpty(); };
    using namespace CatalogFeature;
    switch (feature) {
    case Checksums:
        return block->mFeatureFlags1 & storesChecksums;
    case VolumeAlias:
        return has(CatalogField::VolumeAlias);
    case Icon:
        return has(CatalogField::Icon);
    case CurrentFormat:
        return block->mCatalogIs64;
    case Backblaze:
        return has(CatalogField::BackblazeId);
    case Dropbox:
        return has(CatalogField::DropboxId);
    case Canister:
        return block->mVolumeType == VolumeType::Canister;
    default:
        return false;
    }
}

int dbGetCatalogShortInfos(quint32 catalog, CatalogShortInfos *infos)
{
    const std::optional<dbmemCatBlock> block = blockOf(catalog);
    *infos = {block.value_or(dbmemCatBlock())};
    // An audio CD's block may hold values in these members, but they don't describe a volume, so
    // they're cleared in the copy only.
    if (infos->mVolumeType == VolumeType::AudioCD) {
        infos->mSizeOfVolume = infos->mFreeSpaceOnVolume = 0;
        infos->mVolumeCreated = infos->mVolumeModified = 0;
    }
    const CatalogFolders &folders = CatalogFolders::singleton();
    // Follows the parents until a folder isn't found. A catalog in folder B, which lies in the
    // outermost folder A, gets depth 2. The assignment above has reset the depth to 0, so callers
    // can use the same struct again. The loop relies on the parents never forming a circle.
    for (auto folder = folders.find(infos->mCatFolderID); folder; folder = folders.find(folder->parent))
        ++infos->depth;
    // For an unknown catalog, `infos` has been filled with default values all the same, so callers
    // need this result to tell the difference.
    return block ? 0 : Result::UnknownCatalog;
}

int dbGetCatalogLabel(quint32 catalog)
{
    return blockOf(catalog).value_or(dbmemCatBlock()).mTheLabel;
}

quint32 dbGetCatalogMediaType(quint32 catalog)
{
    return blockOf(catalog).value_or(dbmemCatBlock()).mVolumeType;
}

bool dbCatalogIsAudioCD(quint32 catalog)
{
    return dbGetCatalogMediaType(catalog) == VolumeType::AudioCD;
}

bool dbGetCatalogIsJustFolder(quint32 catalog)
{
    return blockOf(catalog).value_or(dbmemCatBlock()).mMoreFlags & CatalogFlag::FolderCatalog;
}

bool dbGetCatalogLocked(quint32 catalog)
{
    const std::optional<dbmemCatBlock> block = blockOf(catalog);
    // Every status except Writable counts as locked here. dbGetCatalogFileIsLocked() asks for the
    // Locked status alone, so a catalog with some third status is locked for this function but not
    // for that one.
    return !block || block->mCatalogStatus != CatalogStatus::Writable;
}

bool dbGetCatalogFileIsLocked(quint32 catalog)
{
    const std::optional<dbmemCatBlock> block = blockOf(catalog);
    return !block || block->mCatalogStatus == CatalogStatus::Locked;
}

bool dbIsCatalogLockedForUpdate(quint32 catalog)
{
    return lsCatalogIsBusy(catalog, CatalogUse::Update);
}

QByteArray dbCopyCatExtras(quint32 catalog, CatalogField::Code field)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    const QByteArray value = found ? found->field(field) : QByteArray();
    // An empty array needn't be null, so this turns both cases into null, and callers can rely on
    // isNull() as well as isEmpty().
    return value.isEmpty() ? QByteArray() : value;
}
