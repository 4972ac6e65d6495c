#pragma once

#include "catalog/records/exifrecord.h"

#include <QVariantMap>

// From the values and texts that files carry to those of exifDataRecord. 0 stands for "not known".
PackedRational exifConvGetFStop(const QVariantMap &dictionary, const QString &key);
PackedRational exifConvGetExposureTime(const QVariantMap &dictionary, const QString &key);
PackedRational exifConvGetExposureTimeFromFloat(double seconds);
PackedRational exifConvGetExposureTimeFromString(const QString &text); // 1/250
PackedRational exifConvGetApertureFromString(const QString &text); // f2.8 or f2,8
std::optional<PackedRational> exifConvGetGPSAltitudeFromString(const QString &text); // 123,4m
PackedRational exifSetRationalFromInt(quint32 number);

// Year, month, day, hour, minute and second, as in 2019:07:28 14:03:59; what is missing counts as the
// first of July at midnight.
QDateTime exifDateOfText(const QString &text);
TMTime exifParseDate(const QString &text); // 0 also for dates that catalog time can't hold
TMLongDateTime exifParseLongDateAndTime(const QString &text); // also 28.7.2019

// When a photo was taken. Catalog time can't hold the first minute of 1960 and dates outside of 1904 to 2040,
// so the record also has the long date, and only these tell whether there is a date at all.
bool exifHasCaptureDate(const exifDataRecord &record);
void exifSetCaptureDate(exifDataRecord &record, const QDateTime &date); // an invalid one changes nothing

// The amount of an angle; its letter is the caller's. An angle of 0 is written as one, not as "none".
ExifCoordinate exifConvertDoubleToCoordinates(double degrees);
double exifConvertCoordinatesToFloat(const ExifCoordinate &coordinate);
bool exifCoordinatesAreZero(const ExifCoordinate &coordinate);
// N 051° 30' 12.34: letter, degrees, minutes, seconds and hundredths in fixed columns.
ExifCoordinate exifConvGetGPSDataFromString(const QString &text);
// Both angles with their letters; 0 and 0 means no position.
void exifSetPosition(exifDataRecord &record, double latitude, double longitude);
