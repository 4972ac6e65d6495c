/*
 * Fills the gaps in a camera record with values from XMP. What the record already has stays, so
 * each step first tests for the mark of a missing value: 0, an empty text or a denominator of 0.
 * Position and exposure are read through CameraTexts, which turns missing properties into null
 * texts. If the exposure step finds something typical of photos, a record with version 0 gets
 * version 1.
 */
#include "catalog/records/exifvalues.h"
#include "core/text/strings.h"
#include "metadata/xmp/xmpmeta.h"
#include "metadata/xmp/xmpreading.h"
#include "metadata/xmp/xmpvalues.h"

using XmpSchema::tiff;

namespace {
// Camera values as texts, exactly as in the packet. Missing values are null.
class CameraTexts {
public:
    explicit CameraTexts(const XmpMeta &meta)
        : m_meta(meta)
    {
    }
    QString operator[](const char *property) const
    {
        return m_meta.property(XmpSchema::exif, property).value_or(QString());
    }

private:
    // Only a reference, so the XmpMeta has to outlive this object.
    const XmpMeta &m_meta;
};

// The letter for the direction is part of the text, or separate as in EXIF.
ExifCoordinate coordinate(QString text, const QString &reference)
{
    // A separate reference wins over a letter in the text: "48,8.5N" with the reference "S"
    // becomes "48,8.5S". Without a separate reference the text stays as it is.
    if (!text.isEmpty() && !reference.isEmpty()) {
        if (text.back().isLetter())
            text.chop(1);
        text.append(reference.front());
    }
    ExifCoordinate angle;
    xmpParseGPSCoordinate(text, &angle);
    return angle;
}

void readPosition(const CameraTexts &texts, exifDataRecord &exif)
{
    // Seconds with a denominator of 0 mark a missing coordinate. XMP is used only if both are
    // missing, so a position never mixes two sources.
    if (denominatorOf(exif.exifGPSLattitude.seconds) == 0
        && denominatorOf(exif.exifGPSLongitude.seconds) == 0) {
        const ExifCoordinate latitude = coordinate(texts["GPSLatitude"], texts["GPSLatitudeRef"]);
        const ExifCoordinate longitude = coordinate(texts["GPSLongitude"], texts["GPSLongitudeRef"]);
        // Zero for both counts as no position. A place on the equator passes because its longitude
        // isn't 0.
        const bool isZero =
            exifConvertCoordinatesToFloat(latitude) == 0 && exifConvertCoordinatesToFloat(longitude) == 0;
        if (latitude.reference && longitude.reference && !isZero) {
            exif.exifGPSLattitude = latitude;
            exif.exifGPSLongitude = longitude;
            exif.exifGPSVersion = 1;
        }
    }
    const QString altitude = texts["GPSAltitude"];
    if (exif.exifGPSAltitude == 0 && !altitude.isEmpty()) {
        exif.exifGPSAltitude = exifConvGetRationalFromString(altitude);
        // A numerator of 0 can mean that the text is no fraction, so it is read again as a decimal
        // number.
        if (numeratorOf(exif.exifGPSAltitude) == 0)
            exif.exifGPSAltitude = convDoubletoRational(PMRStringGetDoubleValue(altitude));
        // Set only together with the altitude, so the height and its direction come from the same
        // source.
        exif.exifGPSBelowTheSea = texts["GPSAltitudeRef"] == "1";
    }
    if (exif.exifGPSAzimuth == 0)
        exif.exifGPSAzimuth = convRationalToFloat(exifConvGetRationalFromString(texts["GPSImgDirection"]));
}

// Reads a text such as -1/3.
double ratio(const QString &text)
{
    // For -1/3 the divisor is 3 and the leading number -1, so the result is about -0.33. A text
    // without a slash has no divisor and gives 0.
    const double divisor = leadingDouble(text.section('/', 1)).value_or(0);
    return divisor != 0 ? leadingDouble(text).value_or(0) / divisor : 0;
}

// Returns true if it has found a value that only photos have.
bool readExposure(const XmpMeta &meta, const CameraTexts &texts, exifDataRecord &exif)
{
    bool found = false;
    // Only values that pass through here, and the capture date, count as found. Aperture, exposure
    // bias and flash are filled in without affecting the result.
    const auto fill = [&found](auto &value, auto told) {
        if (value == 0 && told != 0) {
            value = told;
            found = true;
        }
    };
    if (denominatorOf(exif.exifFNumber) == 0)
        exif.exifFNumber = exifConvGetRationalFromString(texts["FNumber"]);
    if (denominatorOf(exif.exifExposureTime) == 0) {
        // A denominator of 0 can leave other bits set, but fill() accepts a new value only if the
        // old one is 0.
        exif.exifExposureTime = 0;
        fill(exif.exifExposureTime, exifConvGetExposureTimeFromString(texts["ExposureTime"]));
    }
    fill(exif.exifFocalLength,
        quint32(qRound(convRationalToFloat(exifConvGetRationalFromString(texts["FocalLength"])))));
    if (exif.exifISOSpeedRating == 0 && meta.itemCount(XmpSchema::exif, "ISOSpeedRatings") > 0) {
        const int speed = PMRStringGetIntValue(texts["ISOSpeedRatings[1]"]);
        // Limited to what 16 bits can hold: 102400 becomes 65535 instead of wrapping around.
        fill(exif.exifISOSpeedRating, quint16(qBound(0, speed, 65535)));
    }
    if (exif.exifExposureBias == 0)
        exif.exifExposureBias = float(ratio(texts["ExposureBiasValue"]));
    constexpr quint32 hasNoCamera = 1;
    if (exif.exifVersion <= hasNoCamera)
        exif.exifFlash = exif.exifFlash || texts["Flash/exif:Fired"] == "True";
    // Tested again after setting, because the text may be missing or contain no date.
    if (!exifHasCaptureDate(exif)) {
        exifSetCaptureDate(exif, exifDateOfText(texts["DateTimeOriginal"]));
        found |= exifHasCaptureDate(exif);
    }
    return found;
}
}

void xmpReadExif(const XmpMeta &meta, exifDataRecord &exif)
{
    const CameraTexts texts(meta);
    readPosition(texts, exif);
    const auto fillText = [&](int index, const char *property) {
        if (exif.exifStrings[index].isEmpty())
            exif.exifStrings[index] = meta.property(tiff, property).value_or(QString());
    };
    fillText(ExifText::CameraMake, "Make");
    fillText(ExifText::CameraModel, "Model");
    if (exif.exifLensNameTemp.isEmpty())
        exif.exifLensNameTemp = meta.property(XmpSchema::exifAux, "Lens").value_or(QString());
    if (readExposure(meta, texts, exif) && exif.exifVersion == 0)
        exif.exifVersion = 1;
}
