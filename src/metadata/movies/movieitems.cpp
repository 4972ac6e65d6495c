/*
 * Gathers the metadata values of a QuickTime or MPEG-4 video in one flat list and turns them into
 * bytes or text on request. allOf() walks through 'moov' and its 'udta' and leaves each 'meta' it
 * meets to addListed(), which finds out the keys. Each item remembers its atom and the form of its
 * value; the value itself is read only when data() or text() is called, and the form decides how.
 */
#include "metadata/movies/movieitems.h"

#include "core/base/bytes.h"
#include "core/text/strings.h"

#include <QStringDecoder>
#include <bit>

namespace {
constexpr int versionSize = 4;
constexpr qint64 largestItem = 64 << 20; // covers can be large

QByteArray keyOfType(QByteArray type)
{
    return type.startsWith('\xA9') ? type.replace(0, 1, "@") : type;
}

QString fromUtf16(QByteArrayView bytes)
{
    return QStringDecoder(QStringDecoder::Utf16BE)(bytes);
}

QString itemText(QByteArrayView bytes)
{
    const QString text = bytes.startsWith("\xFE\xFF") ? fromUtf16(bytes) : PMRStringFromUTF8(bytes);
    // The text ends at its first null character, so padding after it is dropped.
    return text.section(QChar(0), 0, 0);
}

QString integerText(const QByteArray &bytes, bool isSigned)
{
    constexpr int widest = 8;
    // Widens the number to eight bytes by repeating its sign: the single byte FE becomes -2 if
    // signed and 254 if not. No bytes at all give 0.
    const char fill = isSigned && bytes.size() > 0 && bytes[0] & 0x80 ? '\xFF' : '\0';
    return QString::number(ByteReader(bytes.rightJustified(widest, fill), ByteReader::BigEndian).i64());
}

QString listedText(const AtomValue &value)
{
    // These are QuickTime's codes for the type of a value. Unsigned, Float and Double continue
    // with 22, 23 and 24, and FirstUnsigned below is 75.
    enum { Utf16 = 2, Signed = 21, Unsigned, Float, Double };
    enum { FirstSigned = 65, LastSigned = 74, FirstUnsigned, LastUnsigned = 78 }; // integers of fixed widths
    ByteReader number(value.bytes, ByteReader::BigEndian);
    if (value.kind == Signed || (value.kind >= FirstSigned && value.kind <= LastSigned))
        return integerText(value.bytes, true);
    if (value.kind == Unsigned || (value.kind >= FirstUnsigned && value.kind <= LastUnsigned))
        return integerText(value.bytes, false);
    // The reader has already put the bytes in order, so their bits are the number: 3F800000 is 1.
    if (value.kind == Float)
        return QString::number(std::bit_cast<float>(number.u32()));
    if (value.kind == Double)
        return QString::number(std::bit_cast<double>(number.u64()));
    // Every kind not handled above is read as text.
    return value.kind == Utf16 ? fromUtf16(value.bytes) : itemText(value.bytes);
}

// If the type begins with ©, a length and a language come before the text. In 3GPP files, it's a version and
// a language.
QString userDataText(const Atom &atom)
{
    constexpr int languageSize = 2;
    const QByteArray bytes = atom.bytes();
    ByteReader reader(bytes, ByteReader::BigEndian);
    if (atom.type().startsWith('\xA9')) {
        const qsizetype length = reader.u16();
        reader.skip(languageSize);
        // The bytes 00 05, two for the language and then Hello give Hello. If the length exceeds
        // what is left, it can't be a length, and everything is taken as text.
        return itemText(length <= reader.left() ? reader.take(length) : bytes);
    }
    // Four zero bytes are the version with its flags, followed by the language, so the text begins
    // at byte 6. Plain text doesn't begin with zeros and is taken whole.
    return itemText(reader.u32() == 0 ? bytes.mid(versionSize + languageSize) : bytes);
}
}

MovieItem::MovieItem(QByteArray key, const Atom &atom, Form form)
    : m_key(std::move(key))
    , m_atom(atom)
    , m_form(form)
{
}

// An item's type is its key, or the number of its key in 'keys', or "----" if the item contains its own name.
void MovieItem::addListed(const Atom &meta, QList<MovieItem> &items)
{
    constexpr int countSize = 4;
    // The entries of 'keys' are built like atoms, with the name as content, so children() can
    // split them once the version and the count are skipped.
    const QList<Atom> keys = meta.child("keys").after(versionSize + countSize).children();
    constexpr int longestKey = 256;
    // 'mean' and 'name' begin with a version, too. The limit keeps a damaged file from producing
    // huge keys.
    const auto name = [](const Atom &part) { return part.after(versionSize).bytes(longestKey); };
    for (const Atom &item : meta.child("ilst").children()) {
        const QByteArray type = item.type();
        // Numbers begin with 1, so 00 00 00 02 means keys[1]. A type made of letters, such as
        // "covr", is a number above a billion and isn't mistaken for one. Without 'keys' the list
        // is empty, and no number matches.
        const quint32 number = ByteReader(type, ByteReader::BigEndian).u32();
        if (number >= 1 && number <= keys.size())
            items << MovieItem(keys[number - 1].bytes(longestKey), item, Listed);
        else if (type == "----")
            items << MovieItem(name(item.child("mean")) + '.' + name(item.child("name")), item, Listed);
        else
            items << MovieItem(keyOfType(type), item, Listed);
    }
}

QList<MovieItem> MovieItem::allOf(const Atom &moov)
{
    QList<MovieItem> items;
    for (const Atom &part : moov.children()) {
        if (part.type() == "meta")
            addListed(part, items);
        for (const Atom &atom : part.type() == "udta" ? part.children() : QList<Atom>()) {
            // Some files have listed items directly in 'udta'. They are recognized by their 'data'
            // atom; the others are plain user data.
            if (atom.type() == "meta")
                addListed(atom, items);
            else
                items << MovieItem(keyOfType(atom.type()), atom, atom.child("data") ? Listed : UserData);
        }
    }
    return items;
}

QByteArray MovieItem::data() const
{
    // These are the raw bytes, including the small header that text() skips.
    if (m_form == UserData)
        return m_atom.bytes(largestItem);
    return AtomValue::of(m_atom, largestItem).value_or(AtomValue()).bytes;
}

QString MovieItem::text() const
{
    return m_form == UserData ? userDataText(m_atom)
                              : listedText(AtomValue::of(m_atom).value_or(AtomValue()));
}
