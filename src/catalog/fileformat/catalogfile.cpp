/*
 * Converts the header of a catalog file and the chain of the catalog's own fields between bytes
 * and memory. CatalogHeader::decode() recognizes the format by its first bytes and a marker, lets
 * the matching reader fill a dbmemCatBlock, and then checks the numbers before anyone computes
 * offsets from them. encode() chooses the writer by mCatalogIs64. Readers and writers go through
 * the header strictly in sequence, so a value that is added, dropped or resized on one side shifts
 * everything after it unless the other side and the padding change too.
 */
#include "catalog/fileformat/catalogfile.h"

#include "core/base/bytes.h"

#include <QRandomGenerator>
#include <limits>

namespace {
// Written as a little-endian number, so the file itself starts with "2ROLBMAT", which can't be
// mistaken for the older format.
constexpr quint64 currentMagic = 0x54414D424C4F5232; // "TAMBLOR2"
// Its four bytes are equal, so it reads the same in both byte orders.
constexpr quint32 marker = 0xA5A5A5A5;
constexpr int labelShift = 8;
constexpr quint32 labelBits = 0xF00;
// Serves as an exclusive limit for counts in isPlausible() and an inclusive one for section sizes
// in fits().
constexpr quint32 memoryLimit = std::numeric_limits<quint32>::max();

quint32 flagWord(const dbmemCatBlock &block)
{
    // The label and the startup flag have their own members, which override the copies that
    // takeFlags() left in mMoreFlags. The other bits pass through unchanged. The mask keeps a
    // large label out of its neighbors: 3 becomes 0x300, but 0x12 becomes 0x200.
    quint32 flags = block.mMoreFlags & ~(labelBits | CatalogFlag::LoadAtStart);
    flags |= quint32(block.mTheLabel) << labelShift & labelBits;
    if (block.mLoadCatDataAtStartup)
        flags |= CatalogFlag::LoadAtStart;
    // The current format is always marked as UTF-8 and never as having big-endian fields, whatever
    // mMoreFlags says.
    if (block.mCatalogIs64)
        flags = (flags | CatalogFlag::Utf8) & ~CatalogFlag::BigEndianExtras;
    return flags;
}

void takeFlags(dbmemCatBlock &block, quint32 flags)
{
    block.mMoreFlags = flags;
    block.mTheLabel = quint16((flags & labelBits) >> labelShift);
    block.mLoadCatDataAtStartup = flags & CatalogFlag::LoadAtStart;
}

// Both formats store these four dates in the same order, and readDates() must match it. Memory has
// them in Mac time, the file in catalog time.
void writeDates(ByteWriter &writer, const dbmemCatBlock &block)
{
    for (MacSeconds date :
        {block.mVolumeCreated, block.mVolumeModified, block.mCatalogCreated, block.mCatalogModified})
        writer.u32(convMacTime2TamblorTime(date));
}

void readDates(ByteReader &reader, dbmemCatBlock &block)
{
    for (MacSeconds *date :
        {&block.mVolumeCreated, &block.mVolumeModified, &block.mCatalogCreated, &block.mCatalogModified})
        *date = convTamblorTime2MacTime(reader.u32());
}

QByteArray lsConvertMemCatBlockToTamblor64Header(const CatalogHeader &header)
{
    const dbmemCatBlock &block = header.block;
    ByteWriter writer;
    writer.u64(currentMagic).u64(block.mMajorFileVersion);
    writer.u64(block.mNumberOfFiles).u64(block.mNumberOfFolders);
    writer.u64(block.mSizeOfVolume).u64(block.mFreeSpaceOnVolume);
    writer.u32(block.mVolumeType).u32(block.mFSType).u64(block.mNumberOfItems());
    writeDates(writer, block);
    // Writes the format's fixed header size, not mSizeOfHeader. The values and zeros in this
    // function must add up to 200 bytes.
    writer.u32(marker).u32(CatalogHeader::currentSize).u32(header.mSizeOfCatExtras).u32(sizeof(ItemRecord));
    writer.u64(header.mSizeOfItemNames).u64(header.mSizeOfBLOBZone).zeros(16);
    writer.u32(flagWord(block)).u32(block.mCreationVersionInfo).u32(block.mModificationVersionInfo);
    writer.u32(block.mFeatureFlags1).u32(block.mFeatureFlags2).u32(block.mReservedWord);
    writer.u32(convMacTime2TamblorTime(block.mCatalogUpdated)).u32(block.mLastUpdatedVersionInfo);
    return writer.zeros(40).result();
}

QByteArray lsConvertMemCatBlockToTamblorHeader(const CatalogHeader &header)
{
    const dbmemCatBlock &block = header.block;
    ByteWriter writer(ByteReader::BigEndian);
    writer.bytes("TMBLKVAB").u32(quint32(block.mNumberOfFiles)).u32(quint32(block.mNumberOfFolders));
    writer.u64(block.mSizeOfVolume).u64(block.mFreeSpaceOnVolume).u32(quint32(block.mNumberOfItems()));
    writeDates(writer, block);
    writer.u32(block.mVolumeType).u32(block.mFSType);
    writer.u32(marker).u32(CatalogHeader::olderSize).u32(header.mSizeOfCatExtras).u32(sizeof(ItemRecord));
    // The casts would cut larger sizes, so fits() must be true before this is called. The zeros
    // also cover offset 84, so the size of the zone is then found only at 80.
    writer.u32(quint32(header.mSizeOfItemNames)).u32(quint32(header.mSizeOfBLOBZone)).zeros(16);
    writer.u32(flagWord(block)).u32(block.mCreationVersionInfo).u32(block.mModificationVersionInfo);
    writer.u32(block.mFeatureFlags1).u32(block.mFeatureFlags2);
    writer.u32(block.mMajorFileVersion).u32(block.mReservedWord);
    return writer.zeros(16).result();
}

// `itemSize` receives the size of an item record.
CatalogHeader lsConvertTMCat64HeaderToMemCatBlock(ByteReader &reader, quint32 *itemSize)
{
    CatalogHeader header;
    dbmemCatBlock &block = header.block;
    reader.skip(8);
    block.mMajorFileVersion = quint32(reader.u64());
    block.mNumberOfFiles = reader.u64();
    block.mNumberOfFolders = reader.u64();
    block.mSizeOfVolume = reader.u64();
    block.mFreeSpaceOnVolume = reader.u64();
    block.mVolumeType = reader.u32();
    block.mFSType = reader.u32();
    // The total is skipped, because mNumberOfItems() comes from the two counts above.
    reader.skip(8);
    readDates(reader, block);
    reader.skip(4);
    header.mSizeOfHeader = reader.u32();
    header.mSizeOfCatExtras = reader.u32();
    *itemSize = reader.u32();
    header.mSizeOfItemNames = reader.u64();
    header.mSizeOfBLOBZone = reader.u64();
    reader.skip(16);
    takeFlags(block, reader.u32() | CatalogFlag::Utf8);
    block.mCreationVersionInfo = reader.u32();
    block.mModificationVersionInfo = reader.u32();
    block.mFeatureFlags1 = reader.u32();
    block.mFeatureFlags2 = reader.u32();
    block.mReservedWord = reader.u32();
    block.mCatalogUpdated = convTamblorTime2MacTime(reader.u32());
    block.mLastUpdatedVersionInfo = reader.u32();
    return header;
}

CatalogHeader lsConvertTMCatHeaderToMemCatBlock(ByteReader &reader, quint32 *itemSize)
{
    CatalogHeader header;
    dbmemCatBlock &block = header.block;
    // Has to be set here, because isPlausible(), fits() and encode() tell the formats apart by it.
    block.mCatalogIs64 = false;
    reader.skip(8);
    block.mNumberOfFiles = reader.u32();
    block.mNumberOfFolders = reader.u32();
    block.mSizeOfVolume = reader.u64();
    block.mFreeSpaceOnVolume = reader.u64();
    reader.skip(4);
    readDates(reader, block);
    block.mVolumeType = reader.u32();
    block.mFSType = reader.u32();
    reader.skip(4);
    header.mSizeOfHeader = reader.u32();
    header.mSizeOfCatExtras = reader.u32();
    *itemSize = reader.u32();
    header.mSizeOfItemNames = reader.u32();
    header.mSizeOfBLOBZone = reader.u32();
    const quint32 earlyZoneSize = reader.u32();
    reader.skip(12);
    takeFlags(block, reader.u32());
    block.mCreationVersionInfo = reader.u32();
    block.mModificationVersionInfo = reader.u32();
    block.mFeatureFlags1 = reader.u32();
    block.mFeatureFlags2 = reader.u32();
    block.mMajorFileVersion = reader.u32();
    block.mReservedWord = reader.u32();

    const bool earlyVersion =
        block.mCreationVersionInfo == 0x57050031 || block.mCreationVersionInfo == 0x4D050000;
    // The second size counts only if the regular one is 0 and one of the two early versions
    // created the file. Otherwise a zone size of 0 means that there are no data blocks.
    if (earlyVersion && header.mSizeOfBLOBZone == 0 && earlyZoneSize != 0) {
        header.mSizeOfBLOBZone = earlyZoneSize;
        header.zoneSizeMoved = true;
    }
    return header;
}

// Returns nothing if the file doesn't start like one in the older format.
std::optional<ByteReader::Order> olderOrder(QByteArrayView bytes)
{
    // Needs at least 8 bytes, which decode() has checked. "TMBL" with "KVAB" is big-endian; "TMBL"
    // with "BAVK", or "LBMT" with "KVAB", is little-endian.
    const QByteArrayView first = bytes.first(4), second = bytes.sliced(4, 4);
    const bool forwards = second == "KVAB" || second == "ABKV";
    if ((first != "TMBL" && first != "LBMT") || (!forwards && second != "BAVK" && second != "VKBA"))
        return {};
    return first == "TMBL" && forwards ? ByteReader::BigEndian : ByteReader::LittleEndian;
}

// Reads in the default byte order, which is enough for the marker even before the order of the
// file is known.
quint32 wordAt(QByteArrayView bytes, qsizetype offset)
{
    ByteReader reader(bytes);
    reader.seek(offset);
    return reader.u32();
}

// There can't be more items, because IDs have 32 bits. The limits also keep the total size of the sections
// from overflowing.
bool isPlausible(const CatalogHeader &header, quint32 itemSize)
{
    const dbmemCatBlock &block = header.block;
    constexpr quint64 sectionLimit = quint64(1) << 60;
    const quint32 ownSize = block.mCatalogIs64 ? CatalogHeader::currentSize : CatalogHeader::olderSize;
    // Both counts are limited before they are added, so the sum can't wrap. The record size may be
    // anything if there are no records. With two sections below 2^60 bytes, items below 2^38 and
    // the rest below 2^33, the file size stays far below 2^64.
    return block.mNumberOfFiles < memoryLimit && block.mNumberOfFolders < memoryLimit
        && block.mNumberOfItems() < memoryLimit && (itemSize == sizeof(ItemRecord) || !block.mNumberOfItems())
        && header.mSizeOfHeader >= ownSize && header.mSizeOfHeader <= 65536
        && header.mSizeOfItemNames < sectionLimit && header.mSizeOfBLOBZone < sectionLimit;
}
}

