/*
 * Holds a long sequence of bytes as blocks, which are collected in groups, so an edit touches one
 * block rather than everything. Groups and the list of groups both keep running end offsets and
 * last IDs, and lookups by offset or ID search first the groups, then the blocks of one group.
 * Copies share all levels; before a change, writable() duplicates just the shared parts on the way
 * to the block. After a change, the group has to be refreshed before the list of groups, because
 * the outer numbers are computed from the inner ones.
 */
#include "core/stores/sharedblocks.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <limits>

namespace {
constexpr size_t groupLimit = 64;

// Makes sure that nobody else uses the object, copying it if necessary. Copying a group duplicates
// its pointers and index, but not the bytes of its blocks.
template <typename T>
T *writable(QExplicitlySharedDataPointer<T> &shared)
{
    if (!shared)
        shared.reset(new T);
    else if (shared->ref.loadAcquire() != 1) // acquire: the thread that released it has finished reading
        shared.reset(new T(*shared));
    return shared.data();
}

// The index of the first number that isn't lower than `sought`. The code has no branches that depend on the
// numbers, so the processor can begin the next lookup before this one is done.
template <typename Number>
size_t firstNotBelow(const std::vector<Number> &numbers, Number sought)
{
    const Number *first = numbers.data();
    size_t count = numbers.size();
    while (count > 1) {
        const size_t half = count / 2;
        first = first[half - 1] < sought ? first + half : first;
        count -= half;
    }
    return size_t(first - numbers.data()) + size_t(count == 1 && *first < sought);
}

// Uses std::less because `<` has no specified result for pointers into unrelated arrays.
bool liesIn(QByteArrayView part, const QByteArray &bytes)
{
    const std::less<const char *> before;
    return !part.isEmpty() && !before(part.data(), bytes.constData())
        && before(part.data(), bytes.constData() + bytes.size());
}
}

// Recomputes the index from part `from` on; the entries before it must be correct. With sizes 100,
// 50 and 70, the ends are 100, 150 and 220. If the second part grows to 60, refresh(1) continues
// from 100 and gets 160 and 230.
template <typename Part>
void SharedParts<Part>::refresh(size_t from)
{
    ends.resize(parts.size());
    lastIDs.resize(parts.size());
    quint64 end = startOf(from);
    for (size_t i = from; i < parts.size(); ++i) {
        end += parts[i]->size();
        ends[i] = end;
        lastIDs[i] = parts[i]->lastID;
    }
    lastID = parts.empty() ? 0 : lastIDs.back();
}

SharedBlocks::Place SharedBlocks::nextBlock(const Place &place) const
{
    if (place.block + 1 < m_groups->parts[place.group]->parts.size())
        return {place.group, place.block + 1, 0};
    return {place.group + 1, 0, 0};
}

// The same bytes may be divided differently, so each step compares up to the nearer block border.
// Blocks of 100 and 50 bytes against 60 and 90 are compared in pieces of 60, 40 and 50.
bool SharedBlocks::hasBytesOf(const SharedBlocks &other) const
{
    if (size() != other.size())
        return false;
    for (quint64 offset = 0; offset < size();) {
        const Place here = placeOf(offset), there = other.placeOf(offset);
        const auto mine = QByteArrayView(block(here).bytes).sliced(here.offset);
        const auto theirs = QByteArrayView(other.block(there).bytes).sliced(there.offset);
        const qsizetype length = qMin(mine.size(), theirs.size());
        if (mine.first(length) != theirs.first(length))
            return false;
        offset += quint64(length);
    }
    return true;
}

SharedBlocks::Place SharedBlocks::placeOf(quint64 offset) const
{
    if (offset >= size())
        return {m_groups ? m_groups->parts.size() : 0, 0, 0};
    // Ends are exclusive, hence the + 1. With ends 100 and 150, offset 100 is the first byte of
    // the second block; searching for 100 itself would find the first block.
    const size_t group = firstNotBelow(m_groups->ends, offset + 1);
    const Group &blocks = *m_groups->parts[group];
    offset -= m_groups->startOf(group);
    const size_t block = firstNotBelow(blocks.ends, offset + 1);
    return {group, block, qsizetype(offset - blocks.startOf(block))};
}

