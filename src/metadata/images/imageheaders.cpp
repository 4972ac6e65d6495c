#include "metadata/images/imageheaders.h"

#include "core/base/bytes.h"

#include <QIODevice>
#include <cmath>

namespace {
constexpr double metresPerInch = 0.0254, centimetresPerInch = 2.54;

int inchesFrom(quint32 dots, double unitsPerInch)
{
    return int(std::lround(std::min(dots * unitsPerInch, 65535.0)));
}

// Start-of-frame markers. 0xC4, 0xC8 and 0xCC mean something else.
bool isFrame(quint8 marker)
{
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

//    0  "JFIF" 0    5  u16  version    7  u8  unit: 1 = inch, 2 = centimeter    8, 10  u16  dots per unit
void readJfif(QByteArrayView bytes, ImageFacts &facts)
{
    if (!bytes.startsWith("JFIF"))
        return;
    ByteReader reader(bytes, ByteReader::BigEndian);
    reader.skip(7);
    const quint8 unit = reader.u8();
    const quint16 x = reader.u16(), y = reader.u16();
    if (unit != 1 && unit != 2)
        return;
    facts.dotsPerInchX = inchesFrom(x, unit == 2 ? centimetresPerInch : 1);
    facts.dotsPerInchY = inchesFrom(y, unit == 2 ? centimetresPerInch : 1);
}

//    0  u8  bits    1  u16  height    3  u16  width    5  u8  components
void readFrame(QByteArrayView bytes, ImageFacts &facts)
{
    ByteReader reader(bytes, ByteReader::BigEndian);
    facts.depth = reader.u8();
    const int height = reader.u16();
    facts.size = QSize(reader.u16(), height);
    switch (reader.u8()) {
    case 1:
        facts.model = ColorModel::Gray;
        break;
    case 3:
        facts.model = ColorModel::Rgb;
        break;
    case 4:
        facts.model = ColorModel::Cmyk;
        break;
    }
}
}

ImageFacts jpegFacts(QIODevice &file)
{
    constexpr quint8 jfifMarker = 0xE0, endMarker = 0xD9, scanMarker = 0xDA, lead = 0xFF;
    constexpr int longestHead = 20;
    ImageFacts facts;
    file.seek(2);
    for (;;) {
        quint8 marker = lead;
        char byte = 0;
        if (!file.getChar(&byte) || quint8(byte) != lead)
            return facts;
        while (marker == lead) { // a marker may have several 0xFF bytes before it
            if (!file.getChar(&byte))
                return facts;
            marker = quint8(byte);
        }
        if (marker == endMarker || marker == scanMarker)
            return facts;
        const quint16 length = ByteReader(file.read(2), ByteReader::BigEndian).u16();
        if (length < 2)
            return facts;
        const qint64 next = file.pos() + length - 2;
        const QByteArray head = file.read(std::min(length - 2, longestHead));
        if (marker == jfifMarker)
            readJfif(head, facts);
        if (isFrame(marker)) {
            readFrame(head, facts);
            return facts;
        }
        if (!file.seek(next))
            return facts;
    }
}

// A PNG file has chunks: a u32 length, 4 characters, the data and a u32 checksum. The first is IHDR:
//    0  u32  width    4  u32  height    8  u8  bits    9  u8  color type: 0, 4 = gray
ImageFacts pngFacts(QIODevice &file)
{
    constexpr int signature = 8, resolutionSize = 9;
    ImageFacts facts;
    file.seek(signature);
    for (;;) {
        const QByteArray head = file.read(8);
        ByteReader chunk(head, ByteReader::BigEndian);
        const quint32 length = chunk.u32();
        const QByteArray name = chunk.take(4).toByteArray();
        if (!chunk.ok() || name == "IDAT" || name == "IEND")
            return facts;
        const qint64 next = file.pos() + length + 4;
        const QByteArray bytes = file.read(std::min(length, 16u));
        ByteReader data(bytes, ByteReader::BigEndian);
        if (name == "IHDR") {
            const quint32 width = data.u32();
            facts.size = QSize(int(width), int(data.u32()));
            facts.depth = data.u8();
            facts.model = data.u8() & 2 ? ColorModel::Rgb : ColorModel::Gray;
        } else if (name == "pHYs" && length == resolutionSize) {
            const quint32 x = data.u32(), y = data.u32();
            if (data.u8() == 1) { // dots per meter
                facts.dotsPerInchX = inchesFrom(x, metresPerInch);
                facts.dotsPerInchY = inchesFrom(y, metresPerInch);
            }
        }
        if (!file.seek(next))
            return facts;
    }
}

// Little-endian:
//   14  u32  size of the next header    18  i32  width    22  i32  height, negative: from the top
//   28  u16  bits per pixel    38, 42  i32  dots per meter
ImageFacts bmpFacts(QIODevice &file)
{
    constexpr int headSize = 46, oldHeadSize = 12;
    ImageFacts facts;
    file.seek(0);
    const QByteArray head = file.read(headSize);
    ByteReader reader(head);
    reader.seek(14);
    if (reader.u32() == oldHeadSize) {
        const int width = reader.u16();
        facts.size = QSize(width, reader.u16());
        reader.skip(2);
        facts.depth = reader.u16();
        return facts;
    }
    const int width = reader.i32();
    facts.size = QSize(width, int(std::abs(qint64(reader.i32()))));
    reader.skip(2);
    facts.depth = reader.u16();
    reader.skip(8);
    facts.dotsPerInchX = inchesFrom(reader.u32(), metresPerInch);
    facts.dotsPerInchY = inchesFrom(reader.u32(), metresPerInch);
    return facts;
}
