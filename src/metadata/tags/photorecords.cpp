/*
 * Turns the tag maps of a photo into EXIF, IPTC and detail records and packs them for a reply. The
 * conversion comes first, then the fallback date, and packing last, because it encodes the records
 * as they then stand. A tag that is missing from its map converts to an empty text or to 0, so few
 * places check for its presence.
 */
#include "metadata/tags/photorecords.h"

#include "catalog/records/exifvalues.h"
#include "core/text/strings.h"
#include "metadata/client/helperprotocol.h"
#include "metadata/tags/colorprofile.h"

#include <cmath>

namespace {
QString text(const QVariantMap &tags, const char *name)
{
    return tags.value(name).toString();
}

// A single text counts as a list of one. Several, such as two keywords, become one text with
// carriage returns between them.
QString lines(const QVariantMap &tags, const char *name)
{
    return tags.value(name).toStringList().join(u'\r');
}

QString firstText(std::initializer_list<QString> texts)
{
    for (const QString &one : texts) {
        if (!one.isEmpty())
            return one;
    }
    return {};
}

// Uses the first entry of a list, such as 200 of {200, 0}, because a tag can hold several numbers.
// An empty list or a text that isn't a number gives 0.
double number(const QVariantMap &tags, const char *name)
{
    const QVariant value = tags.value(name);
    return value.typeId() == QMetaType::QVariantList ? value.toList().value(0).toDouble() : value.toDouble();
}

// Degrees, minutes and seconds of {48, 30, 36} give 48 + 0.5 + 0.01 = 48.51, or -48.51 if the
// reference starts with `negative`. Absent parts count as 0, and so does a result that isn't
// finite.
double degrees(const QVariantMap &gps, const char *name, const char *reference, QChar negative)
{
    constexpr double parts = 60;
    const QVariantList angle = gps.value(name).toList();
    const double value = angle.value(0).toDouble() + angle.value(1).toDouble() / parts
        + angle.value(2).toDouble() / (parts * parts);
    const bool isFinite = std::isfinite(value);
    return !isFinite ? 0 : text(gps, reference).startsWith(negative, Qt::CaseInsensitive) ? -value : value;
}

// Without a unit, or with one that starts with neither M nor N, the distance counts as kilometres:
// 2 with "N" gives 3704, 2 alone gives 2000.
double metres(double distance, const QString &unit)
{
    constexpr double kilometre = 1000, mile = 1609.344, nauticalMile = 1852;
    return distance * (unit.startsWith(u'M') ? mile : unit.startsWith(u'N') ? nauticalMile : kilometre);
}

void takeCamera(const PhotoTags &tags, PhotoRecords &records)
{
    exifDataRecord &exif = records.exif;
    const QVariantMap &from = tags.exif;
    if (from.isEmpty())
        return;
    exif.exifVersion = convGetVersion(from, "ExifVersion");
    const double speed = number(from, "ISOSpeedRatings");
    // Limited before the cast, because a number beyond 16 bits has no defined result there: 102400
    // becomes 65535.
    exif.exifISOSpeedRating = quint16(qBound(0.0, speed > 0 ? speed : number(from, "ISOSpeed"), 65535.0));
    // If this gives 0, the shutter speed serves instead, as a negative power of two: 7 gives 1/128
    // of a second.
    exif.exifExposureTime = exifConvGetExposureTime(from, "ExposureTime");
    // Older cameras store only this value.
    if (exif.exifExposureTime == 0 && from.contains("ShutterSpeedValue"))
        exif.exifExposureTime =
            exifConvGetExposureTimeFromFloat(std::exp2(-number(from, "ShutterSpeedValue")));
    if (number(from, "FNumber") > 0 || number(from, "MaxApertureValue") > 0)
        exif.exifFNumber = exifConvGetFStop(from, "FNumber");
    exifSetCaptureDate(exif, exifDateOfText(text(from, "DateTimeOriginal")));
    exif.exifFocalLength = quint32(qRound(qBound(0.0, number(from, "FocalLength"), 100'000.0)));
    // The lowest bit tells whether the flash fired, and the others are dropped: 25 gives 1, 16
    // gives 0.
    exif.exifFlash = int(number(from, "Flash")) & 1;
    exif.exifExposureBias = float(number(from, "ExposureBiasValue"));
    exif.exifLensNameTemp = firstText({text(from, "LensModel"), text(tags.maker, "Canon.LensModel")});
    exif.exifStrings[ExifText::UserComment] =
        firstText({text(from, "UserComment"), text(tags.maker, "Canon.OwnerName")});
    exif.exifStrings[ExifText::ImageId] = text(from, "ImageUniqueID");
}

void takeFile(const PhotoTags &tags, exifDataRecord &exif)
{
    static constexpr struct {
        int index;
        const char *name;
    } texts[] = {
        {ExifText::ImageDescription, "ImageDescription"},
        {ExifText::CameraMake, "Make"},
        {ExifText::CameraModel, "Model"},
        {ExifText::Software, "Software"},
        {ExifText::Artist, "Artist"},
        {ExifText::Copyright, "Copyright"},
    };
    if (tags.tiff.isEmpty())
        return;
    for (const auto &row : texts)
        exif.exifStrings[row.index] = text(tags.tiff, row.name);
    if (exif.exifVersion == 0)
        exif.exifVersion = 1;
}

void takePosition(const QVariantMap &gps, exifDataRecord &exif)
{
    const double latitude = degrees(gps, "GPSLatitude", "GPSLatitudeRef", u'S');
    const double longitude = degrees(gps, "GPSLongitude", "GPSLongitudeRef", u'W');
    // Exactly 0 for both counts as no position, and then altitude and direction are skipped, too.
    // A single 0 is valid, as on the equator.
    if (latitude == 0 && longitude == 0)
        return;
    constexpr QStringView tilt = u"tilt:";
    if (exif.exifVersion == 0)
        exif.exifVersion = 1;
    exif.exifGPSVersion = gps.contains("GPSVersionID") ? convGetVersion(gps, "GPSVersionID") : 1;
    exifSetPosition(exif, latitude, longitude);
    exif.exifGPSBelowTheSea = number(gps, "GPSAltitudeRef") == 1;
    // The side of the sea level is kept apart in the flag above, so only the amount goes into the
    // fraction.
    exif.exifGPSAltitude = convDoubletoRational(std::abs(number(gps, "GPSAltitude")));
    exif.exifGPSDistance = metres(number(gps, "GPSDestDistance"), text(gps, "GPSDestDistanceRef"));
    exif.exifGPSAzimuth = number(gps, "GPSImgDirection");
    const QString satellites = text(gps, "GPSSatellites");
    // A text such as "tilt:12.5" gives 12.5. Any other text leaves the tilt as it was.
    if (satellites.startsWith(tilt))
        exif.exifGPSTilt = leadingDouble(QStringView(satellites).mid(tilt.size())).value_or(0);
}

void takeTexts(const QVariantMap &from, iptcFullData &iptc)
{
    static constexpr struct {
        int index;
        const char *name;
    } texts[] = {
        {IptcText::Caption, "Caption"},
        {IptcText::ObjectName, "ObjectName"},
        {IptcText::Headline, "Headline"},
        {IptcText::Instructions, "SpecialInstructions"},
        {IptcText::Credit, "Credit"},
        {IptcText::Source, "Source"},
        {IptcText::City, "City"},
        {IptcText::State, "ProvinceState"},
        {IptcText::Country, "CountryName"},
        {IptcText::TransmissionReference, "TransmissionReference"},
        {IptcText::Category, "Category"},
        {IptcText::CopyrightNotice, "Copyright"},
        {IptcText::BylineTitle, "BylineTitle"},
    };
    for (const auto &row : texts)
        iptc.texts[row.index] = text(from, row.name);
    iptc.texts[IptcText::CaptionWriter] = lines(from, "Writer");
    iptc.texts[IptcText::Byline] = lines(from, "Byline");
    iptc.texts[IptcText::Keywords] = lines(from, "Keywords");
    iptc.subLocation = text(from, "SubLocation");
    iptc.persons = lines(from, "Contact");
    iptc.urgency = qint16(PMRStringGetIntValue(text(from, "Urgency")));
    // A date without a time counts as midnight.
    iptc.dateCreated = convMakeTMTimeFromStrings(
        text(from, "DateCreated"), firstText({text(from, "TimeCreated"), "000000"}));
}
}

void thumbCreateExifAndIPTCData(const PhotoTags &tags, PhotoRecords &records)
{
    // Has to run first: takeFile and takePosition set the version to 1 only if it is still 0, so
    // that they don't replace the one from the camera.
    takeCamera(tags, records);
    takeFile(tags, records.exif);
    takePosition(tags.gps, records.exif);
    takeTexts(tags.iptc, records.iptc);
    records.iptc.iccProfile = colorProfileName(tags.iccProfile);
    if (const quint32 shots = tags.maker.value("Nikon3.ShutterCount").toUInt())
        records.details.setNumber(ItemDetail::ShutterCount, shots);
}

void fallBackOnDateOfLastEdit(const PhotoTags &tags, exifDataRecord &exif)
{
    // The check is inside the loop so that the second date is used only if the first gave none.
    for (const QString &date : {text(tags.exif, "DateTimeDigitized"), text(tags.tiff, "DateTime")}) {
        if (!exifHasCaptureDate(exif))
            exifSetCaptureDate(exif, exifDateOfText(date));
    }
}

void packRecords(PhotoRecords records, cgSimpleResult *result)
{
    if (!records.exif.exifLensNameTemp.isEmpty())
        records.details.setText(ItemDetail::LensName, records.exif.exifLensNameTemp);
    // A missing tag gives 0 as well, so a bias of 0 gets no detail.
    if (records.exif.exifExposureBias != 0)
        records.details.setDecimal(ItemDetail::ExposureBias, records.exif.exifExposureBias);
    result->compressedEXIFData = records.exif.encode();
    if (records.exif.exifLongCaptureDateTime)
        records.details.setNumber(ItemDetail::CaptureDate, records.exif.exifLongCaptureDateTime);
    result->itemExtrasFDA = records.details;
    result->setIptc(records.iptc);
}
