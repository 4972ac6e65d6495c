/*
 * Builds the new header in memory, decides whether the old file can be changed in place, and then
 * writes either a whole side file or a list of changed pieces. The steps in write() depend on each
 * other: section sizes fix where the zone starts, the zone decides about a whole file, and that
 * decides which sections keep their byte order. Changes are found by comparing the shared blocks
 * of the old and new arrays, so unchanged data costs little. After success, `written` describes
 * the new file and serves as the old state of a later save.
 */
#include "catalog/fileformat/catalogwriting.h"

#include "catalog/fileformat/itemsections.h"
#include "catalog/fileformat/sidefile.h"
#include "core/files/fileengine.h"

#include <cerrno>

namespace {
// Calls `visit` with the offset and bytes of every block in `now` that isn't at the same offset in `before`.
template <typename Visitor>
void visitChanges(const SharedBlocks &before, const SharedBlocks &now, Visitor visit)
{
    // Copies of an array share their blocks, so the same address means unchanged bytes and nothing
    // has to be compared. If a block is replaced by one of the same size, just that one is
    // visited. If it grows by 20 bytes, the blocks after it are visited too, because their offsets
    // have moved.
    quint64 offset = 0;
    for (auto place = now.begin(); !now.atEnd(place); place = now.nextBlock(place)) {
        const StoreBlock &block = now.block(place);
        const auto old = before.placeOf(offset);
        // A nonzero offset means that this position is in the middle of an old block, so the old
        // block starts elsewhere.
        if (before.atEnd(old) || old.offset != 0 || &before.block(old) != &block)
            visit(offset, block.bytes);
        offset += block.size();
    }
}

bool isSame(const SharedBlocks &before, const SharedBlocks &now)
{
    // visitChanges walks through `now` and can't see blocks that were cut off at the end, so the
    // sizes are compared as well.
    bool same = before.size() == now.size();
    visitChanges(before, now, [&](quint64, const QByteArray &) { same = false; });
    return same;
}

int writeBlocks(int file, quint64 start, const SharedBlocks &blocks)
{
    int error = 0;
    // Compared with an empty array, every block counts as changed. After the first error, the
    // remaining blocks are passed over and that error is returned.
    visitChanges(SharedBlocks(), blocks, [&](quint64 offset, const QByteArray &bytes) {
        if (!error)
            error = feWriteToFile(file, start + offset, quint64(bytes.size()), bytes.constData());
    });
    return error;
}
}

CatalogWriting::~CatalogWriting()
{
    if (m_oldFile >= 0)
        feCloseFile(m_oldFile);
}

int CatalogWriting::write(
    const CatalogContents &contents, Blocks blocks, const BLOBWriterRef *newBlocks, StoredCatalog *written)
{
    m_blocks = blocks;
    m_newBlocks = newBlocks;
    m_new = StoredCatalog();
    m_new.contents = contents;
    m_new.header.block = contents.block;
    if (const int error = openOld())
        return error;
    // This order matters: placeZone needs the section sizes from prepareHeader, and setByteOrder
    // needs m_whole from placeZone. The header can be encoded only when all three are done.
    prepareHeader();
    placeZone();
    setByteOrder();
    // This is checked before anything is written, so the old file is untouched if the sizes don't
    // fit into the header.
    if (!m_new.header.fits())
        return EFBIG;
    m_new.headerBytes = m_new.header.encode();

    const int error = m_whole ? writeWhole() : writeChanges();
    if (error)
        return error;
    // The date, counts and flags were set in the header's copy of the block, so they are copied
    // back for the caller. `written` isn't changed if an error occurs.
    m_new.contents.block = m_new.header.block;
    *written = m_new;
    return Result::Ok;
}

int CatalogWriting::openOld()
{
    if (!m_old.exists())
        return Result::Ok;
    const int error = openStoredCatalog(m_path, m_old, &m_oldFile);
    // writeWhole compares the path with this state later, to notice a file that was changed
    // meanwhile.
    return error ? error : platform::currentFileId(m_oldFile, &m_oldState);
}

void CatalogWriting::prepareHeader()
{
    CatalogHeader &header = m_new.header;
    dbmemCatBlock &block = header.block;
    const CatalogContents &contents = m_new.contents;
    header.mSizeOfHeader = block.mCatalogIs64 ? CatalogHeader::currentSize : CatalogHeader::olderSize;
    block.mCatalogModified = convRemoveSecondsFromMacDate(KVGetDateTime());
    block.mModificationVersionInfo = thisVersionInfo;
    if (contents.itemsLoaded) {
        countItems(contents.data.items, &block);
        header.mSizeOfItemNames = memGetFlexCount(contents.data.fields);
    } else {
        // Items that weren't loaded stay as they are in the file, so their counts and the size of
        // their names come from the old header.
        block.mNumberOfFiles = m_old.header.block.mNumberOfFiles;
        block.mNumberOfFolders = m_old.header.block.mNumberOfFolders;
        header.mSizeOfItemNames = m_old.header.mSizeOfItemNames;
    }
    m_new.saveMark = m_saveMark;
    // The mark comes last in the extras, the final section, and is included in their size. As it
    // is new for each save, the extras differ even if no field was edited.
    m_fields = encodeCatalogFields(contents.fields, !block.mCatalogIs64) + m_new.saveMark;
    header.mSizeOfCatExtras = quint32(m_fields.size());
}

