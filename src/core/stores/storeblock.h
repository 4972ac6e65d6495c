#pragma once

#include <QByteArray>
#include <QSharedData>
#include <vector>

// One piece of a record store: whole items of one size, or whole records of a flexible store (item size 0),
// each with a head of three numbers: ID, length, field type. Blocks are shared between the copies of a store;
// only one that nobody else holds is ever written to.
struct StoreBlock : QSharedData {
    static constexpr qsizetype recordHead = 12;
    static constexpr qsizetype ordinarySize = 65536; // offsets fit into 16 bits; more only for a single entry

    StoreBlock() = default;
    Q_DISABLE_COPY(StoreBlock) // or two blocks would share their bytes unseen

    QByteArray bytes;
    std::vector<quint16> runs; // flexible stores: where each record ID begins
    quint32 firstID = 0;
    quint32 lastID = 0;

    quint64 size() const { return quint64(bytes.size()); }
    // Offset of the first item or record whose ID is not below the given one (of several equal items: any);
    // the size when there is none.
    qsizetype lowerBound(quint32 id, quint32 itemSize) const;
    // The place nearest to the middle where a block of several items or records can be cut.
    qsizetype middle(quint32 itemSize) const;
    // Brings runs and IDs up to date after `removed` bytes were replaced with `added` ones.
    void index(quint32 itemSize, qsizetype at, qsizetype removed, qsizetype added);

private:
    void indexRuns(qsizetype at, qsizetype removed, qsizetype added);
};