SharedBlocks::Place SharedBlocks::lowerBound(quint32 id) const
{
    if (!m_groups)
        return {};
    const size_t group = firstNotBelow(m_groups->lastIDs, id);
    if (group == m_groups->parts.size())
        return {group, 0, 0};
    const Group &blocks = *m_groups->parts[group];
    // The index can only be past the last block if the IDs aren't sorted.
    const size_t block = qMin(firstNotBelow(blocks.lastIDs, id), blocks.parts.size() - 1);
    const qsizetype offset = blocks.parts[block]->lowerBound(id, m_itemSize);
    const Place place = {group, block, offset};
    return offset < blocks.parts[block]->bytes.size() ? place : nextBlock(place);
}

quint64 SharedBlocks::offsetOf(const Place &place) const
{
    if (atEnd(place))
        return size();
    return m_groups->startOf(place.group) + m_groups->parts[place.group]->startOf(place.block)
        + quint64(place.offset);
}

// A place at the start of a block is also the end of the block before it. Choosing that end lets
// new records fill the earlier block instead of shifting all bytes of the later one.
SharedBlocks::Place SharedBlocks::insertionPlace(const Place &place) const
{
    if (place.offset > 0 || (place.group == 0 && place.block == 0))
        return place;
    Place before = place;
    if (before.block == 0)
        before.block = m_groups->parts[--before.group]->parts.size();
    --before.block;
    before.offset = block(before).bytes.size();
    return before;
}

SharedBlocks::Place SharedBlocks::end() const
{
    return m_groups ? insertionPlace({m_groups->parts.size(), 0, 0}) : Place();
}

// Arrays of single bytes are kept in one block, because their users need all bytes in one piece.
qsizetype SharedBlocks::blockLimit() const
{
    return m_itemSize == 1 ? std::numeric_limits<qsizetype>::max() : StoreBlock::ordinarySize;
}

SharedBlocks::Block SharedBlocks::newBlock(QByteArray bytes) const
{
    Block block(new StoreBlock);
    block->bytes = std::move(bytes);
    block->index(m_itemSize, 0, 0, block->bytes.size());
    return block;
}

SharedBlocks::Block &SharedBlocks::writableSlot(const Place &place)
{
    // Goes from the outside in: copying the outer list adds a reference to each group, so a group
    // can only be judged unshared afterwards. The block itself may still be shared, so callers
    // either replace the pointer or check its count.
    return writable(writable(m_groups)->parts[place.group])->parts[place.block];
}

void SharedBlocks::refresh(const Place &place)
{
    m_groups->parts[place.group]->refresh(place.block);
    m_groups->refresh(place.group);
}

void SharedBlocks::splice(const Place &place, qsizetype removed, QByteArrayView head, QByteArrayView data)
{
    Block &slot = writableSlot(place);
    const qsizetype added = head.size() + data.size();
    const qsizetype oldSize = slot->bytes.size();
    const qsizetype size = oldSize - removed + added;
    const qsizetype behind = place.offset + removed;
    if (slot->ref.loadAcquire() == 1 && slot->bytes.capacity() >= size) {
        // The array must have the larger of both sizes while the tail moves. Replacing 2 bytes at
        // offset 4 of 10 with 5 bytes grows it to 13 first, then moves 4 bytes from 6 to 9. When
        // shrinking, cutting first would lose the tail.
        slot->bytes.resize(qMax(size, oldSize));
        char *at = slot->bytes.data() + place.offset;
        memmove(at + added, at + removed, size_t(oldSize - behind));
        std::copy(head.begin(), head.end(), at);
        std::copy(data.begin(), data.end(), at + head.size());
        slot->bytes.resize(size);
    } else {
        const QByteArrayView old = slot->bytes;
        Block changed(new StoreBlock);
        // Leave plenty of room only when adding at the end. Scattered edits affect all blocks, and their
        // spare room would add up.
        const qsizetype spare = behind == oldSize ? size / 2 : size / 32;
        // At the end, 1,000 bytes get room for 1,500, elsewhere for 1,031, unless the block limit
        // is lower.
        changed->bytes.reserve(qMax(size, qMin(size + spare, blockLimit())));
        changed->bytes.append(old.first(place.offset)).append(head).append(data).append(old.sliced(behind));
        // index() is told only about the changed range, so it needs the old runs here, just as
        // after an edit in place.
        changed->runs = slot->runs;
        slot = changed;
    }
    // refresh() reads the block's size and last ID, so the block has to be indexed first.
    slot->index(m_itemSize, place.offset, removed, added);
    refresh(place);
}

