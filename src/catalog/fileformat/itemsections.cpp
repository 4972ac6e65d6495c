/*
 * Loads the records and names of a catalog and brings them into the order that the program uses in
 * memory. The header's byte order flags are checked against the data itself and corrected in the
 * caller's header. Records are turned first, then checked and sorted by ID, and the children of
 * folders are counted last, because that needs correct IDs and parents. itemsAsInFile and
 * namesAsInFile tell whether the arrays still equal the file's bytes, which decides if a later
 * save can compare blocks.
 */
#include "catalog/fileformat/itemsections.h"

#include "catalog/contents/childrenindex.h"
#include "core/files/fileengine.h"

#include <QtEndian>
#include <limits>

namespace {
bool isFlaggedBigEndian(const CatalogHeader &header)
{
    return !header.block.mCatalogIs64 && (header.block.mMoreFlags & CatalogFlag::BigEndianItems);
}

// Three builds wrote little-endian records but flagged them as big-endian. The flags of a folder show this.
bool mayBeFlaggedWrongly(const CatalogHeader &header)
{
    const quint32 version = header.block.mModificationVersionInfo;
    return isFlaggedBigEndian(header) && version >= 0x4D040600 && version <= 0x4D040602;
}

bool isFlaggedWrongly(const CatalogHeader &header, const dynArray &items)
{
    if (!mayBeFlaggedWrongly(header))
        return false;
    for (quint64 i = 0; i < memGetItemCount(items); ++i) {
        // The records haven't been turned yet. If a folder's flags can be read directly as
        // ItemFlag::Folder, the record must be little-endian despite the header. One such folder
        // is enough.
        if (memItem<ItemRecord>(items, i)->flags == ItemFlag::Folder)
            return true;
    }
    return false;
}

// Type and creator are letters, so their order doesn't change.
ItemRecord swapped(ItemRecord record)
{
    for (quint32 *word : {&record.id, &record.parent, &record.flags, &record.created, &record.modified})
        *word = qbswap(*word);
    // A 64-bit number in the other byte order also has its halves exchanged. A size of 5 is read
    // as sizeLow 0 and sizeHigh 0x05000000, and this turns it into sizeLow 5 and sizeHigh 0.
    const quint32 low = record.sizeLow;
    record.sizeLow = qbswap(record.sizeHigh);
    record.sizeHigh = qbswap(low);
    return record;
}

int swapItems(dynArray *items)
{
    dynArray turned;
    int error = memNewDynArrayOf<ItemRecord>(turned, memGetItemCount(*items));
    for (quint64 i = 0; !error && i < memGetItemCount(*items); ++i) {
        const ItemRecord record = swapped(*memItem<ItemRecord>(*items, i));
        error = memAppendItem(turned, &record);
    }
    *items = turned;
    // After an error, the array contains just the records turned so far, so the caller must not
    // use it.
    return error;
}

// For folders, the field for the file type contains a number whose byte order is unknown. So count the
// children again.
void countChildren(dynArray *items)
{
    // The index can be built once for the whole loop, since the loop changes neither IDs nor
    // parents.
    const ChildrenIndex index(*items);
    for (quint64 i = 0; i < memGetItemCount(*items); ++i) {
        ItemRecord record = *memItem<ItemRecord>(*items, i);
        if (record.isFolder()) {
            record.type = quint32(index.children(record.id).size());
            memSetItem(*items, i, &record);
        }
    }
}

enum class Order { Ascending, Mixed, Wrong };

Order orderOf(const dynArray &items)
{
    quint32 last = 0;
    Order order = Order::Ascending;
    memWalkDynArray(items, [&](quint64, const void *item) {
        const quint32 id = static_cast<const ItemRecord *>(item)->id;
        // 0 and the highest number aren't valid IDs. Duplicates are noticed only next to each
        // other: 5, 3, 5 is Mixed at first, but after sorting, 3, 5, 5 is Wrong. So orderOf must
        // be called again after sortItems.
        if (id == 0 || id == last || id == std::numeric_limits<quint32>::max())
            order = Order::Wrong;
        else if (id < last)
            order = Order::Mixed;
        last = id;
        return order != Order::Wrong;
    });
    return order;
}

void sortItems(dynArray *items)
{
    memQuickSort(*items, [](const void *a, const void *b) {
        const quint32 first = static_cast<const ItemRecord *>(a)->id;
        const quint32 second = static_cast<const ItemRecord *>(b)->id;
        // The IDs are compared instead of subtracted, because a difference of unsigned numbers
        // can't be negative and might not fit into an int.
        return first < second ? -1 : first > second;
    });
}
}

