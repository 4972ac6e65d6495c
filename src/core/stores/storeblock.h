#pragma once

#include <QByteArray>
#include <QSharedData>
#include <vector>

// A block of items of one size, or of records of any length (item size 0). A record begins with three
// numbers: ID, length and field type. Copies of a store share their blocks. A shared block is never
// changed. Only a block with a single entry can be larger than `ordinarySize`.
struct StoreBlock : QSharedData {
    static constexpr qsizetype recordHead = 12;
    static constexpr qsizetype ordinarySize = 65536; // offsets must fit into 16 bits

    StoreBlock() = default;
    Q_DISABLE_COPY(StoreBlock) // a copied block would share its bytes without our noticing

    QByteArray bytes;
    std::vector<quint16> runs; // for records: where each ID begins
    quint32 firstID = 0;
    quint32 lastID = 0;

    quint64 size() const { return quint64(bytes.size()); }
    // The offset of the first item or record with this ID or a higher one, or the block's size if there is
    // none. If several items have the ID, it can be any of them.
    qsizetype lowerBound(quint32 id, quint32 itemSize) const;
    // The best place to split the block: between two items or records, as close to the middle as possible.
    qsizetype middle(quint32 itemSize) const;
    // Updates `runs` and the IDs after `removed` bytes at `at` were replaced with `added` bytes.
    void index(quint32 itemSize, qsizetype at, qsizetype removed, qsizetype added);

private:
    void indexRuns(qsizetype at, qsizetype removed, qsizetype added);
};