bool CatalogHeader::fits() const
{
    if (mSizeOfCatExtras > largestFields)
        return false;
    // The limit on records also bounds the counts that the older header stores in 32 bits: at 36
    // bytes each, 119,304,647 items still fit, and one more doesn't.
    return block.mCatalogIs64
        || (mSizeOfItemNames <= memoryLimit && mSizeOfBLOBZone <= memoryLimit && itemsSize() <= memoryLimit);
}

QByteArray CatalogHeader::encode() const
{
    return block.mCatalogIs64 ? lsConvertMemCatBlockToTamblor64Header(*this)
                              : lsConvertMemCatBlockToTamblorHeader(*this);
}

std::optional<CatalogHeader> CatalogHeader::decode(QByteArrayView bytes)
{
    if (bytes.size() < olderSize)
        return {};
    CatalogHeader header;
    quint32 itemSize = 0;
    // The marker is checked as well, because a few letters at the start could occur in another
    // kind of file.
    if (const auto order = olderOrder(bytes); order && wordAt(bytes, 60) == marker) {
        ByteReader reader(bytes, *order);
        header = lsConvertTMCatHeaderToMemCatBlock(reader, &itemSize);
    } else if (bytes.size() >= currentSize && ByteReader(bytes).u64() == currentMagic
        && wordAt(bytes, 80) == marker) {
        ByteReader reader(bytes);
        header = lsConvertTMCat64HeaderToMemCatBlock(reader, &itemSize);
    } else {
        return {};
    }
    if (!isPlausible(header, itemSize))
        return {};
    // A longer header was written by a newer version, and we would damage it.
    const quint32 ownSize = header.block.mCatalogIs64 ? currentSize : olderSize;
    // isPlausible() has ruled out shorter headers, so a different size means a longer one, such as
    // 208 instead of 200. mSizeOfHeader keeps that size, so the offsets of the sections are still
    // right for reading.
    if (header.block.mMajorFileVersion > 2 || header.mSizeOfHeader != ownSize)
        header.block.mCatalogStatus = CatalogStatus::NewerVersion;
    return header;
}

