#pragma once

#include <QByteArray>
#include <QMap>
#include <functional>
#include <utility>

// Whose changes count if both sides have changed the same value.
enum class Newer { Mine, Theirs };

// Answers that for each item by its ID in `mine`, and for the catalog's own values by 0.
using NewerByItem = std::function<Newer(quint32 item)>;
inline Newer mineIsNewer(quint32)
{
    return Newer::Mine;
}

// All functions that merge prefer their argument `mine`. Pass them these two in place of `mine` and `theirs`.
template <typename Version>
std::pair<const Version &, const Version &> newerFirst(
    const Version &mine, const Version &theirs, Newer newer)
{
    return newer == Newer::Mine ? std::pair<const Version &, const Version &>(mine, theirs)
                                : std::pair<const Version &, const Version &>(theirs, mine);
}

// Returns `mine` if it was changed, otherwise `theirs`.
template <typename Value>
Value mergeValue(const Value &base, const Value &mine, const Value &theirs)
{
    return mine == base ? theirs : mine;
}

// Merges single bits, but treats the bits of each group as one value.
inline quint32 mergeFlags(
    quint32 base, quint32 mine, quint32 theirs, std::initializer_list<quint32> groups = {})
{
    quint32 changed = base ^ mine;
    for (quint32 group : groups) {
        if (changed & group)
            changed |= group;
    }
    return (theirs & ~changed) | (mine & changed);
}

// Merges values by their keys. Keys that were removed from `mine` are also removed from `theirs`.
template <typename Key>
QMap<Key, QByteArray> mergeMaps(
    const QMap<Key, QByteArray> &base, const QMap<Key, QByteArray> &mine, const QMap<Key, QByteArray> &theirs)
{
    QMap<Key, QByteArray> merged = theirs;
    for (auto value = base.begin(); value != base.end(); ++value) {
        if (!mine.contains(value.key()))
            merged.remove(value.key());
    }
    for (auto value = mine.begin(); value != mine.end(); ++value) {
        const auto old = base.find(value.key());
        if (old == base.end() || *old != *value)
            merged.insert(value.key(), *value);
    }
    return merged;
}
