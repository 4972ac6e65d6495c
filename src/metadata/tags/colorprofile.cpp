#include "metadata/tags/colorprofile.h"

#include "core/base/bytes.h"
#include "core/files/readcache.h"

namespace {
constexpr quint32 longestName = 1000;

// A "desc" tag, big-endian:
//    0  "desc"    4  u32  0    8  u32  length    12  text
// or, in newer profiles:
//    0  "mluc"    8  u32  number of languages    12  u32  12
//   16  2 characters  language, 2  country, u32  length, u32  offset of the text, in UTF-16
QString nameIn(QByteArrayView tag)
{
    ByteReader reader(tag, ByteReader::BigEndian);
    const QByteArrayView kind = reader.take(4);
    reader.skip(4);
    if (kind == "desc") {
        const QByteArray text = reader.take(std::min(reader.u32(), longestName)).toByteArray();
        return decodedText(
            text.first(text.indexOf('\0') < 0 ? text.size() : text.indexOf('\0')), TextEncoding::Windows1252);
    }
    if (kind != "mluc" || reader.u32() == 0)
        return {};
    reader.skip(8);
    const quint32 length = std::min(reader.u32(), longestName);
    reader.seek(reader.u32());
    QString text;
    for (quint32 i = 0; i < length / 2 && reader.left() >= 2; ++i)
        text += QChar(reader.u16());
    return text;
}
}

// An ICC profile, big-endian:
//  128  u32  number of tags
//  132  for each tag: 4 characters name, u32 offset, u32 size
QString colorProfileName(const QByteArray &profile)
{
    constexpr qsizetype headSize = 128;
    constexpr quint32 mostTags = 100;
    ByteReader reader(profile, ByteReader::BigEndian);
    reader.seek(headSize);
    const quint32 count = std::min(reader.u32(), mostTags);
    for (quint32 i = 0; i < count && reader.ok(); ++i) {
        const QByteArrayView name = reader.take(4);
        const quint32 offset = reader.u32(), size = reader.u32();
        if (name == "desc") {
            reader.seek(offset);
            return nameIn(reader.take(std::min(qsizetype(size), reader.left()))).trimmed();
        }
    }
    return {};
}
