/*
 * Reports the IDs whose entries differ between two stores, by walking through both side by side as
 * in a merge. Both must be sorted by ID, and the visitor gets the IDs in ascending order until it
 * returns false. A store and its edited copy still share the blocks that weren't touched, and
 * these are skipped without comparing their bytes.
 */
#include "core/stores/flexstore.h"

#include <cstring>

namespace {
// Walks through the items or records of a store. Can skip whole blocks.
class Cursor {
public:
    explicit Cursor(const SharedBlocks &blocks)
        : m_blocks(blocks)
    {
        enter();
    }

    bool atEnd() const { return !m_block; }
    quint32 id() const { return number(0); }
    QByteArrayView entry() const { return {data(), size()}; }
    // Whether both are at the same place in the same memory, so that the rest of the block is equal.
    bool sharesRestWith(const Cursor &other) const
    {
        return m_block && m_block == other.m_block && m_place.offset == other.m_place.offset;
    }

    void skipBlock()
    {
        m_place = m_blocks.nextBlock(m_place);
        enter();
    }
    void next()
    {
        m_place.offset += size();
        // An entry never continues in the next block, so the offset meets the block's size
        // exactly.
        if (m_place.offset == m_block->bytes.size())
            skipBlock();
    }
    void skipID(quint32 id)
    {
        while (!atEnd() && this->id() == id)
            next();
    }

private:
    void enter() { m_block = m_blocks.atEnd(m_place) ? nullptr : &m_blocks.block(m_place); }
    const char *data() const { return m_block->bytes.constData() + m_place.offset; }
    quint32 number(qsizetype offset) const
    {
        quint32 value;
        memcpy(&value, data() + offset, sizeof value);
        return value;
    }
    qsizetype size() const
    {
        const qsizetype itemSize = m_blocks.itemSize();
        return itemSize > 0 ? itemSize : StoreBlock::recordHead + qsizetype(number(4));
    }

    const SharedBlocks &m_blocks;
    SharedBlocks::Place m_place;
    // Points into the store, which must therefore outlive the cursor and stay unchanged.
    const StoreBlock *m_block = nullptr;
};

// Moves both cursors past this ID.
bool sameEntries(Cursor &a, Cursor &b, quint32 id)
{
    bool same = true;
    while (same && !a.atEnd() && !b.atEnd() && a.id() == id && b.id() == id) {
        same = a.entry() == b.entry();
        a.next();
        b.next();
    }
    // One side may have more entries. If ID 7 occurs twice in `a` and once in `b`, the loop ends
    // with `a` still at 7, which counts as a difference. So does an ID that only one side has.
    same = same && (a.atEnd() || a.id() != id) && (b.atEnd() || b.id() != id);
    a.skipID(id);
    b.skipID(id);
    return same;
}

void walkDifferences(
    const SharedBlocks &before, const SharedBlocks &after, const std::function<bool(quint32)> &visitor)
{
    Cursor a(before);
    Cursor b(after);
    while (!a.atEnd() || !b.atEnd()) {
        if (a.sharesRestWith(b)) {
            a.skipBlock();
            b.skipBlock();
            continue;
        }
        const quint32 id = a.atEnd() ? b.id() : b.atEnd() ? a.id() : qMin(a.id(), b.id());
        // Both cursors have left the ID by the time the visitor is called, so no ID is reported
        // twice.
        if (!sameEntries(a, b, id) && !visitor(id))
            return;
    }
}
}

void memWalkDifferences(
    const dynArray &before, const dynArray &after, const std::function<bool(quint32 id)> &visitor)
{
    const auto hasIDs = [](const dynArray &array) {
        // An empty array passes with any item size, since none of its items are read. Items too
        // short for an ID end the function without a visit.
        return memGetItemCount(array) == 0 || memGetItemSize(array) >= sizeof(quint32);
    };
    const dynArray a = before, b = after; // copies, because the visitor may change the arrays
    if (hasIDs(a) && hasIDs(b))
        walkDifferences(a.blocks, b.blocks, visitor);
}

void memWalkDifferences(
    const flexDynArray &before, const flexDynArray &after, const std::function<bool(quint32 id)> &visitor)
{
    const flexDynArray a = before, b = after;
    walkDifferences(a.blocks, b.blocks, visitor);
}
