/*
 * Converts between a chain, which is one run of records, and a store that holds them in blocks,
 * sorted by ID and with little-endian headers. Reading takes the chain part by part, cuts each
 * part after its last whole record, swaps big-endian headers and sorts the records only if an ID
 * was out of order. Writing joins the blocks again and swaps the headers if asked.
 */
#include "core/stores/flexchain.h"

#include "core/base/results.h"

#include <QtEndian>
#include <algorithm>
#include <cstring>
#include <new>

namespace {
constexpr qsizetype linkHeadSize = StoreBlock::recordHead;
constexpr qsizetype blockSize = StoreBlock::ordinarySize;

quint32 number(const char *bytes, bool bigEndian)
{
    return bigEndian ? qFromBigEndian<quint32>(bytes) : qFromLittleEndian<quint32>(bytes);
}

// Adds in 64 bits, because a length near the 32-bit limit would wrap around with the header and
// look tiny.
quint64 recordSize(const char *record, bool bigEndian)
{
    return quint64(linkHeadSize) + number(record + 4, bigEndian);
}

// Carried from one part of a chain to the next, so that a step down between two parts is noticed
// too.
struct ChainOrder {
    bool isSorted = true;
    quint32 lastID = 0;
};

// Returns how many bytes the whole records at the beginning take.
qsizetype wholeRecords(QByteArrayView bytes, bool bigEndian, ChainOrder &order)
{
    qsizetype end = 0;
    while (bytes.size() - end >= linkHeadSize) {
        const char *record = bytes.data() + end;
        const quint64 size = recordSize(record, bigEndian);
        // The record goes on beyond this part. The caller asks for it again from its beginning.
        if (size > quint64(bytes.size() - end))
            break;
        const quint32 id = number(record, bigEndian);
        // Equal IDs count as sorted: 3, 3, 7 is in order, but 3, 7, 5 is not.
        order.isSorted = order.isSorted && id >= order.lastID;
        order.lastID = id;
        end += qsizetype(size);
    }
    return end;
}

// Swaps the bytes of the three numbers in each header. `lengthFirst` says whether the length is in our byte
// order before or after that.
void swapHeads(QByteArray &records, bool lengthFirst)
{
    char *const data = records.data();
    for (qsizetype record = 0; record < records.size();) {
        quint32 head[3];
        // Data of any length can precede a header, so it may be unaligned and is copied out and
        // back.
        memcpy(head, data + record, sizeof head);
        // The length leads to the next header, so a wrong byte order here would send the loop to a
        // wrong place.
        const quint32 length = lengthFirst ? head[1] : qbswap(head[1]);
        for (quint32 &word : head)
            word = qbswap(word);
        memcpy(data + record, head, sizeof head);
        record += linkHeadSize + qsizetype(length);
    }
}
}

// On failure, the store is left empty, as it is only filled at the end. Lack of memory is thrown
// to the caller.
int readFlexChain(
    flexDynArray &store, quint64 length, bool bigEndian, const ChainSource &partOfChain, bool *isSame)
{
    store = flexDynArray();
    SharedBlocks blocks;
    ChainOrder order;
    quint64 done = 0;
    for (quint64 size = blockSize; length - done >= quint64(linkHeadSize);) { // a shorter rest is ignored
        QByteArrayView part;
        if (const int error = partOfChain(done, qMin(size, length - done), &part))
            return error;
        const qsizetype whole = wholeRecords(part, bigEndian, order);
        // A record that is longer than a block gets its own.
        size = whole > 0 ? quint64(blockSize) : recordSize(part.data(), bigEndian);
        // No whole record fitted. If the rest of the chain is long enough, the next round asks for
        // the same offset with the size of this record; otherwise the chain is broken.
        if (whole == 0 && size > length - done)
            return Result::BadPosition;
        done += quint64(whole);
        QByteArray block = part.first(whole).toByteArray();
        if (bigEndian)
            swapHeads(block, false);
        blocks.appendBlock(std::move(block));
    }
    if (isSame)
        *isSame = !bigEndian && order.isSorted && done == length;
    store.blocks = order.isSorted ? blocks : sortedRecords(blocks);
    // Counted in bytes here, and at least 1 even for an empty chain.
    store.capacity = qMax(store.blocks.size(), quint64(1));
    return Result::Ok;
}

QByteArray swappedHeads(const QByteArray &records)
{
    QByteArray swapped = records;
    swapHeads(swapped, true);
    return swapped;
}

SharedBlocks sortedRecords(const SharedBlocks &blocks)
{
    flexDynArray source;
    source.blocks = blocks;
    std::vector<flexRecord> records(source.begin(), source.end());
    // Records with equal IDs keep their order, which a plain sort wouldn't promise.
    std::stable_sort(
        records.begin(), records.end(), [](const flexRecord &a, const flexRecord &b) { return a.id < b.id; });
    flexDynArray sorted;
    for (const flexRecord &record : records)
        memAddFlexDataAtEnd(sorted, record.id, record.field, quint64(record.data.size()), record.data.data());
    return sorted.blocks;
}

QByteArray memFlexChain(const flexDynArray &store, bool bigEndian)
{
    QByteArray chain;
    chain.reserve(qsizetype(memGetFlexCount(store)));
    const SharedBlocks &blocks = store.blocks;
    for (auto place = blocks.begin(); !blocks.atEnd(place); place = blocks.nextBlock(place)) {
        const QByteArray &records = blocks.block(place).bytes;
        // Blocks can be swapped one by one because each begins with a header and holds whole
        // records.
        chain.append(bigEndian ? swappedHeads(records) : records);
    }
    return chain;
}

int memNewFlexFromChain(flexDynArray &store, QByteArrayView chain, bool bigEndian)
{
    const auto partOfChain = [chain](quint64 offset, quint64 size, QByteArrayView *bytes) {
        *bytes = chain.sliced(qsizetype(offset), qsizetype(size));
        return Result::Ok;
    };
    try {
        return readFlexChain(store, quint64(chain.size()), bigEndian, partOfChain);
    } catch (const std::bad_alloc &) {
        store = flexDynArray();
        return Result::StoreOutOfMemory;
    }
}
