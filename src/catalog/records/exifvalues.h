#pragma once

#include "catalog/records/exifrecord.h"

#include <QVariantMap>

// These convert the values and texts found in files to those of exifDataRecord. 0 means "not known".
PackedRational exifConvGetFStop(const QVariantMap &dictionary, const QString &key);
PackedRational exifConvGetExposureTime(const QVariantMap &dictionary, const QString &key);
PackedRational exifConvGetExposureTimeFromFloat(double seconds);
PackedRational exifConvGetExposureTimeFromString(const QString &text); // 1/250
PackedRational exifConvGetApertureFromString(const QString &text); // f2.8 or f2,8
std::optional<PackedRational> exifConvGetGPSAltitudeFromString(const QString &text); // 123,4m
PackedRational exifSetRationalFromInt(quint32 number);

// Reads year, month, day, hour, minute and second, as in 2019:07:28 14:03:59. A missing month and day become
// July 1, a missing time becomes midnight.
QDateTime exifDateOfText(const QString &text);
TMTime exifParseDate(const QString &text); // 0 also for dates outside the range of catalog time
TMLongDateTime exifParseLongDateAndTime(const QString &text); // also reads 28.7.2019

// Use this to find out whether a photo has a capture date. Catalog time can't express the first minute of
// 1960 or dates outside of 1904 to 2040, so a date may be stored only in the long format.
bool exifHasCaptureDate(const exifDataRecord &record);
void exifSetCaptureDate(exifDataRecord &record, const QDateTime &date); // ignores invalid dates

// Converts the absolute value of an angle; the caller sets the letter. An angle of 0 is stored as a real 0,
// not as "no position".
ExifCoordinate exifConvertDoubleToCoordinates(double degrees);
double exifConvertCoordinatesToFloat(const ExifCoordinate &coordinate);
bool exifCoordinatesAreZero(const ExifCoordinate &coordinate);
// Reads N 051° 30' 12.34: letter, degrees, minutes, seconds and hundredths in fixed columns.
ExifCoordinate exifConvGetGPSDataFromString(const QString &text);
// Sets both angles and their letters. 0 and 0 means no position.
void exifSetPosition(exifDataRecord &record, double latitude, double longitude);
