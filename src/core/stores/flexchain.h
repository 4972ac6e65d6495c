#pragma once

#include "core/stores/flexstore.h"

#include <functional>

// Returns a part of a chain of records. The bytes must be valid until the next call.
using ChainSource = std::function<int(quint64 offset, quint64 size, QByteArrayView *bytes)>;
// Builds a flexDynArray from such a chain. `isSame` tells whether the store has the same bytes.
int readFlexChain(flexDynArray &store, quint64 length, bool bigEndian, const ChainSource &partOfChain,
    bool *isSame = nullptr);

// Converts the headers of one block's records to big-endian.
QByteArray swappedHeads(const QByteArray &records);

// Sorts records by ID. Records with the same ID keep their order.
SharedBlocks sortedRecords(const SharedBlocks &blocks);
