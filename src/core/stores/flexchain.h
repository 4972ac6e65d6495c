#pragma once

#include "core/stores/flexstore.h"

// Builds a flexDynArray from the chain of records in a file. The chain can arrive in pieces.
class FlexChainReader {
public:
    explicit FlexChainReader(bool bigEndian)
        : m_bigEndian(bigEndian)
    {
    }

    // Reads all complete records at the beginning of `chain`. Returns how many bytes they took.
    qsizetype read(QByteArrayView chain);
    // Moves the records to the store. Pass the bytes that read() didn't use as `rest`. If they are shorter
    // than a record's header, they are ignored; otherwise the chain is damaged.
    int finish(flexDynArray &store, QByteArrayView rest);
    bool inOrder() const { return m_inOrder; } // true if the records were already sorted by ID

private:
    bool m_bigEndian;
    bool m_inOrder = true;
    quint32 m_lastID = 0;
    SharedBlocks m_blocks;
};

// Converts the headers of one block's records to big-endian.
QByteArray swappedHeads(const QByteArray &records);

// Sorts records by ID. Records with the same ID keep their order.
SharedBlocks sortedRecords(const SharedBlocks &blocks);
