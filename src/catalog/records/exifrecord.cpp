/*
 * Converts EXIF data between a record and the packed form that a catalog stores: a head of 120
 * bytes, then the texts in UTF-8 without separators. encode writes the head in one pass, while
 * decodeNumbers jumps to fixed offsets, so the two must change together. The other readers check
 * the size and the first four bytes before they read anything. Texts can be read as views without
 * building a record, and positions and focal lengths without converting a text.
 */
#include "catalog/records/exifrecord.h"

#include "catalog/records/exifvalues.h"
#include "catalog/records/fieldcodes.h"
#include "core/base/bytes.h"
#include "core/base/results.h"
#include "core/text/strings.h"

#include <algorithm>
#include <numeric>

namespace {
constexpr char magic[] = "exi1";
constexpr quint16 headSize = 120;
constexpr qsizetype lengthsOffset = 88;
// The head stores the total and each length in 16 bits.
constexpr qsizetype largestTexts = 65535;

// One more than largestTilt, so that a tilt never spills into the azimuth that shares its 16 bits.
constexpr int azimuthStep = 128;
constexpr int largestTilt = 127;
constexpr int fullCircle = 360;
constexpr int distanceStep = 10;

using Texts = std::array<QByteArray, ExifText::StoredTexts>;

qsizetype sizeOf(const Texts &texts)
{
    return std::accumulate(texts.begin(), texts.end(), qsizetype(0),
        [](qsizetype sum, const QByteArray &text) { return sum + text.size(); });
}

Texts textsThatFit(const exifDataRecord &record)
{
    Texts texts;
    std::transform(
        record.exifStrings.begin(), record.exifStrings.end(), texts.begin(), PMRStringGetUTF8Bytes);
    // Shortens the longest text until the total fits. 40000 and 30000 bytes are 4465 too many, so
    // the first is cut to 35535. If the excess is larger than the longest text, that text becomes
    // empty and the loop goes on with the next one.
    for (qsizetype excess = sizeOf(texts) - largestTexts; excess > 0; excess = sizeOf(texts) - largestTexts) {
        QByteArray &longest = *std::max_element(texts.begin(), texts.end(),
            [](const QByteArray &a, const QByteArray &b) { return a.size() < b.size(); });
        longest = cutUtf8(longest, qMax<qsizetype>(0, longest.size() - excess));
    }
    return texts;
}

void writeRational(ByteWriter &writer, PackedRational r)
{
    writer.u16(numeratorOf(r)).u16(denominatorOf(r));
}

void writeCoordinate(ByteWriter &writer, const ExifCoordinate &coordinate)
{
    for (const PackedRational part : {coordinate.degrees, coordinate.minutes, coordinate.seconds})
        writeRational(writer, part);
    writer.u8(quint8(coordinate.reference)).zeros(1);
}

void writePosition(ByteWriter &writer, const exifDataRecord &record)
{
    writer.u32(record.exifGPSVersion);
    writeCoordinate(writer, record.exifGPSLattitude);
    writeCoordinate(writer, record.exifGPSLongitude);
    writeRational(writer, record.exifGPSAltitude);
    writer.u8(record.exifGPSBelowTheSea).zeros(1);
}

quint16 packedView(const exifDataRecord &record)
{
    // An azimuth outside 0 to 360 becomes 0, while a tilt is moved to the nearest limit. The
    // largest result is 360 * 128 + 127 = 46207, which fits into 16 bits.
    const double azimuth = record.exifGPSAzimuth > fullCircle ? 0 : qMax(0.0, record.exifGPSAzimuth);
    const double tilt = qBound(0.0, record.exifGPSTilt, double(largestTilt));
    // Fractions are lost: 90.7 and 45.2 become 90 * 128 + 45 = 11565, which is read back as 90 and
    // 45.
    return quint16(int(azimuth) * azimuthStep + int(tilt));
}

quint16 packedDistance(const exifDataRecord &record)
{
    // Stored in steps of 10, so 1234 comes back as 1230, and anything above 655350 is cut to that.
    return quint16(qBound(0.0, record.exifGPSDistance / distanceStep, 65535.0));
}

PackedRational readRational(ByteReader &reader)
{
    // Read into a variable first, because C++ doesn't fix the order in which arguments are
    // evaluated. With both reads in the call, numerator and denominator could be swapped.
    const quint16 numerator = reader.u16();
    return makeRational(numerator, reader.u16());
}

ExifCoordinate readCoordinate(ByteReader &reader)
{
    ExifCoordinate coordinate;
    coordinate.degrees = readRational(reader);
    coordinate.minutes = readRational(reader);
    coordinate.seconds = readRational(reader);
    coordinate.reference = char(reader.u8());
    // Skips the zero that writeCoordinate adds; a coordinate takes 3 * 4 + 2 = 14 bytes.
    reader.skip(1);
    return coordinate;
}

void readPosition(ByteReader &reader, exifDataRecord &record)
{
    record.exifGPSVersion = reader.u32();
    record.exifGPSLattitude = readCoordinate(reader);
    record.exifGPSLongitude = readCoordinate(reader);
    record.exifGPSAltitude = readRational(reader);
    record.exifGPSBelowTheSea = reader.u8() != 0;
}

bool isPackedExif(QByteArrayView packed)
{
    // The size check must come before any fixed offset is read or sliced. It covers the head only,
    // not the texts.
    return packed.size() >= headSize && packed.startsWith(magic);
}
}

bool exifDataRecord::hasPosition() const
{
    // One coordinate other than zero is enough, so places on the equator or the prime meridian
    // count. Only the point where both are zero is taken as no position.
    return !exifCoordinatesAreZero(exifGPSLattitude) || !exifCoordinatesAreZero(exifGPSLongitude);
}

