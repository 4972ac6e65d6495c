#pragma once

#include "core/stores/flexstore.h"

// Builds a flexible store from its chain of records, which may arrive in pieces.
class FlexChainReader {
public:
    explicit FlexChainReader(bool bigEndian)
        : m_bigEndian(bigEndian)
    {
    }

    // Takes the whole records at the beginning; answers how many bytes they were.
    qsizetype read(QByteArrayView chain);
    // Moves the records to the store. `rest` is what read() has left over: less than a record's head is
    // ignored, more of it is a damaged chain.
    int finish(flexDynArray &store, QByteArrayView rest);
    bool inOrder() const { return m_inOrder; } // the store has the records as they came

private:
    bool m_bigEndian;
    bool m_inOrder = true;
    quint32 m_lastID = 0;
    SharedBlocks m_blocks;
};

// Records of one block with their heads in big-endian order.
QByteArray swappedHeads(const QByteArray &records);

// The same records in the order of their IDs; those of one ID stay in the order they had.
SharedBlocks sortedRecords(const SharedBlocks &blocks);