QByteArray encodeCatalogFields(const CatalogFields &fields, bool bigEndian)
{
    ByteWriter writer(bigEndian ? ByteReader::BigEndian : ByteReader::LittleEndian);
    for (auto field = fields.begin(); field != fields.end(); ++field) {
        if (field.key() == CatalogField::FullPath)
            continue;
        // Each field has a head of 12 bytes: ID, length and code. The ID is 1, so even an empty
        // field never looks like the zeros that decodeCatalogFields() refuses.
        writer.u32(1).u32(quint32(field->size())).u32(field.key()).bytes(*field);
    }
    return writer.result();
}

std::optional<CatalogFields> decodeCatalogFields(QByteArrayView chain, bool bigEndian)
{
    constexpr qsizetype headSize = 12;
    CatalogFields fields;
    ByteReader reader(chain, bigEndian ? ByteReader::BigEndian : ByteReader::LittleEndian);
    // Fewer than 12 bytes at the end can't hold another head and are ignored.
    while (reader.left() >= headSize) {
        const quint32 id = reader.u32();
        const quint32 length = reader.u32();
        const quint32 code = reader.u32();
        const QByteArrayView data = reader.take(length);
        // A length beyond the end of the chain or a head of zeros rejects the whole chain, not
        // just this field.
        if (!reader.ok() || (id == 0 && length == 0 && code == 0))
            return {};
        // The first field with a code wins over later ones. Its bytes are copied, because the view
        // doesn't own them.
        if (code != CatalogField::FullPath && !fields.contains(code))
            fields.insert(code, QByteArray(data.data(), data.size()));
    }
    return fields;
}

QByteArray newSaveMark(bool bigEndian)
{
    // The 12-byte head and this number make up the 20 bytes of saveMarkSize. bigEndian affects
    // only the head; the order of random bytes doesn't matter.
    const QByteArray number = ByteWriter().u64(QRandomGenerator::global()->generate64()).result();
    return encodeCatalogFields({{saveNumberField, number}}, bigEndian);
}
