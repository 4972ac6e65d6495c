/*
 * Turns a packed record into texts for display. exifGetText() first decodes the numbers. It then
 * either picks one stored text straight from the packed bytes or lets makeText() look up a
 * formatting function in textMakers. exifAllInfoString() joins several of the same texts into one
 * line. Throughout, an empty string means that the record has no such value, and exifGetText()
 * reports it as Result::Failed.
 */
#include "catalog/records/exifrecord.h"
#include "catalog/records/exifvalues.h"
#include "core/base/format.h"
#include "core/base/results.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"
#include "core/values/values.texts.h"

namespace {

// One decimal place, so 28/10 becomes f2.8 and 80/10 becomes f8.0.
QString fNumber(const exifDataRecord &record)
{
    const double number = convRationalToFloat(record.exifFNumber);
    return number == 0 ? QString() : formatText("f%.1f", {number});
}

QString fNumberShort(const exifDataRecord &record)
{
    // Only a trailing .0 goes: f8.0 becomes f8, but f2.8 stays. An unknown f-number stays null,
    // because a null text doesn't end in .0.
    QString text = fNumber(record);
    if (text.endsWith(QLatin1String(".0")))
        text.chop(2);
    return text;
}

struct ExposureFormats {
    const char *wholeSeconds;
    const char *fraction;
    const char *seconds;
};

// Chooses the format from the stored fraction: 2/1 is whole seconds, 1/250 stays a fraction, and
// 5/2 becomes 2.5. If either half is 0, the time is unknown.
QString exposure(const exifDataRecord &record, const ExposureFormats &formats)
{
    const quint16 numerator = numeratorOf(record.exifExposureTime);
    const quint16 denominator = denominatorOf(record.exifExposureTime);
    if (numerator == 0 || denominator == 0)
        return {};
    // Must come before the comparison below, so that 1/1 reads as one second.
    if (denominator == 1)
        return formatText(formats.wholeSeconds, {numerator});
    if (numerator < denominator)
        return formatText(formats.fraction, {numerator, denominator});
    return formatText(formats.seconds, {convRationalToFloat(record.exifExposureTime)});
}

QString exposureLong(const exifDataRecord &record)
{
    return exposure(record, {"%u sec.", "%u / %u sec.", "%.1f sec."});
}

QString exposureShort(const exifDataRecord &record)
{
    return exposure(record, {"%us", "%u/%us", "%.1fs"});
}

// Null for 0.
QString numberText(const char *format, quint32 number)
{
    return number == 0 ? QString() : formatText(format, {number});
}

// The version consists of four characters, such as 0231 for 2.3.1.
QString version(const exifDataRecord &record)
{
    // A version of 1 marks a record without real EXIF data, so there are no four characters to
    // show. The second constant is the same number with its bytes in reverse order.
    constexpr quint32 noVersion = 1, noVersionSwapped = 0x01000000;
    if (record.exifVersion == noVersion || record.exifVersion == noVersionSwapped)
        return {};
    // Character 0 is in the most significant byte, so the shifts are 24, 16, 8 and 0.
    const auto character = [&record](int i) {
        return QString(QLatin1Char(char(record.exifVersion >> (24 - 8 * i))));
    };
    QStringList characters = {character(0), character(1), character(2), character(3)};
    // 0231 becomes 2.3.1. A first character other than 0 is kept, which gives four parts.
    if (characters.first() == QLatin1String("0"))
        characters.removeFirst();
    // This tests for a zero byte, not for the character 0: the bytes 30 32 32 00 become 2.2, while
    // 0220 becomes 2.2.0.
    if (characters.size() == 3 && (record.exifVersion & 0xFF) == 0)
        characters.removeLast();
    return characters.join(u'.');
}

QString captureDate(const exifDataRecord &record, bool withTime, bool longForm)
{
    // The long capture date isn't packed, so a decoded record has no other date to fall back on.
    if (record.exifDateTime == 0)
        return {};
    return PMRStringMakeDateTimeString(convTamblorTime2MacTime(record.exifDateTime), withTime, longForm);
}

QString captureDateTimeShort(const exifDataRecord &record)
{
    return captureDate(record, true, false);
}

QString positionDecimal(const exifDataRecord &record)
{
    if (record.exifGPSVersion == 0 || !record.hasPosition())
        return {};
    // No letters are printed here, so the sign must tell the hemisphere: south and west come out
    // negative.
    return formatText("%f %f",
        {exifConvertCoordinatesToFloat(record.exifGPSLattitude),
            exifConvertCoordinatesToFloat(record.exifGPSLongitude)});
}

QChar letter(const ExifCoordinate &coordinate, char otherwise)
{
    // A coordinate without a letter is shown as north or east, which agrees with
    // exifConvertCoordinatesToFloat(), where only S and W are negative.
    return QLatin1Char(coordinate.reference ? coordinate.reference : otherwise);
}

QString position(const exifDataRecord &record)
{
    if (record.exifGPSVersion == 0 || !record.hasPosition())
        return {};
    const ExifCoordinate &latitude = record.exifGPSLattitude;
    const ExifCoordinate &longitude = record.exifGPSLongitude;
    return Text::PositionInDegrees(letter(latitude, 'N'), convRationalToFloat(latitude.degrees),
        convRationalToFloat(latitude.minutes), convRationalToFloat(latitude.seconds), letter(longitude, 'E'),
        convRationalToFloat(longitude.degrees), convRationalToFloat(longitude.minutes),
        convRationalToFloat(longitude.seconds));
}

QString altitudeText(const exifDataRecord &record)
{
    // Tests the optional, not the number, so an altitude of exactly 0 would still be printed as
    // 0.0 m. numberText() can't make this distinction.
    const std::optional<double> metres = record.altitude();
    return metres ? formatText("%.1f m", {*metres}) : QString();
}

QString altitudeNumber(const exifDataRecord &record)
{
    const std::optional<double> metres = record.altitude();
    return metres ? formatText("%li", {qRound(*metres)}) : QString();
}

// Direction and tilt are stored together. If both are 0, neither is known.
bool hasView(const exifDataRecord &record)
{
    return record.exifGPSAzimuth != 0 || record.exifGPSTilt != 0;
}

QString azimuth(const exifDataRecord &record)
{
    // Cuts off the decimals: 89.9 becomes 89. An azimuth of 0 is shown as long as the tilt isn't
    // 0.
    return hasView(record) ? QString::number(int(record.exifGPSAzimuth)) : QString();
}

QString azimuthDegrees(const exifDataRecord &record)
{
    // Without this test, an unknown azimuth would become a lone degree sign, which is not empty
    // and would pass for a value.
    return hasView(record) ? azimuth(record) + u'°' : QString();
}

QString tilt(const exifDataRecord &record)
{
    return hasView(record) ? QString::number(int(record.exifGPSTilt)) : QString();
}

// Links a text code to the function that makes it. make is a plain function pointer, so lambdas in
// the table can't capture anything.
struct TextMaker {
    ExifText::Code index;
    QString (*make)(const exifDataRecord &);
    bool withoutExif = false; // also used for records that contain only a position
};

// makeText() searches by code, so the order of the rows doesn't matter. A new text needs a row
// here, or else it is always empty. Each function must return an empty string if its value is
// unknown.
constexpr TextMaker textMakers[] = {
    {ExifText::FNumber, fNumber},
    {ExifText::ExposureTime, exposureLong},
    {ExifText::FocalLength, [](const auto &record) { return numberText("%li mm", record.exifFocalLength); }},
    {ExifText::IsoSpeed, [](const auto &record) { return numberText("%i", record.exifISOSpeedRating); }},
    {ExifText::Version, version},
    {ExifText::CaptureDateLong, [](const auto &record) { return captureDate(record, true, true); }},
    {ExifText::Flash, [](const auto &record) { return record.exifFlash ? Text::Yes() : Text::No(); }},
    {ExifText::PositionDecimal, positionDecimal, true},
    {ExifText::CaptureDateTimeShort, captureDateTimeShort},
    {ExifText::CaptureDateShort, [](const auto &record) { return captureDate(record, false, false); }},
    {ExifText::Altitude, altitudeText},
    {ExifText::Position, position, true},
    {ExifText::Azimuth, azimuthDegrees},
    {ExifText::Tilt, tilt},
    {ExifText::Distance,
        [](const auto &record) { return numberText("%li m", quint32(record.exifGPSDistance)); }},
    {ExifText::ExposureTimeShort, exposureShort},
    {ExifText::FocalLengthShort,
        [](const auto &record) { return numberText("%limm", record.exifFocalLength); }},
    {ExifText::FNumberShort, fNumberShort},
    {ExifText::AzimuthNumber, azimuth},
    {ExifText::AltitudeNumber, altitudeNumber},
    {ExifText::CaptureDateTimeShort2, captureDateTimeShort},
    {ExifText::CaptureDateIso,
        [](const auto &record) {
            return record.exifDateTime == 0 ? QString() : convGetISODateStringFromTMTime(record.exifDateTime);
        }},
};

QString makeText(const exifDataRecord &record, ExifText::Code index)
{
    for (const TextMaker &maker : textMakers) {
        // An EXIF version of 0 silences all rows but those marked withoutExif. Otherwise Flash
        // would answer No for a photo about which no camera has said anything.
        if (maker.index == index)
            return record.exifVersion != 0 || maker.withoutExif ? maker.make(record) : QString();
    }
    return {};
}
}

