/*
 * Parses metadata that camera makers and other programs store in forms of their own: places in ISO
 * 6709 notation, property lists with film credits, binary tags and XML. The functions keep no
 * results between calls; they return a value or write into the records they are given.
 * miParseNikonNCDT splits its data into entries and leaves their meaning to readNikonTag. Both
 * readers of XML from the file's end or from exiftool begin with readSonyDevice, and
 * processSonyXML may add readArriXml.
 */
#include "metadata/movies/makerdata.h"

#include "catalog/records/exifvalues.h"
#include "core/base/bytes.h"
#include "core/formats/propertylist.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"

#include <QFile>
#include <QRegularExpression>
#include <cmath>

namespace {
// The number of digits before the decimal point tells whether the value ends with minutes, or with minutes
// and seconds.
double degreesOf(const QString &component)
{
    constexpr int longestDegrees = 4, longestMinutes = 6, longestSeconds = 8; // including the sign
    const qsizetype length = component.section('.', 0, 0).size();
    const double value = component.toDouble();
    // For +4830.5, the part before the point has 5 characters, so the last two digits are minutes:
    // 48 + 30.5 / 60 = 48.508. For +0073015, it has 8, which gives 7 degrees, 30 minutes and 15
    // seconds. The remainder has the sign of the value, so the parts of negative values add up
    // correctly too.
    const double last = std::fmod(value, 100), before = (value - last) / 100;
    if (length <= longestDegrees)
        return value;
    if (length <= longestMinutes)
        return before + last / 60;
    const double minutes = std::fmod(before, 100);
    return length <= longestSeconds ? (before - minutes) / 100 + minutes / 60 + last / 3600 : 0;
}

int sizeOfTiffType(quint16 type)
{
    // The index is the type's number in TIFF; for instance, type 5 is a fraction of two u32 and
    // has 8 bytes. Unknown types count as single bytes.
    static constexpr int sizes[] = {1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
    return type < std::size(sizes) ? sizes[type] : 1;
}

double miReadRationalFromDataAsDouble(ByteReader &data)
{
    // Both are read in this order, because each declaration in the list is completed before the
    // next one.
    const double numerator = data.u32(), denominator = data.u32();
    return denominator == 0 ? 0 : numerator / denominator;
}

void miReadGPSCoordinateFromData(ByteReader data, ExifCoordinate &coordinate)
{
    double degrees = 0;
    // Degrees, minutes and seconds are three fractions in a row: 48, 30 and 36 give 48 + 0.5 +
    // 0.01 = 48.51.
    for (const double parts : {1, 60, 3600})
        degrees += miReadRationalFromDataAsDouble(data) / parts;
    // The letter has a tag of its own and may already be set, so it has to survive the assignment
    // of the new coordinate.
    const char reference = coordinate.reference;
    coordinate = exifConvertDoubleToCoordinates(std::min(degrees, 180.0));
    coordinate.reference = reference;
}

void readNikonTag(quint32 tag, QByteArrayView value, exifDataRecord &exif)
{
    enum { Make = 1, Model, Software, Date = 0x12 };
    enum { LatitudeLetter = 0x1200001, Latitude, LongitudeLetter, Longitude, Altitude = 0x1200006 };
    // The text ends at the first null character, even if the entry is longer.
    const auto text = [&] { return PMRStringFromUTF8(value).section(QChar(0), 0, 0); };
    ByteReader numbers(value, ByteReader::BigEndian);
    switch (tag) {
    case Make:
        exif.exifStrings[ExifText::CameraMake] = text();
        return;
    case Model:
        exif.exifStrings[ExifText::CameraModel] = text();
        return;
    case Software:
        exif.exifStrings[ExifText::Software] = text();
        return;
    case Date:
        return setCaptureDate(exif, text());
    case LatitudeLetter:
        exif.exifGPSLattitude.reference = char(numbers.u8());
        break;
    case Latitude:
        miReadGPSCoordinateFromData(numbers, exif.exifGPSLattitude);
        break;
    case LongitudeLetter:
        exif.exifGPSLongitude.reference = char(numbers.u8());
        break;
    case Longitude:
        miReadGPSCoordinateFromData(numbers, exif.exifGPSLongitude);
        break;
    case Altitude:
        if (const double metres = std::min(miReadRationalFromDataAsDouble(numbers), 65535.0); metres > 0) {
            // Both numbers of the fraction have only 16 bits. 250.5 metres are stored as 2505 /
            // 10, but 8000 metres would need 80000, so they are stored as 8000 / 1 without
            // decimals.
            const quint16 parts = metres * 10 <= 65535 ? 10 : 1;
            exif.exifGPSAltitude = makeRational(quint16(metres * parts), parts);
        }
        break;
    default:
        return;
    }
    // Only the tags for the place get here; the others have returned before.
    exif.exifGPSVersion = 1;
}

// Keeps the old value if the attribute is missing or empty.
void takeAttribute(QString &target, const QString &xml, const char *before)
{
    if (const QString value = PMRStringSimpleXMLParserFindTag(xml, before); !value.isEmpty())
        target = value;
}

void readSonyDevice(const QString &xml, exifDataRecord &exif)
{
    const char *const maker = "<Device manufacturer=";
    takeAttribute(exif.exifLensNameTemp, xml, "<Lens modelName=");
    if (const qsizetype device = xml.indexOf(maker); device >= 0) {
        takeAttribute(exif.exifStrings[ExifText::CameraMake], xml, maker);
        // The search starts at the device, because the lens has a modelName as well and may come
        // first.
        takeAttribute(exif.exifStrings[ExifText::CameraModel], xml.sliced(device), "modelName=");
    }
}

void readArriXml(const QString &xml, MovieRecords &records)
{
    static constexpr std::pair<const char *, const char *> notes[] = {
        {"ProductionInfoCinematographer value=", "Cinematographer: "},
        {"ProductionInfoCompany value=", "Company: "},
        {"ProductionInfoDirector value=", "Director: "},
        {"ProductionInfoLocation value=", "Location: "},
        {"ProductionInfoOperator value=", "Operator: "},
        {"ProductionInfoProduction value=", "Production: "},
        {"ProductionInfoUser1 value=", "Info 1: "},
        {"ProductionInfoUser2 value=", "Info 2: "},
        {"ReelName value=", "Reel: "},
        {"SceneName value=", "Scene: "},
        {"TakeName value=", "Take: "},
    };
    exifDataRecord &exif = records.exif;
    takeAttribute(exif.exifStrings[ExifText::CameraModel], xml, "com.arri.camera.CameraModel value=");
    // A lens that readSonyDevice has found before is kept.
    if (exif.exifLensNameTemp.isEmpty())
        takeAttribute(exif.exifLensNameTemp, xml, "com.arri.camera.LensType value=");
    exif.exifISOSpeedRating =
        isoSpeedOf(PMRStringSimpleXMLParserFindTag(xml, "com.arri.camera.ExposureIndexAsa value="));
    for (const auto &[before, label] : notes)
        records.addUserComment(label, PMRStringSimpleXMLParserFindTag(xml, before));
}
}

Iso6709Place avConvParseISO6709(const QString &text)
{
    static const QRegularExpression component("[+-]?[0-9.]+");
    QStringList parts;
    // Each sign starts a new number, and everything after the slash is ignored. So
    // +48.8577+002.295+35/ is split into latitude, longitude and altitude.
    for (const auto &match : component.globalMatch(text.section('/', 0, 0)))
        parts << match.captured();
    // Missing parts are empty texts and count as 0.
    Iso6709Place place{degreesOf(parts.value(0)), degreesOf(parts.value(1))};
    if (!(std::abs(place.latitude) <= 90 && std::abs(place.longitude) <= 180))
        return {};
    if (parts.size() > 2)
        place.altitude = parts[2].toDouble();
    return place;
}

QString avProcessITunesPLIST(const QString &propertyList)
{
    static constexpr std::pair<const char *, const char *> groups[] = {{"cast", "Cast:\n"},
        {"directors", "Directors:\n"}, {"producers", "Producers:\n"}, {"screenwriters", "Screenwriters:\n"}};
    const QVariantMap film = readPropertyList(propertyList.toUtf8()).toMap();
    QString credits;
    for (const auto &[key, heading] : groups) {
        const QVariantList people = film.value(key).toList();
        // A heading is only written if at least one person follows.
        if (people.isEmpty())
            continue;
        credits += heading;
        for (const QVariant &person : people)
            credits += person.toMap().value("name").toString() + '\n';
        credits += '\n';
    }
    if (const QString studio = film.value("studio").toString(); !studio.isEmpty())
        credits += "Studio:\n" + studio + "\n\n";
    return credits;
}

// The entries come after "NCTG", big-endian: u32 tag, u16 TIFF type, u16 count, the values.
void miParseNikonNCDT(QByteArrayView data, exifDataRecord &exif)
{
    constexpr QByteArrayView mark = "NCTG";
    constexpr int headSize = 8;
    const qsizetype start = data.indexOf(mark);
    if (start < 0)
        return;
    // An entry needs its head of 8 bytes and at least one more byte. Each round consumes the head,
    // so the loop ends even if the counts are 0.
    for (ByteReader reader(data.sliced(start + mark.size()), ByteReader::BigEndian);
         reader.left() > headSize;) {
        const quint32 tag = reader.u32();
        const qsizetype valueSize = sizeOfTiffType(reader.u16());
        // Type 5 with a count of 3 gives 8 * 3 = 24 bytes, enough for a coordinate.
        const qsizetype size = valueSize * reader.u16();
        // In damaged data, the size may exceed what is left. The last entry is then shortened, and
        // the loop ends.
        readNikonTag(tag, reader.take(std::min(size, reader.left())), exif);
    }
}

void miAVReadMoreMP4Metadata(const QString &path, MovieRecords &records)
{
    constexpr qint64 tailSize = 128 << 10;
    QFile file(path);
    // Only the last 128 KiB are searched, so that large movies needn't be read completely. Smaller
    // files are ignored.
    if (!file.open(QFile::ReadOnly) || file.size() < tailSize || !file.seek(file.size() - tailSize))
        return;
    const QByteArray tail = file.read(tailSize);
    const qsizetype start = tail.indexOf("<NonRealTimeMeta");
    if (start < 0)
        return;
    const QString xml = PMRStringFromUTF8(tail.sliced(start));
    readSonyDevice(xml, records.exif);
    if (const QString codec = PMRStringSimpleXMLParserFindTag(xml, "<VideoFrame videoCodec=");
        codec.size() > 3) {
        // Appended, because the comment may already contain other notes.
        records.exif.exifStrings[ExifText::UserComment] += "Sony Video Codec: " + codec;
        records.facts.videoCodec = codecCode(codec.toLatin1());
    }
}

void processSonyXML(const QString &xml, MovieRecords &records)
{
    readSonyDevice(xml, records.exif);
    const auto captureRate =
        float(leadingDouble(PMRStringSimpleXMLParserFindTag(xml, "captureFps=")).value_or(0));
    // Both sides are compared as float, since 29.97 as a float differs from 29.97 as a double. The
    // rate is only stored if it differs from that of the movie, for example 100 in a movie that
    // plays at 25.
    if (captureRate > 0 && captureRate != float(records.facts.frameRate))
        records.details.setDecimal(ItemDetail::SecondFrameRate, captureRate);
    if (xml.contains("<Metadata>"))
        readArriXml(xml, records);
}
