/*
 * Looks up where an attribute lies in a companion file, from the file's first bytes alone.
 * findInAppleDouble() gets the resource fork and the Finder information from the table of entries,
 * and other names from the list behind the Finder information. Reads go through bounds checks, so
 * a file that is cut off gives "not found" or zeros.
 */
#include "platform/files/appledouble.h"

#include <QtEndian>

namespace platform {

// Reads a number at an offset; 0 after the end.
template <typename T>
static T number(QByteArrayView bytes, quint64 offset)
{
    const quint64 size = bytes.size();
    // Comparing the offset first keeps the subtraction from wrapping, as offset + sizeof(T) could.
    return offset <= size && size - offset >= sizeof(T) ? qFromBigEndian<T>(bytes.data() + offset) : T(0);
}

static std::optional<AppleDoublePart> findEntry(QByteArrayView head, quint32 kind)
{
    constexpr quint32 magic = 0x00051607, version = 0x00020000;
    if (number<quint32>(head, 0) != magic || number<quint32>(head, 4) != version)
        return {};
    const quint64 count = number<quint16>(head, 24);
    // Entries after the end of the bytes read as kind 0, which matches neither kind that is asked
    // for.
    for (quint64 entry = 26; entry < 26 + 12 * count; entry += 12) {
        if (number<quint32>(head, entry) == kind)
            return AppleDoublePart{number<quint32>(head, entry + 4), number<quint32>(head, entry + 8)};
    }
    return {};
}

static std::optional<AppleDoublePart> findFurther(
    QByteArrayView head, quint64 start, const QByteArray &attribute)
{
    constexpr quint32 magic = 0x41545452; // "ATTR"
    if (number<quint32>(head, start) != magic)
        return {};
    quint64 entry = start + 36;
    for (int left = number<quint16>(head, start + 34); left > 0; --left) {
        const quint64 nameLength = number<quint8>(head, entry + 10);
        if (nameLength == 0 || entry + 11 + nameLength > quint64(head.size()))
            return {};
        if (head.sliced(entry + 11, nameLength - 1) == attribute)
            return AppleDoublePart{number<quint32>(head, entry), number<quint32>(head, entry + 4)};
        // Rounds up to a multiple of 4: a name of 5 bytes with its terminator takes 11 + 5 = 16,
        // one of 6 takes 20.
        entry += (11 + nameLength + 3) & ~quint64(3);
    }
    return {};
}

std::optional<AppleDoublePart> findInAppleDouble(QByteArrayView head, const QByteArray &attribute)
{
    constexpr quint32 resourceFork = 2, finderInfo = 9, finderInfoSize = 32;
    if (attribute == "com.apple.ResourceFork")
        return findEntry(head, resourceFork);
    const auto info = findEntry(head, finderInfo);
    if (!info || info->length < finderInfoSize)
        return {};
    if (attribute == "com.apple.FinderInfo")
        return AppleDoublePart{info->offset, finderInfoSize};
    return findFurther(head, info->offset + finderInfoSize + 2, attribute);
}
}
