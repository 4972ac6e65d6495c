/*
 * Finds IDs and split points inside one block and maintains the index for that. Every change of
 * the bytes must be followed by a call of index, because lowerBound relies on firstID, lastID and
 * runs. Items are found by multiplication; records have different lengths, so they are found
 * through runs.
 */
#include "core/stores/storeblock.h"

#include <algorithm>
#include <cstring>

namespace {
quint32 number(const char *bytes)
{
    // An entry can begin at any address, so its numbers are copied out instead of being read
    // through a cast pointer.
    quint32 value;
    memcpy(&value, bytes, sizeof value);
    return value;
}

qsizetype recordSize(const char *record)
{
    return StoreBlock::recordHead + qsizetype(number(record + 4));
}

// Finds the first position with this ID or a higher one, if it is between the first position and the last.
// IDs are mostly consecutive, so the search begins where the ID would be in that case, and then widens.
template <typename IDAt>
qsizetype search(qsizetype count, quint32 firstID, quint32 lastID, quint32 id, IDAt idAt)
{
    // Position 0 is ruled out and the last position is a possible answer, because lowerBound has
    // already handled IDs up to firstID and above lastID. For the same reason, the divisor below
    // can't be 0.
    qsizetype low = 1;
    qsizetype high = count - 1;
    // With the IDs 10 to 19 in 10 positions, ID 14 gives 4 * 9 / 9 = 4, a hit at once.
    qsizetype probe = qsizetype(quint64(id - firstID) * quint64(count - 1) / (lastID - firstID));
    probe = qBound(low, probe, high);
    for (qsizetype step = 1; low < high; step *= 2) {
        const quint32 found = idAt(probe);
        if (found == id)
            return probe;
        if (found < id) {
            low = probe + 1;
            probe = qMin(low + step - 1, low + (high - low) / 2);
        } else {
            high = probe;
            probe = qMax(high - step, low + (high - low) / 2);
        }
    }
    return low;
}
}

qsizetype StoreBlock::lowerBound(quint32 id, quint32 itemSize) const
{
    if (id <= firstID)
        return 0;
    if (id > lastID)
        return bytes.size();
    const char *data = bytes.constData();
    if (itemSize > 0) {
        const auto idAt = [&](qsizetype i) { return number(data + i * itemSize); };
        return search(bytes.size() / itemSize, firstID, lastID, id, idAt) * itemSize;
    }
    const auto idAt = [&](qsizetype i) { return number(data + runs[size_t(i)]); };
    return runs[size_t(search(qsizetype(runs.size()), firstID, lastID, id, idAt))];
}

qsizetype StoreBlock::middle(quint32 itemSize) const
{
    const qsizetype size = bytes.size();
    if (itemSize > 0)
        return size / itemSize / 2 * itemSize;
    qsizetype last = 0;
    qsizetype record = recordSize(bytes.constData());
    while (record < size / 2) {
        last = record;
        record += recordSize(bytes.constData() + record);
    }
    // With records of 20, 20 and 60 bytes, the walk stops at 100, which is the end, so the result
    // is 40. A single record gives 0: there is nowhere to split.
    return record < size ? record : last;
}

void StoreBlock::index(quint32 itemSize, qsizetype at, qsizetype removed, qsizetype added)
{
    if (itemSize == 0) {
        indexRuns(at, removed, added);
    } else if (itemSize >= sizeof(quint32)) {
        firstID = number(bytes.constData());
        lastID = number(bytes.constData() + bytes.size() - itemSize);
    }
}

// Example: records of 20 bytes with the IDs 5, 5 and 7 have the runs 0 and 40. After another 5 is
// inserted at 40, the run 40 is dropped, the scan passes over the new record and finds 7 at 60, so
// the runs become 0 and 60.
void StoreBlock::indexRuns(qsizetype at, qsizetype removed, qsizetype added)
{
    const char *data = bytes.constData();
    const auto from = std::lower_bound(runs.begin(), runs.end(), at);
    const auto to = std::upper_bound(from, runs.end(), at + removed);
    std::for_each(to, runs.end(), [&](quint16 &run) { run = quint16(run + added - removed); });

    quint16 starts[ordinarySize / recordHead + 1];
    size_t count = 0;
    bool first = from == runs.begin();
    // The records between the last remaining run and `at` have that run's ID.
    quint32 id = first ? 0 : number(data + *(from - 1));
    // Also checks the record after the change, because it may now begin a run, or no longer does.
    for (qsizetype record = at; record <= at + added && record < bytes.size();) {
        const quint32 next = number(data + record);
        if (first || next != id)
            starts[count++] = quint16(record);
        first = false;
        id = next;
        record += recordSize(data + record);
    }
    runs.insert(runs.erase(from, to), starts, starts + count);
    firstID = number(data);
    lastID = number(data + runs.back());
}
