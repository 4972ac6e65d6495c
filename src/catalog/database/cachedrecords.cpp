/*
 * Turns folder and catalog records into fixed-size byte sequences for the quick-launch cache, and
 * back. Each writer has a reader that goes through the same bytes in the same order and skips
 * whatever is padding or isn't taken back. Nothing in the stream marks a field, so a width changed
 * on one side alone shifts everything behind it. A change has to keep both sides and the totals of
 * 56 and 376 bytes in agreement.
 */
#include "catalog/database/cachedrecords.h"

#include "catalog/records/itemrecord.h"

// The file date fills the last 8 of them: 152 + 172 = 324, its offset in the record.
static constexpr int beforeFileDate = 172; // of the 180 bytes for loaded items

void CachedRecord::write(ByteWriter &writer, const dbCatFolderRecord &folder)
{
    writer.u32(folder.id).u32(folder.created).u32(folder.modified).u32(folder.parent);
    writer.u16(quint16(folder.label)).u8(folder.infoExtraByte).u8(folder.locked);
    writer.u8(folder.infoSaved).u8(folder.needsSync).u8(folder.isAlias).zeros(1);
    writer.u32(folder.infoFileDate).zeros(4).zeros(8);
    // For a link the node number is written as 0, so readFolder doesn't give one back.
    writer.u64(folder.isAlias ? 0 : folder.file.inode).zeros(8);
}

dbCatFolderRecord CachedRecord::readFolder(ByteReader &reader)
{
    dbCatFolderRecord folder;
    folder.id = reader.u32();
    folder.created = reader.u32();
    folder.modified = reader.u32();
    folder.parent = reader.u32();
    // Read as signed although written as unsigned: a label of -1 goes out as 65535 and comes back
    // as -1.
    folder.label = folder.labelInFile = reader.i16();
    folder.infoExtraByte = reader.u8();
    folder.locked = reader.u8();
    reader.skip(2);
    folder.isAlias = reader.u8();
    // From offset 23 to the node number at 40: a free byte, the date of the information file, 4
    // free bytes and an address. That date is not restored from the cache.
    reader.skip(1 + 4 + 4 + 8);
    folder.file.inode = reader.u64();
    reader.skip(8);
    // Other programs may have changed the folder since then.
    folder.infoSaved = true;
    folder.needsSync = true;
    return folder;
}

void CachedRecord::write(ByteWriter &writer, const QuickLaunchCache::CachedCatalog &catalog)
{
    const CatalogHeader &header = catalog.header;
    const dbmemCatBlock &block = header.block;
    writer.u32(block.mCatID).u32(block.mCatFolderID);
    writer.u16(quint16(block.mCatalogStatus)).u8(block.mCatalogIs64).zeros(1);
    writer.u64(block.mNumberOfFiles).u64(block.mNumberOfFolders).u64(block.mNumberOfItems());
    writer.u64(block.mSizeOfVolume).u64(block.mFreeSpaceOnVolume);
    writer.u32(block.mVolumeCreated).u32(block.mVolumeModified);
    writer.u32(block.mCatalogCreated).u32(block.mCatalogModified);
    writer.u16(block.mTheLabel).u8(block.mLoadCatDataAtStartup).zeros(1);
    writer.u32(block.mVolumeType).u32(block.mFSType);
    writer.u32(header.mSizeOfHeader)
        .u32(header.mSizeOfCatExtras)
        .u32(sizeof(ItemRecord))
        .u64(header.mSizeOfItemNames);
    writer.u64(header.zoneStart()).u64(header.mSizeOfBLOBZone);
    writer.u32(block.mMoreFlags).u32(block.mCreationVersionInfo).u32(block.mModificationVersionInfo);
    writer.u32(block.mFeatureFlags1).u32(block.mFeatureFlags2);
    writer.u32(block.mMajorFileVersion).u32(block.mReservedWord);
    writer.u32(block.mLastUpdatedVersionInfo).u32(block.mCatalogUpdated);
    writer.zeros(beforeFileDate).u64(quint64(catalog.file.modified)).zeros(8);
    // Nanoseconds become milliseconds: 1,500,000,000 gives 1,500. readCatalog skips the classic
    // date made from it and relies on the exact value at 324.
    const QDateTime fileDate = QDateTime::fromMSecsSinceEpoch(catalog.file.modified / 1'000'000);
    writer.u64(catalog.file.size).u32(convCFDateRefToMacTime(fileDate));
    writer.u64(block.mRealContentSize).u64(catalog.file.inode).zeros(8);
}

QuickLaunchCache::CachedCatalog CachedRecord::readCatalog(ByteReader &reader)
{
    QuickLaunchCache::CachedCatalog catalog;
    CatalogHeader &header = catalog.header;
    dbmemCatBlock &block = header.block;
    block.mCatID = reader.u32();
    block.mCatFolderID = reader.u32();
    block.mCatalogStatus = CatalogStatus(reader.i16());
    block.mCatalogIs64 = reader.u8();
    reader.skip(1);
    block.mNumberOfFiles = reader.u64();
    block.mNumberOfFolders = reader.u64();
    // Files plus folders; mNumberOfItems() is a method, so the block has nothing to fill in here.
    reader.skip(8);
    block.mSizeOfVolume = reader.u64();
    block.mFreeSpaceOnVolume = reader.u64();
    block.mVolumeCreated = reader.u32();
    block.mVolumeModified = reader.u32();
    block.mCatalogCreated = reader.u32();
    block.mCatalogModified = reader.u32();
    block.mTheLabel = reader.u16();
    block.mLoadCatDataAtStartup = reader.u8();
    reader.skip(1);
    block.mVolumeType = reader.u32();
    block.mFSType = reader.u32();
    header.mSizeOfHeader = reader.u32();
    header.mSizeOfCatExtras = reader.u32();
    reader.skip(4);
    header.mSizeOfItemNames = reader.u64();
    // The start of the data blocks comes from zoneStart(), so this isn't read back either.
    reader.skip(8);
    header.mSizeOfBLOBZone = reader.u64();
    block.mMoreFlags = reader.u32();
    block.mCreationVersionInfo = reader.u32();
    block.mModificationVersionInfo = reader.u32();
    block.mFeatureFlags1 = reader.u32();
    block.mFeatureFlags2 = reader.u32();
    block.mMajorFileVersion = reader.u32();
    block.mReservedWord = reader.u32();
    block.mLastUpdatedVersionInfo = reader.u32();
    block.mCatalogUpdated = reader.u32();
    reader.skip(beforeFileDate);
    catalog.file.modified = reader.i64();
    reader.skip(8);
    catalog.file.size = reader.u64();
    reader.skip(4);
    block.mRealContentSize = reader.u64();
    catalog.file.inode = reader.u64();
    reader.skip(8);
    return catalog;
}
