/*
 * Packs small tagged values into one byte array, which can be saved as a single field of a
 * flexDynArray and loaded again. There is no index: each lookup walks the items from the start,
 * with itemAt() checking that an item is complete before it is used. The first incomplete item
 * ends the walk.
 */
#include "core/stores/miniflexstore.h"

#include "core/base/results.h"

#include <cstring>
#include <limits>

namespace {
constexpr qsizetype miniHeadSize = 4;
constexpr qsizetype ordinarySize = 127;

// A complete item in the buffer, or the position after the last complete one.
struct Item {
    qsizetype offset = 0;
    quint16 tag = 0;
    QByteArrayView data;
    bool valid = false;
};

// Splits the word into tag and length: 0x00050003 is tag 5 with 3 bytes of data, 7 bytes in all.
// If the head or the data would reach past the buffer, the item is invalid and only its offset
// counts.
Item itemAt(const QByteArray &bytes, qsizetype offset)
{
    if (bytes.size() - offset < miniHeadSize)
        return {offset};
    quint32 word;
    memcpy(&word, bytes.constData() + offset, sizeof word);
    const qsizetype length = word & 0xFFFF;
    if (length > bytes.size() - offset - miniHeadSize)
        return {offset};
    return {offset, quint16(word >> 16), {bytes.constData() + offset + miniHeadSize, length}, true};
}

qsizetype behind(const Item &item)
{
    return item.offset + miniHeadSize + item.data.size();
}

Item find(const QByteArray &bytes, quint16 tag)
{
    Item item = itemAt(bytes, 0);
    while (item.valid && item.tag != tag)
        item = itemAt(bytes, behind(item));
    return item;
}

qsizetype endOfItems(const QByteArray &bytes)
{
    Item item = itemAt(bytes, 0);
    while (item.valid)
        item = itemAt(bytes, behind(item));
    return item.offset;
}
}

int memNewMiniFDA(miniFlexDynArray &buffer)
{
    // The buffer is empty but not null. Null is the state after memFreeMiniFDA(), which reading
    // and deleting report as NoStorage.
    buffer.bytes = QByteArray("", 0);
    buffer.bytes.reserve(ordinarySize);
    return Result::Ok;
}

int memFreeMiniFDA(miniFlexDynArray &buffer)
{
    buffer.bytes = QByteArray();
    return Result::Ok;
}

// Doesn't look for an older item with this tag. Lookups return the first match, so delete the old
// item before storing a new value.
int memAppendMiniFDAData(miniFlexDynArray &buffer, quint16 tag, quint64 length, const void *data)
{
    // The length has only the low 16 bits of the word. 65,536 would change the tag and leave a
    // length of 0.
    if (length > std::numeric_limits<quint16>::max())
        return Result::BadParameter;
    const quint32 word = quint32(tag) << 16 | quint32(length);
    QByteArray item(reinterpret_cast<const char *>(&word), miniHeadSize);
    // Copied before the buffer changes, so `data` may point into the buffer itself.
    item.append(static_cast<const char *>(data), qsizetype(length));
    // Behind a damaged item, nobody would find the new one.
    buffer.bytes.truncate(endOfItems(buffer.bytes));
    buffer.bytes.append(item);
    return Result::Ok;
}

int memGetMiniFDAInfo(const miniFlexDynArray &buffer, quint16 tag, quint32 *length, const char **data)
{
    if (buffer.bytes.isNull())
        return Result::NoStorage;
    const Item item = find(buffer.bytes, tag);
    if (!item.valid)
        return Result::NotFound;
    *length = quint32(item.data.size());
    *data = item.data.data();
    return Result::Ok;
}

int memDeleteOneMiniFDAItem(miniFlexDynArray &buffer, quint16 tag)
{
    if (buffer.bytes.isNull())
        return Result::NoStorage;
    const Item item = find(buffer.bytes, tag);
    if (!item.valid)
        return Result::NotFound;
    buffer.bytes.remove(item.offset, miniHeadSize + item.data.size());
    return Result::Ok;
}

int memNewMiniFDAFromFlexDynArrayItem(
    miniFlexDynArray &buffer, const flexDynArray &store, quint32 id, quint32 field)
{
    quint64 length = 0;
    const char *data = nullptr;
    const int result = memGetFlexDataInfo(store, id, field, &length, &data);
    if (result == Result::Ok)
        buffer.bytes = QByteArray(data, qsizetype(length));
    return result;
}

int memWriteMiniFDAToFlexDynArrayItem(
    const miniFlexDynArray &buffer, flexDynArray &store, quint32 id, quint32 field)
{
    return memChangeFlexData(store, id, field, quint64(buffer.bytes.size()), buffer.bytes.constData());
}

qint64 memFindDataOffset(QByteArrayView data, QByteArrayView pattern)
{
    qsizetype matched = 0;
    for (qsizetype i = 0; i < data.size() && pattern.size() <= data.size(); ++i) {
        matched = matched < pattern.size() && data[i] == pattern[matched] ? matched + 1 : 0;
        // `i` is the last matching byte. For "cd" in "abcd", `i` is 3 and the result is 1,
        // although the match begins at 2. An empty pattern gives -1.
        if (matched > 0 && matched == pattern.size())
            return i - pattern.size();
    }
    return -1;
}