std::optional<double> exifDataRecord::altitude() const
{
    if (exifGPSVersion == 0 || denominatorOf(exifGPSAltitude) == 0)
        return std::nullopt;
    const double metres = convRationalToFloat(exifGPSAltitude);
    // The test for 0 avoids a negative zero at sea level.
    return exifGPSBelowTheSea && metres != 0 ? -metres : metres;
}

QByteArray exifDataRecord::encode() const
{
    const Texts texts = textsThatFit(*this);
    const qsizetype textBytes = sizeOf(texts);
    // Null tells exifCompressAndSaveData that there is nothing to store. The other numbers, such
    // as the focal length, don't count here.
    if (exifVersion == 0 && exifGPSVersion == 0 && textBytes == 0)
        return {};

    ByteWriter writer(ByteReader::BigEndian);
    writer.bytes(magic).u16(quint16(textBytes)).u16(headSize);
    writer.u32(exifVersion).u32(exifFocalLength).u8(exifFlash).zeros(1);
    writer.u16(exifISOSpeedRating).u32(exifDateTime).zeros(8);
    writeRational(writer, exifExposureTime);
    writeRational(writer, exifFNumber);
    writer.zeros(8);
    // Without a position, the GPS values of a fresh record are written, so this record's GPS
    // version and altitude are dropped too.
    writePosition(writer, hasPosition() ? *this : exifDataRecord{});
    writer.u16(ExifText::StoredTexts);
    // The lengths start at lengthsOffset, 88. The view is read at 108, which fits only eight
    // texts: 88 + 8 * 2 + 4 = 108. Another number of texts would move everything after them.
    for (const QByteArray &text : texts)
        writer.u16(quint16(text.size()));
    writer.zeros(4);
    writer.u16(hasPosition() ? packedView(*this) : 0);
    writer.u16(hasPosition() ? packedDistance(*this) : 0);
    // Fills the head up to 120 bytes, where the readers expect the first text.
    writer.zeros(headSize - writer.size());
    for (const QByteArray &text : texts)
        writer.bytes(text);
    return writer.result();
}

std::optional<exifDataRecord> exifDataRecord::decodeNumbers(QByteArrayView packed)
{
    if (!isPackedExif(packed))
        return std::nullopt;
    ByteReader reader(packed, ByteReader::BigEndian);
    exifDataRecord record;
    reader.seek(8);
    record.exifVersion = reader.u32();
    record.exifFocalLength = reader.u32();
    record.exifFlash = reader.u8() != 0;
    reader.skip(1);
    record.exifISOSpeedRating = reader.u16();
    record.exifDateTime = reader.u32();
    reader.seek(32);
    record.exifExposureTime = readRational(reader);
    record.exifFNumber = readRational(reader);
    reader.seek(48);
    readPosition(reader, record);
    // Behind the lengths of the texts, which this function doesn't read.
    reader.seek(108);
    const quint16 view = reader.u16();
    record.exifGPSAzimuth = view / azimuthStep;
    record.exifGPSTilt = view % azimuthStep;
    record.exifGPSDistance = reader.u16() * distanceStep;
    return record;
}

std::optional<exifDataRecord> exifDataRecord::decode(QByteArrayView packed)
{
    std::optional<exifDataRecord> record = decodeNumbers(packed);
    for (int i = 0; record && i < ExifText::StoredTexts; ++i)
        record->exifStrings[i] = PMRStringFromUTF8(exifStoredText(packed, ExifText::Code(i)));
    return record;
}

bool exifCompressAndSaveData(const exifDataRecord &record, quint32 item, flexDynArray &fields)
{
    const QByteArray packed = record.encode();
    // False if there is nothing to store as well as if adding the field fails.
    return !packed.isNull()
        && memAddFlexDataAtEnd(fields, item, ItemField::Exif, quint64(packed.size()), packed.constData())
        == Result::Ok;
}

std::array<QByteArrayView, ExifText::StoredTexts> exifStoredTexts(QByteArrayView packed)
{
    std::array<QByteArrayView, ExifText::StoredTexts> all;
    if (!isPackedExif(packed))
        return all;
    // Two readers move in step, one over the lengths and one over the texts, so a text starts
    // where the one before it ends. The views point into packed and are valid only as long as its
    // bytes are.
    ByteReader lengths(packed.sliced(lengthsOffset), ByteReader::BigEndian);
    ByteReader texts(packed.sliced(headSize));
    for (QByteArrayView &text : all)
        text = texts.take(lengths.u16());
    return all;
}

QByteArrayView exifStoredText(QByteArrayView packed, ExifText::Code index)
{
    return index >= 0 && index < ExifText::StoredTexts ? exifStoredTexts(packed)[size_t(index)]
                                                       : QByteArrayView();
}

std::optional<ExifPosition> exifGetGPSValues(QByteArrayView packed)
{
    const std::optional<exifDataRecord> record = exifDataRecord::decodeNumbers(packed);
    // A GPS version of 0 means that no position was stored, even though the head has room for one.
    if (!record || record->exifGPSVersion == 0)
        return std::nullopt;
    return ExifPosition{
        .latitude = exifConvertCoordinatesToFloat(record->exifGPSLattitude),
        .longitude = exifConvertCoordinatesToFloat(record->exifGPSLongitude),
        .altitude = record->altitude().value_or(0),
        .azimuth = record->exifGPSAzimuth,
        .tilt = record->exifGPSTilt,
        .distance = record->exifGPSDistance,
    };
}

double exifGetAltitude(QByteArrayView packed)
{
    return exifGetGPSValues(packed).value_or(ExifPosition{}).altitude;
}

quint32 exifGetFocalLength(QByteArrayView packed)
{
    return exifDataRecord::decodeNumbers(packed).value_or(exifDataRecord{}).exifFocalLength;
}