int exifGetText(QByteArrayView packed, ExifText::Code index, QString *text)
{
    *text = QString();
    // Needed even for stored texts: it tells a missing record from a missing text, and it doesn't
    // spend time on unpacking all the texts.
    const std::optional<exifDataRecord> record = exifDataRecord::decodeNumbers(packed);
    if (!record)
        return Result::NoExifRecord;
    *text = index < ExifText::StoredTexts ? PMRStringFromUTF8(exifStoredText(packed, index))
                                          : makeText(*record, index);
    return text->isEmpty() ? Result::Failed : Result::Ok;
}

QString exifAllInfoString(QByteArrayView packed)
{
    const std::optional<exifDataRecord> record = exifDataRecord::decodeNumbers(packed);
    if (!record)
        return {};
    // The prefix is added only to an existing number. A bare ISO would not be empty and would
    // survive the removal below.
    const QString iso = makeText(*record, ExifText::IsoSpeed);
    QStringList parts = {makeText(*record, ExifText::FNumberShort),
        makeText(*record, ExifText::FocalLengthShort), makeText(*record, ExifText::ExposureTimeShort),
        iso.isEmpty() ? iso : QLatin1String("ISO") + iso};
    // Removes unknown values before joining, so no stray commas appear: without an exposure time,
    // the result is f8, 50mm, ISO100.
    parts.removeAll(QString());
    return parts.join(QStringLiteral(", "));
}
