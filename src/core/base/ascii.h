/*
 * ORs all bytes together, eight at a time, and tests the top bits once at the end, so empty text
 * counts as ASCII.
 */
#pragma once

#include <QByteArrayView>
#include <cstring>

inline bool isAscii(QByteArrayView text)
{
    constexpr quint64 highBits = 0x8080808080808080;
    const char *at = text.data(), *const end = at + text.size();
    quint64 seen = 0;
    for (; end - at >= qsizetype(sizeof seen); at += sizeof seen) {
        quint64 next;
        memcpy(&next, at, sizeof next);
        seen |= next;
    }
    for (; at < end; ++at)
        seen |= quint8(*at);
    return (seen & highBits) == 0;
}