// The items can grow into the landing area before the blocks or shrink, so the blocks don't have to move.
void CatalogWriting::placeZone()
{
    const quint64 oldStart = m_old.header.zoneStart();
    const quint64 oldEnd = m_old.header.extrasStart();
    const quint64 newStart = m_new.header.zoneStart();
    quint64 &size = m_new.header.mSizeOfBLOBZone;
    m_whole = m_blocks == Blocks::Replace || !m_old.exists();
    if (m_blocks == Blocks::Replace)
        size = m_newBlocks ? m_newBlocks->dbBlockStoreGetZoneSize() : 0;
    else
        size = m_old.header.mSizeOfBLOBZone;
    // m_zone stays empty if the zone starts where it did, and then changedPieces doesn't write its
    // header.
    if (m_whole || size == 0 || newStart == oldStart)
        return;

    m_zone = BlockZone::read(m_oldFile, oldStart, oldEnd);
    if (!m_zone) { // it's damaged, so copy its bytes as they are
        m_whole = true;
        return;
    }
    // The old position is kept for copying, as indexStart may get another value below.
    m_oldIndexStart = m_zone->indexStart;
    m_zone->start = newStart;
    if (!m_zone->canStartAt(newStart)) {
        m_whole = true;
        // The new landing area is an eighth of what lies before the zone, but at least the usual
        // size and at most 1 GiB. From a start of 8 GiB on, the upper limit applies.
        const quint64 landing = qBound(quint64(BlockZone::usualLandingSize), newStart / 8, quint64(1) << 30);
        m_zone->indexStart = newStart + BlockZone::headerSize + landing;
    }
    // This is the distance to the index plus everything from the old index to the end of the zone.
    // If the zone ended at 1000 with its index at 600 and now starts at 500, its size is 100 + 400
    // = 500. It still ends at 1000, so the blocks stay in place.
    size = m_zone->indexStart - newStart + oldEnd - m_oldIndexStart;
}

// Unchanged sections keep their byte order and the flags for it. In the older format, new items are written
// as little-endian, and new fields as big-endian unless their texts are UTF-8.
void CatalogWriting::setByteOrder()
{
    const ItemData &before = m_old.contents.data;
    const ItemData &now = m_new.contents.data;
    const bool loaded = m_new.contents.itemsLoaded;
    // Items that weren't loaded can't have changed. A whole file is written from memory, so
    // nothing counts as kept then.
    m_itemsKept = !m_whole && (!loaded || isSame(before.items.blocks, now.items.blocks));
    m_namesKept = !m_whole
        && (!loaded
            || (isSame(before.fields.blocks, now.fields.blocks)
                && m_old.header.namesStart() == m_new.header.namesStart()));

    quint32 &flags = m_new.header.block.mMoreFlags;
    if (m_new.header.block.mCatalogIs64)
        return;
    const quint32 oldFlags = m_old.header.block.mMoreFlags;
    // Kept names must keep their old flag, since their bytes aren't written again.
    const bool bigEndianNames =
        m_namesKept ? oldFlags & CatalogFlag::BigEndianFields : !(flags & CatalogFlag::Utf8);
    flags &= ~(CatalogFlag::BigEndianItems | CatalogFlag::BigEndianFields);
    flags |= CatalogFlag::BigEndianExtras;
    // Items that are written again are little-endian, so their flag stays cleared.
    if (m_itemsKept)
        flags |= oldFlags & CatalogFlag::BigEndianItems;
    if (bigEndianNames)
        flags |= CatalogFlag::BigEndianFields;
}

SharedBlocks CatalogWriting::namesInFile() const
{
    const flexDynArray &names = m_new.contents.data.fields;
    const dbmemCatBlock &block = m_new.header.block;
    if (block.mCatalogIs64 || !(block.mMoreFlags & CatalogFlag::BigEndianFields))
        return names.blocks;
    // The converted names are a new block that isn't shared with those in memory. A comparison
    // with the old names therefore finds them changed and writes them completely.
    SharedBlocks chain(1);
    chain.appendBlock(memFlexChain(names, true));
    return chain;
}

