/*
 * Converts between strings and bytes in UTF-8, MacRoman and UTF-16. Bytes that aren't valid UTF-8
 * are read as MacRoman instead of being replaced or refused. In the other direction, text ends at
 * its first NUL character.
 */
#include "core/text/strings.h"

#include "core/text/macroman.h"

#include <QUuid>

static constexpr QByteArrayView byteOrderMark = "\xEF\xBB\xBF";

QString PMRStringCreateUUID()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
}

QString PMRStringFromPString(const quint8 *lengthPrefixed)
{
    // The first byte is the length, so up to 255 bytes after it must be readable.
    return fromMacRoman(QByteArrayView(lengthPrefixed + 1, lengthPrefixed[0]));
}

QString PMRStringFromUTF8(QByteArrayView bytes)
{
    if (bytes.isEmpty())
        return {};
    if (!isValidUtf8(bytes))
        return fromMacRoman(bytes);
    // Qt removes a byte-order mark. Without it, we could no longer find a file whose name begins with one.
    const QString text = QString::fromUtf8(bytes);
    return bytes.startsWith(byteOrderMark) ? QChar(QChar::ByteOrderMark) + text : text;
}

QString PMRStringFromMacRoman(QByteArrayView bytes)
{
    return bytes.isEmpty() ? QString() : fromMacRoman(bytes);
}

QString PMRStringFromUTF16(const char16_t *units, qsizetype count)
{
    // Doesn't use fromUtf16(), which would interpret FEFF or FFFE at the beginning as a byte-order mark.
    return QStringView(units, count).toString();
}

QByteArray PMRStringGetUTF8Bytes(const QString &s)
{
    const qsizetype nul = s.indexOf(QChar::Null);
    return (nul < 0 ? QStringView(s) : QStringView(s).first(nul)).toUtf8();
}

QByteArray PMRStringGetUTF8BytesMaxLength(const QString &s, qsizetype maximum)
{
    return PMRStringGetUTF8Bytes(s).left(maximum);
}

static bool continuesCharacter(char byte)
{
    return (quint8(byte) & 0xC0) == 0x80;
}

QByteArray cutUtf8(const QByteArray &utf8, qsizetype maximum)
{
    if (utf8.size() <= maximum)
        return utf8;
    // Goes back from the first byte that is cut off to the beginning of its character, by three
    // bytes at most, because a character has no more than four. With a maximum of 2, the three
    // bytes of "aé" become "a".
    qsizetype end = maximum;
    while (end > 0 && maximum - end < 3 && continuesCharacter(utf8[end]))
        --end;
    // If no beginning was found, this isn't valid UTF-8, and the cut is made at the maximum.
    return utf8.left(continuesCharacter(utf8[end]) ? maximum : end);
}

bool isValidUtf8(QByteArrayView bytes)
{
    return bytes.isValidUtf8();
}

QString PMRStringReplaceCharacter(const QString &s, char from, char to)
{
    return s.isEmpty() ? QString() : QString(s).replace(QLatin1Char(from), QLatin1Char(to));
}
