#include "search/text/textpattern.h"

#include <cstring>

namespace {
// Sixteen bytes, which most processors can compare at once.
using Bytes = quint8 __attribute__((vector_size(16)));
constexpr qsizetype step = sizeof(Bytes);

// One byte of the pattern. Before comparing, `caseBit` is set in the text's byte, which makes letters lower
// case.
struct Probe {
    quint8 byte;
    quint8 caseBit;

    explicit Probe(char c)
        : byte(quint8(c))
        , caseBit(c >= 'a' && c <= 'z' ? 0x20 : 0)
    {
    }
    bool operator==(char c) const { return (quint8(c) | caseBit) == byte; }
};

bool standsAt(const char *text, QByteArrayView pattern)
{
    for (char c : pattern) {
        if (Probe(c) != *text++)
            return false;
    }
    return true;
}

// Finds positions where the first and last byte of the pattern match. Their bytes in the result have all bits
// set.
Bytes candidates(const char *text, qsizetype distance, Probe first, Probe last)
{
    Bytes beginnings, ends;
    memcpy(&beginnings, text, sizeof beginnings);
    memcpy(&ends, text + distance, sizeof ends);
    return Bytes(((beginnings | first.caseBit) == first.byte) & ((ends | last.caseBit) == last.byte));
}

bool isAnySet(Bytes bytes)
{
    quint64 halves[2];
    memcpy(halves, &bytes, sizeof halves);
    return (halves[0] | halves[1]) != 0;
}
}

qsizetype findAscii(QByteArrayView text, QByteArrayView pattern, qsizetype from)
{
    const char *const begin = text.data();
    const qsizetype distance = pattern.size() - 1;
    const qsizetype places = text.size() - distance;
    const Probe first(pattern.front()), last(pattern.back());
    const auto fitsAt = [&](qsizetype at) {
        return first == begin[at] && last == begin[at + distance] && standsAt(begin + at, pattern);
    };
    qsizetype at = from;
    for (; at + step <= places; at += step) {
        if (!isAnySet(candidates(begin + at, distance, first, last)))
            continue;
        for (qsizetype i = at; i < at + step; ++i) {
            if (fitsAt(i))
                return i;
        }
    }
    for (; at < places; ++at) {
        if (fitsAt(at))
            return at;
    }
    return -1;
}
