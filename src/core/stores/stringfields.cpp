/*
 * Converts between QString and the bytes of a field, which are either UTF-8 or MacRoman. The store
 * doesn't record which, so the caller has to know. Reading looks up the bytes, borrows them and
 * converts them before it returns; writing converts first and then hands the bytes to the store.
 */
#include "core/stores/stringfields.h"

// Reads and writes texts in the fields of a store.
#include "core/base/results.h"
#include "core/text/macroman.h"
#include "core/text/strings.h"

#include <optional>

static constexpr qsizetype longestItem = 0xFFFF; // in a miniFlexDynArray

// The stored bytes of a field. Empty if there is no such field.
static std::optional<QByteArrayView> fieldBytes(const flexDynArray &store, quint32 id, quint32 field)
{
    quint64 length = 0;
    const char *data = nullptr;
    if (memGetFlexDataInfo(store, id, field, &length, &data) != Result::Ok)
        return {};
    // The view doesn't own the bytes, so it must be used up before the store changes.
    return QByteArrayView(data, qsizetype(length));
}

// An existing but empty field returns an empty text, not a null one.
static QString fieldText(QByteArrayView bytes)
{
    return bytes.isEmpty() ? QString("") : PMRStringFromUTF8(bytes);
}

QString UTF8FlexDynItem(const flexDynArray &store, quint32 id, quint32 field)
{
    const auto bytes = fieldBytes(store, id, field);
    // Bytes that aren't valid UTF-8 give a null string, just like a missing field.
    return bytes && isValidUtf8(*bytes) ? fieldText(*bytes) : QString();
}

QString MacRomanFlexDynItem(const flexDynArray &store, quint32 id, quint32 field)
{
    const auto bytes = fieldBytes(store, id, field);
    return bytes ? fromMacRoman(*bytes) : QString();
}

QString PMRStringFromFlexItem(const flexDynArray &store, quint32 id, quint32 field, bool utf8)
{
    if (!utf8)
        return MacRomanFlexDynItem(store, id, field);
    const auto bytes = fieldBytes(store, id, field);
    return bytes ? fieldText(*bytes) : QString();
}

QString PMRStringFromFlexItemMaxLength(
    const flexDynArray &store, quint32 id, quint32 field, bool utf8, quint64 maximum)
{
    const auto bytes = fieldBytes(store, id, field);
    if (!bytes)
        return {};
    if (quint64(bytes->size()) <= maximum)
        return utf8 ? fieldText(*bytes) : fromMacRoman(*bytes);
    // The maximum counts stored bytes. In MacRoman each byte is one character, so any cut is
    // possible. The cast can't overflow, because the maximum is smaller than the field here.
    if (!utf8)
        return fromMacRoman(bytes->first(qsizetype(maximum)));
    // UTF-8 can't be cut just anywhere: "née" has 4 bytes, and a maximum of 2 would fall inside
    // the é. The raw array borrows the bytes only for this call.
    return fieldText(cutUtf8(QByteArray::fromRawData(bytes->data(), bytes->size()), qsizetype(maximum)));
}

QString PMRStringFromMiniFDA(const miniFlexDynArray &buffer, quint16 tag)
{
    quint32 length = 0;
    const char *data = nullptr;
    if (memGetMiniFDAInfo(buffer, tag, &length, &data) != Result::Ok)
        return {};
    return PMRStringFromUTF8(QByteArrayView(data, length));
}

int dbSetFlexDynItemUTF8FromCFString(flexDynArray &store, quint32 id, quint32 field, const QString &s)
{
    const QByteArray bytes = PMRStringGetUTF8Bytes(s);
    return memChangeFlexData(store, id, field, quint64(bytes.size()), bytes.constData());
}

int FlexDynItemUTF8FromCFString(flexDynArray &store, quint32 id, quint32 field, const QString &s)
{
    const QByteArray bytes = PMRStringGetUTF8Bytes(s);
    return memAddFlexDataAtEnd(store, id, field, quint64(bytes.size()), bytes.constData());
}

int PMRStringStoreInFlexItem(const QString &s, flexDynArray &store, quint32 id, quint32 field, bool utf8)
{
    if (utf8)
        return dbSetFlexDynItemUTF8FromCFString(store, id, field, s);
    // In MacRoman, an empty text leaves the field as it is, whereas the UTF-8 branch above passes
    // it on to the store.
    if (s.isEmpty())
        return Result::Ok;
    // Only the text before the first null character is stored. Without one, indexOf returns -1,
    // and left(-1) is the whole text.
    const std::optional<QByteArray> bytes = toMacRoman(s.left(s.indexOf(QChar::Null)));
    if (!bytes)
        return Result::BadParameter;
    return memChangeFlexData(store, id, field, quint64(bytes->size()), bytes->constData());
}

// A null string changes nothing and returns 1. An empty one removes the item, so that
// PMRStringFromMiniFDA then finds none and returns a null string.
int PMRStringStoreInMiniFDA(const QString &s, miniFlexDynArray &buffer, quint16 tag)
{
    if (s.isNull())
        return 1;
    if (buffer.bytes.isNull())
        memNewMiniFDA(buffer);
    // The old item must go first, because the new one is appended and would otherwise be a second
    // one with this tag.
    memDeleteOneMiniFDAItem(buffer, tag);
    const QByteArray bytes = cutUtf8(PMRStringGetUTF8Bytes(s), longestItem);
    if (!bytes.isEmpty())
        memAppendMiniFDAData(buffer, tag, quint64(bytes.size()), bytes.constData());
    return Result::Ok;
}