// Each turn finishes with a splice or a new block, or splits the block and tries again with the
// place in its new position. `place` is ignored while the store is empty, because there is no
// block to edit.
void SharedBlocks::replace(Place place, qsizetype removed, QByteArrayView head, QByteArrayView data)
{
    if (size() == 0) {
        QByteArray bytes;
        bytes.reserve(head.size() + data.size());
        appendBlock(newBlock(bytes.append(head).append(data)));
        return;
    }
    QByteArray kept;
    // The data may come from the very block that is about to be moved or released, so it is copied
    // first.
    if (liesIn(data, block(place).bytes)) {
        kept = data.toByteArray();
        data = kept;
    }
    const qsizetype added = head.size() + data.size();
    for (;;) {
        const qsizetype whole = block(place).bytes.size();
        // A record that fills its block alone may be replaced by one of any size, even above the
        // limit.
        if (whole - removed + added <= blockLimit() || removed == whole)
            return splice(place, removed, head, data);
        if (removed == 0 && (place.offset == 0 || place.offset == whole)) {
            QByteArray bytes;
            bytes.reserve(added);
            const Place next = {place.group, place.block + (place.offset == 0 ? 0 : 1), 0};
            return insertBlock(next, newBlock(bytes.append(head).append(data)));
        }
        // A large record gets its own block. Otherwise, the full block is split in half.
        const qsizetype beside = place.offset > 0 ? place.offset : removed;
        // To replace a large record in the middle, the first cut falls in front of it and the next
        // one behind it. It is then alone in its block and can be spliced. For an insertion, one
        // cut is enough, since the place is then at a block border.
        place = split(place, added > blockLimit() / 2 ? beside : block(place).middle(m_itemSize));
    }
}

// Splits a block in two. Returns the new position of `place`.
SharedBlocks::Place SharedBlocks::split(const Place &place, qsizetype cut)
{
    const QByteArrayView whole = block(place).bytes;
    // Both halves are copied before the slot is overwritten, because that may free the bytes
    // behind `whole`.
    const Block left = newBlock(whole.first(cut).toByteArray());
    const Block right = newBlock(whole.sliced(cut).toByteArray());
    writableSlot(place) = left;
    refresh(place);
    insertBlock({place.group, place.block + 1, 0}, right);
    const Place moved = place.offset < cut ? place : Place{place.group, place.block + 1, place.offset - cut};
    const size_t blocks = m_groups->parts[place.group]->parts.size();
    // Inserting the right half may have split the group too. If 32 of 65 blocks stayed, block 40
    // is now block 8 of the next group.
    return moved.block < blocks ? moved : Place{moved.group + 1, moved.block - blocks, moved.offset};
}