int CatalogWriting::writeWhole()
{
    const int file = m_side->file();
    int error = writeSections(file);
    if (!error)
        error = writeZone(file);
    // Writing takes a while, and people who move or copy files by hand don't look for side files.
    if (!error && m_old.exists() && !isUnchanged(m_path, m_oldState))
        error = Result::Busy;
    // The side file takes the catalog's place only after every section was written and the old
    // file was found unchanged.
    if (!error)
        error = m_side->replaceCatalog(m_old.exists());
    if (!error)
        error = platform::currentFileId(file, &m_new.file);
    if (error)
        return error;
    m_new.itemsAsInMemory = true;
    // Names in the older format that aren't UTF-8 were written as big-endian, so their bytes
    // differ from those in memory. The next save must not compare them block by block.
    m_new.namesAsInMemory =
        m_new.header.block.mCatalogIs64 || m_new.header.block.mMoreFlags & CatalogFlag::Utf8;
    // The blocks can have another position in the new file, so their index is loaded from there.
    if (m_new.header.mSizeOfBLOBZone == 0)
        m_new.contents.data.blocks = BLOBReaderRef();
    else
        BlockZone::dbBlockIndexLoad(
            file, m_new.header.zoneStart(), m_new.header.extrasStart(), &m_new.contents.data.blocks);
    return Result::Ok;
}

int CatalogWriting::writeSections(int file) const
{
    const CatalogHeader &header = m_new.header;
    int error = feWriteToFile(file, 0, quint64(m_new.headerBytes.size()), m_new.headerBytes.constData());
    if (!error)
        error = writeBlocks(file, header.itemsStart(), m_new.contents.data.items.blocks);
    if (!error)
        error = writeBlocks(file, header.namesStart(), namesInFile());
    if (!error)
        error = feWriteToFile(file, header.extrasStart(), header.mSizeOfCatExtras, m_fields.constData());
    return error;
}

int CatalogWriting::writeZone(int file) const
{
    if (m_new.header.mSizeOfBLOBZone == 0)
        return Result::Ok;
    return m_newBlocks ? m_newBlocks->dbBlockStoreWriteZone(file, m_new.header.zoneStart())
                       : copyOldZone(file);
}

Result CatalogWriting::copyOldZone(int to) const
{
    const quint64 oldStart = m_old.header.zoneStart();
    const quint64 newStart = m_new.header.zoneStart();
    // Without a readable zone header, the positions in it can't be adapted, so the bytes are
    // copied with their old size.
    if (!m_zone)
        return feCopyFileData(m_oldFile, oldStart, m_old.header.mSizeOfBLOBZone, to, newStart);
    // The header gets the new positions, and then the index and the blocks are copied to the new
    // index start. The landing area between them isn't copied.
    const QByteArray header = m_zone->encode();
    const Result error = feWriteToFile(to, newStart, quint64(header.size()), header.constData());
    return error ? error
                 : feCopyFileData(m_oldFile, m_oldIndexStart, m_old.header.extrasStart() - m_oldIndexStart,
                     to, m_zone->indexStart);
}

std::vector<SaveJournal::Piece> CatalogWriting::changedPieces() const
{
    const CatalogHeader &header = m_new.header;
    const ItemData &before = m_old.contents.data;
    std::vector<SaveJournal::Piece> pieces = {{0, m_new.headerBytes}};
    const auto addSection = [&](const SharedBlocks &before, const SharedBlocks &now, quint64 start) {
        visitChanges(before, now, [&](quint64 offset, const QByteArray &bytes) {
            pieces.push_back({start + offset, bytes});
        });
    };
    if (!m_itemsKept) {
        // If the section in the file differs from the array in memory, for example because it was
        // sorted after reading, unchanged blocks don't prove that the file has the same bytes.
        // Comparing with an empty array writes all of them.
        addSection(m_old.itemsAsInMemory ? before.items.blocks : SharedBlocks(),
            m_new.contents.data.items.blocks, header.itemsStart());
    }
    if (!m_namesKept) {
        const bool comparable = m_old.namesAsInMemory && m_old.header.namesStart() == header.namesStart();
        addSection(comparable ? before.fields.blocks : SharedBlocks(), namesInFile(), header.namesStart());
    }
    // The blocks stay where they are. Only the zone's header moves, to where the names end now.
    if (m_zone)
        pieces.push_back({header.zoneStart(), m_zone->encode()});
    pieces.push_back({header.extrasStart(), m_fields});
    return pieces;
}

int CatalogWriting::writeChanges()
{
    // The old header and the final file size go into the journal along with the pieces, so it
    // covers the change as a whole.
    const SaveJournal journal = {
        m_old.headerBytes, m_new.headerBytes, changedPieces(), m_new.header.fileSize()};
    if (const Result error = m_side->changeCatalog(journal, m_oldFile, &m_new.file))
        return error;
    const bool bigEndianNames =
        !m_new.header.block.mCatalogIs64 && m_new.header.block.mMoreFlags & CatalogFlag::BigEndianFields;
    // A kept section is as similar to memory as it was before. Written items have the layout in
    // memory, and names do unless they were turned to big-endian.
    m_new.itemsAsInMemory = m_itemsKept ? m_old.itemsAsInMemory : true;
    m_new.namesAsInMemory = m_namesKept ? m_old.namesAsInMemory : !bigEndianNames;
    m_new.contents.data.blocks.setFile(m_new.file);
    return Result::Ok;
}
