/*
 * Converts between MacRoman and QString. Bytes below 0x80 are the same in both, and the others go
 * through one table, which is indexed for reading and searched for writing. Reading can't fail,
 * but writing can, since Unicode has far more characters than the table.
 */
#include "core/text/macroman.h"

#include <algorithm>
#include <iterator>

// The characters of the bytes from 0x80. 0xDB is the euro sign.
static constexpr char16_t upperHalf[128] = {
    0x00C4,
    0x00C5,
    0x00C7,
    0x00C9,
    0x00D1,
    0x00D6,
    0x00DC,
    0x00E1,
    0x00E0,
    0x00E2,
    0x00E4,
    0x00E3,
    0x00E5,
    0x00E7,
    0x00E9,
    0x00E8,
    0x00EA,
    0x00EB,
    0x00ED,
    0x00EC,
    0x00EE,
    0x00EF,
    0x00F1,
    0x00F3,
    0x00F2,
    0x00F4,
    0x00F6,
    0x00F5,
    0x00FA,
    0x00F9,
    0x00FB,
    0x00FC,
    0x2020,
    0x00B0,
    0x00A2,
    0x00A3,
    0x00A7,
    0x2022,
    0x00B6,
    0x00DF,
    0x00AE,
    0x00A9,
    0x2122,
    0x00B4,
    0x00A8,
    0x2260,
    0x00C6,
    0x00D8,
    0x221E,
    0x00B1,
    0x2264,
    0x2265,
    0x00A5,
    0x00B5,
    0x2202,
    0x2211,
    0x220F,
    0x03C0,
    0x222B,
    0x00AA,
    0x00BA,
    0x03A9,
    0x00E6,
    0x00F8,
    0x00BF,
    0x00A1,
    0x00AC,
    0x221A,
    0x0192,
    0x2248,
    0x2206,
    0x00AB,
    0x00BB,
    0x2026,
    0x00A0,
    0x00C0,
    0x00C3,
    0x00D5,
    0x0152,
    0x0153,
    0x2013,
    0x2014,
    0x201C,
    0x201D,
    0x2018,
    0x2019,
    0x00F7,
    0x25CA,
    0x00FF,
    0x0178,
    0x2044,
    0x20AC,
    0x2039,
    0x203A,
    0xFB01,
    0xFB02,
    0x2021,
    0x00B7,
    0x201A,
    0x201E,
    0x2030,
    0x00C2,
    0x00CA,
    0x00C1,
    0x00CB,
    0x00C8,
    0x00CD,
    0x00CE,
    0x00CF,
    0x00CC,
    0x00D3,
    0x00D4,
    0xF8FF,
    0x00D2,
    0x00DA,
    0x00DB,
    0x00D9,
    0x0131,
    0x02C6,
    0x02DC,
    0x00AF,
    0x02D8,
    0x02D9,
    0x02DA,
    0x00B8,
    0x02DD,
    0x02DB,
    0x02C7,
};

QString fromMacRoman(QByteArrayView bytes)
{
    // Needs no initial content, because each byte becomes exactly one character and the loop fills
    // them all.
    QString text(bytes.size(), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.begin(), [](char byte) {
        // char can be signed. 0x8A would then be -118; as quint8 it is 138, which leads to index
        // 10 of the table.
        const quint8 code = quint8(byte);
        return QChar(code < 0x80 ? char16_t(code) : upperHalf[code - 0x80]);
    });
    return text;
}

static std::optional<char> byteOf(QChar c)
{
    if (c.unicode() < 0x80)
        return char(c.unicode());
    const auto found = std::find(std::begin(upperHalf), std::end(upperHalf), c.unicode());
    if (found == std::end(upperHalf))
        return {};
    // The reverse of the lookup in fromMacRoman: index 10 becomes 0x8A again.
    return char(0x80 + (found - std::begin(upperHalf)));
}

std::optional<QByteArray> toMacRoman(const QString &s)
{
    QByteArray bytes;
    bytes.reserve(s.size());
    // This encoding has accented letters only as single characters.
    for (const QChar c : s.normalized(QString::NormalizationForm_C)) {
        const std::optional<char> byte = byteOf(c);
        // One unknown character makes the whole conversion fail, so no text is stored with gaps.
        // This includes characters such as emoji that take two QChars, as neither half is in the
        // table.
        if (!byte)
            return {};
        bytes.append(*byte);
    }
    return bytes;
}

char toMacRomanCharacter(QChar c, char otherwise)
{
    // Looks at the character as it is, without the normalization of toMacRoman, because a single
    // QChar can't be combined with a following accent.
    return byteOf(c).value_or(otherwise);
}