void countItems(const dynArray &items, dbmemCatBlock *block)
{
    quint64 folders = 0;
    for (quint64 i = 0; i < memGetItemCount(items); ++i)
        folders += memItem<ItemRecord>(items, i)->isFolder();
    block->mNumberOfFolders = folders;
    block->mNumberOfFiles = memGetItemCount(items) - folders;
}

int ItemSections::settleByteOrder()
{
    constexpr quint64 enoughToMeetAFolder = 1 << 20;
    if (!mayBeFlaggedWrongly(*m_header))
        return Result::Ok;
    dynArray items;
    // At most 1,048,576 records are read, to avoid loading a huge catalog for one flag. If there
    // is no folder with plain flags among them, the header's flag is kept.
    const quint64 count = qMin(m_header->block.mNumberOfItems(), enoughToMeetAFolder);
    const int error =
        memGetFileContentsMMIO(m_file, m_header->itemsStart(), count, sizeof(ItemRecord), items);
    if (!error && isFlaggedWrongly(*m_header, items))
        m_header->block.mMoreFlags &= ~CatalogFlag::BigEndianItems;
    return error;
}

int ItemSections::readItems(dynArray *items)
{
    dbmemCatBlock &block = m_header->block;
    int error = memGetFileContentsMMIO(
        m_file, m_header->itemsStart(), block.mNumberOfItems(), sizeof(ItemRecord), *items);
    if (error)
        return error;
    if (isFlaggedWrongly(*m_header, *items)) {
        // The records are usable as they were read, so itemsAsInFile stays true. Clearing the flag
        // also prevents countChildren below.
        block.mMoreFlags &= ~CatalogFlag::BigEndianItems;
        repaired = true;
    } else if (isFlaggedBigEndian(*m_header)) {
        itemsAsInFile = false;
        error = swapItems(items);
    }
    if (error)
        return error;

    // Items are found by binary search, so their IDs must be in ascending order.
    Order order = orderOf(*items);
    if (order == Order::Mixed) {
        itemsAsInFile = false;
        sortItems(items);
        order = orderOf(*items);
    }
    // This is still Mixed or Wrong only if an ID is invalid or occurs twice, and a binary search
    // would be unreliable then.
    if (order != Order::Ascending)
        return Result::DamagedChain;
    // The flag still describes the file here, although the records in memory have been turned.
    if (isFlaggedBigEndian(*m_header))
        countChildren(items);
    return Result::Ok;
}

int ItemSections::readChain(bool bigEndian, flexDynArray *names)
{
    const quint64 start = m_header->namesStart();
    return memGetFileContentsFlexMMIO(
        m_file, start, m_header->zoneStart() - start, *names, bigEndian, &namesAsInFile);
}

int ItemSections::readNames(flexDynArray *names)
{
    quint32 &flags = m_header->block.mMoreFlags;
    const bool utf8 = flags & CatalogFlag::Utf8;
    const bool current = m_header->block.mCatalogIs64;
    const bool bigEndian = !current && (flags & CatalogFlag::BigEndianFields);
    const int error = readChain(bigEndian, names);
    // Another attempt makes sense only for a chain whose positions don't fit. It is left out for
    // the current format, which has one byte order, and for UTF-8 names that are flagged as
    // little-endian.
    if (error != Result::BadPosition || current || (utf8 && !bigEndian))
        return error;

    // In some files, the flag for the byte order is wrong. The other order is used only if it fits perfectly.
    const int otherError = readChain(!bigEndian, names);
    // If the other order doesn't fit either, the error of the first attempt is returned, as it
    // belongs to the order that the header claims.
    if (otherError || memVerifyFlexDynArray(*names, nullptr, true) != 0)
        return error;
    // `flags` refers to the caller's header, so this corrects the order there as well.
    flags ^= CatalogFlag::BigEndianFields;
    repaired = true;
    return Result::Ok;
}
