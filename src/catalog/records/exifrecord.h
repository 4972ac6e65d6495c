#pragma once

#include "core/stores/flexstore.h"
#include "core/values/conversions.h"
#include "core/values/dates.h"

#include <QStringList>
#include <array>
#include <optional>

constexpr PackedRational makeRational(quint16 numerator, quint16 denominator)
{
    return PackedRational(denominator) << 16 | numerator;
}
constexpr quint16 numeratorOf(PackedRational r)
{
    return quint16(r);
}
constexpr quint16 denominatorOf(PackedRational r)
{
    return quint16(r >> 16);
}

// Latitude or longitude. If all numbers are 0, there is no position. A position on the equator has
// denominators other than 0.
struct ExifCoordinate {
    PackedRational degrees = 0;
    PackedRational minutes = 0;
    PackedRational seconds = 0;
    char reference = 0; // N, S, E or W

    bool operator==(const ExifCoordinate &) const = default;
};

// What exifGetText() can return. Everything up to ImageId is stored as text; the rest is made from the
// record's numbers.
namespace ExifText {
enum Code : int {
    ImageDescription = 0,
    CameraMake,
    CameraModel,
    Software,
    Artist,
    Copyright,
    UserComment, // the owner's name if there is no comment
    ImageId,
    StoredTexts,

    FNumber = 108, // f8.0
    ExposureTime = 109, // 1 / 250 sec.
    FocalLength = 110, // 50 mm
    IsoSpeed = 111,
    Version = 112,
    CaptureDateLong = 113,
    Flash = 116,
    PositionDecimal = 117,
    CaptureDateTimeShort = 118,
    CaptureDateShort = 119,
    Altitude = 120, // 12.0 m
    Position = 121, // degrees, minutes, seconds
    Azimuth = 122, // 90°
    Tilt = 123,
    Distance = 124,
    ExposureTimeShort = 125, // 1/250s
    FocalLengthShort = 126, // 50mm
    FNumberShort = 127, // f8
    AzimuthNumber = 134,
    AltitudeNumber = 135,
    CaptureDateTimeShort2 = 136,
    CaptureDateIso = 137,
};
}

// What a camera says about a photo, packed under ItemField::Exif. Big-endian; bytes not listed here are 0:
//    0  "exi1"                            48  u32  GPS version; GPS values only with a position
//    4  u16  bytes of all texts           52  6 x u16  latitude: numerators, denominators
//    6  u16  size of this head, 120       64  u8  its letter
//    8  u32  EXIF version                 66  6 x u16  longitude    78  u8  its letter
//   12  u32  focal length in mm           80  2 x u16  altitude in m    84  u8  1 = below the sea
//   16  u8   1 = flash fired              86  u16  number of texts, 8
//   18  u16  ISO speed                    88  8 x u16  length of each text
//   20  u32  capture date                108  u16  azimuth x 128 + tilt
//   32  2 x u16  exposure time in s      110  u16  distance in m / 10
//   36  2 x u16  f-number                120  the texts, UTF-8
struct exifDataRecord {
    quint32 exifVersion = 0; // four characters; 1 = only TIFF or GPS values; 0 = no EXIF
    bool exifFlash = false;
    TMTime exifDateTime = 0;
    quint16 exifISOSpeedRating = 0;
    PackedRational exifExposureTime = 0;
    PackedRational exifFNumber = 0;
    quint32 exifFocalLength = 0;
    quint32 exifGPSVersion = 0; // 0 = no position
    ExifCoordinate exifGPSLattitude;
    ExifCoordinate exifGPSLongitude;
    bool exifGPSBelowTheSea = false;
    PackedRational exifGPSAltitude = 0;
    double exifGPSTilt = 0; // 0 to 127
    double exifGPSDistance = 0; // in meters
    double exifGPSAzimuth = 0; // 0 to 360
    std::array<QString, ExifText::StoredTexts> exifStrings;

    // The readers pass these on to the item's details. They aren't packed.
    TMLongDateTime exifLongCaptureDateTime = 0;
    float exifExposureBias = 0;
    QString exifLensNameTemp;

    bool hasPosition() const;
    std::optional<double> altitude() const; // negative below sea level; empty if unknown

    // Null if there is nothing to store. If the texts exceed 65,535 bytes in total, the longest ones are
    // shortened.
    QByteArray encode() const;
    static std::optional<exifDataRecord> decode(QByteArrayView packed);
    // Skips the texts, which take the most time to decode.
    static std::optional<exifDataRecord> decodeNumbers(QByteArrayView packed);
};

// Appends the record to the fields of a new item. Returns false if there was nothing to store.
bool exifCompressAndSaveData(const exifDataRecord &record, quint32 item, flexDynArray &fields);

// Returns one stored text in UTF-8 without unpacking the others. Empty if it is missing or its length is
// wrong.
QByteArrayView exifStoredText(QByteArrayView packed, ExifText::Code index);
std::array<QByteArrayView, ExifText::StoredTexts> exifStoredTexts(QByteArrayView packed);

// Returns 0, -13 if there is no record, or -1 if the record has no such value.
int exifGetText(QByteArrayView packed, ExifText::Code index, QString *text);
QString exifAllInfoString(QByteArrayView packed); // f8, 50mm, 1/250s, ISO100

struct ExifPosition {
    double latitude = 0;
    double longitude = 0;
    double altitude = 0; // negative below sea level
    double azimuth = 0;
    double tilt = 0;
    double distance = 0;
    bool operator==(const ExifPosition &) const = default;
};
std::optional<ExifPosition> exifGetGPSValues(QByteArrayView packed);
double exifGetAltitude(QByteArrayView packed); // 0 if unknown
quint32 exifGetFocalLength(QByteArrayView packed);