void SharedBlocks::insertBlock(const Place &place, const Block &block)
{
    auto *groups = writable(m_groups);
    Group *group = writable(groups->parts[place.group]);
    auto &blocks = group->parts;
    blocks.insert(blocks.begin() + qptrdiff(place.block), block);
    if (blocks.size() > groupLimit) {
        // If blocks arrive in order, leave full groups behind.
        const bool atEnd = place.group + 1 == groups->parts.size() && place.block + 1 == blocks.size();
        const auto cut = blocks.begin() + qptrdiff(atEnd ? groupLimit : blocks.size() / 2);
        QExplicitlySharedDataPointer<Group> second(new Group);
        second->parts.assign(cut, blocks.end());
        second->refresh(0);
        groups->parts.insert(groups->parts.begin() + qptrdiff(place.group) + 1, second);
        blocks.erase(cut, blocks.end());
    }
    // `group` and `blocks` are still valid, since inserting a group moves only the pointers in the
    // list. The new block may have gone to the second group, so the index is limited to what is
    // left here.
    groups->parts[place.group]->refresh(qMin(place.block, blocks.size() - 1));
    groups->refresh(place.group);
}

void SharedBlocks::appendBlock(const Block &block)
{
    auto *groups = writable(m_groups);
    if (groups->parts.empty())
        groups->parts.emplace_back(new Group);
    const size_t last = groups->parts.size() - 1;
    insertBlock({last, groups->parts[last]->parts.size(), 0}, block);
}

void SharedBlocks::appendBlock(QByteArray bytes)
{
    if (!bytes.isEmpty())
        appendBlock(newBlock(std::move(bytes)));
}

void SharedBlocks::appendBlocks(const SharedBlocks &other)
{
    // Holds on to the old state, so a store can be appended to itself without the loop chasing its
    // own end. The blocks are shared, not copied.
    const SharedBlocks source = other;
    for (Place place = source.begin(); !source.atEnd(place); place = source.nextBlock(place))
        appendBlock(source.m_groups->parts[place.group]->parts[place.block]);
}

void SharedBlocks::eraseBlock(const Place &place)
{
    auto *groups = writable(m_groups);
    Group *group = writable(groups->parts[place.group]);
    group->parts.erase(group->parts.begin() + qptrdiff(place.block));
    group->refresh(place.block);
    // Empty groups are dropped, because nextBlock() and insertionPlace() expect a block in every
    // group.
    if (group->parts.empty())
        groups->parts.erase(groups->parts.begin() + qptrdiff(place.group));
    groups->refresh(place.group);
}

// The bytes behind a gap move up, so the next ones to delete are again at `start`, but the place
// has to be looked up anew. Removing 80 bytes at offset 60 from blocks of 100 and 50 takes 40 from
// each and leaves 60 and 10. The range must not reach past the end.
void SharedBlocks::remove(Place place, quint64 length)
{
    const quint64 start = offsetOf(place);
    while (length > 0) {
        place = placeOf(start);
        const qsizetype whole = block(place).bytes.size();
        const qsizetype here = qsizetype(qMin(length, quint64(whole - place.offset)));
        if (here == whole)
            eraseBlock(place);
        else
            splice(place, here, {}, {});
        length -= quint64(here);
    }
    if (start > 0)
        joinNeighbours(placeOf(start - 1));
}

// Combines neighboring blocks that are nearly empty after deletions.
void SharedBlocks::joinNeighbours(const Place &place)
{
    const Place next = {place.group, place.block + 1, 0};
    if (next.block >= m_groups->parts[place.group]->parts.size())
        return;
    const QByteArrayView first = block(place).bytes;
    const QByteArrayView second = block(next).bytes;
    // Joining only up to half the usual size leaves room, so the next insertion doesn't split the
    // block right away.
    if (first.size() + second.size() > StoreBlock::ordinarySize / 2)
        return;
    QByteArray joined;
    joined.reserve(first.size() + second.size());
    writableSlot(place) = newBlock(joined.append(first).append(second));
    eraseBlock(next);
    // eraseBlock() refreshed the index only from `next` on, so the entry of the joined block is
    // still the old one.
    refresh(place);
}

void SharedBlocks::squeeze()
{
    const Place last = end();
    if (size() == 0 || block(last).bytes.capacity() == block(last).bytes.size())
        return;
    // Only the last block is trimmed, as appending leaves the most spare room there. Size and IDs
    // stay the same, so the index needs no refresh.
    writableSlot(last) = newBlock(QByteArrayView(block(last).bytes).toByteArray());
}
