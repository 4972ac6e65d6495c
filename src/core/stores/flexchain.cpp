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

// Swaps the bytes of the three numbers in each header. `lengthFirst` says whether the length is in our byte
// order before or after that.
void swapHeads(QByteArray &records, bool lengthFirst)
{
    char *const data = records.data();
    for (qsizetype record = 0; record < records.size();) {
        quint32 head[3];
        memcpy(head, data + record, sizeof head);
        const quint32 length = lengthFirst ? head[1] : qbswap(head[1]);
        for (quint32 &word : head)
            word = qbswap(word);
        memcpy(data + record, head, sizeof head);
        record += linkHeadSize + qsizetype(length);
    }
}
}

qsizetype FlexChainReader::read(QByteArrayView chain)
{
    qsizetype block = 0;
    qsizetype record = 0;
    const auto take = [&] {
        QByteArray bytes(chain.data() + block, record - block);
        if (m_bigEndian)
            swapHeads(bytes, false);
        m_blocks.appendBlock(std::move(bytes));
        block = record;
    };
    while (chain.size() - record >= linkHeadSize) {
        const quint32 id = number(chain.data() + record, m_bigEndian);
        const qsizetype size = linkHeadSize + qsizetype(number(chain.data() + record + 4, m_bigEndian));
        if (size > chain.size() - record)
            break;
        if (record > block && record + size - block > blockSize)
            take();
        m_inOrder = m_inOrder && id >= m_lastID;
        m_lastID = id;
        record += size;
    }
    if (record > block)
        take();
    return record;
}

int FlexChainReader::finish(flexDynArray &store, QByteArrayView rest)
{
    store = flexDynArray();
    if (rest.size() >= linkHeadSize)
        return Result::BadPosition;
    store.blocks = m_inOrder ? m_blocks : sortedRecords(m_blocks);
    store.capacity = qMax(store.blocks.size(), quint64(1));
    m_blocks.clear();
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
        chain.append(bigEndian ? swappedHeads(records) : records);
    }
    return chain;
}

int memNewFlexFromChain(flexDynArray &store, QByteArrayView chain, bool bigEndian)
{
    try {
        FlexChainReader reader(bigEndian);
        const qsizetype taken = reader.read(chain);
        return reader.finish(store, chain.sliced(taken));
    } catch (const std::bad_alloc &) {
        store = flexDynArray();
        return Result::StoreOutOfMemory;
    }
}
