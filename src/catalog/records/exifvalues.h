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
TMTime exifParseDate(const QString &text);
TMTime exifConvGetDate(const QVariantMap &dictionary, const QString &key);
TMLongDateTime exifParseLongDateAndTime(const QString &text); // also 28.7.2019
TMLongDateTime exifConvGetLongDateTime(const QVariantMap &dictionary, const QString &key);

// The amount of an angle; its letter is the caller's. An angle of 0 is written as one, not as "none".
ExifCoordinate exifConvertDoubleToCoordinates(double degrees);
double exifConvertCoordinatesToFloat(const ExifCoordinate &coordinate);
bool exifCoordinatesAreZero(const ExifCoordinate &coordinate);
// N 051° 30' 12.34: letter, degrees, minutes, seconds and hundredths in fixed columns.
ExifCoordinate exifConvGetGPSDataFromString(const QString &text);
// Both angles with their letters; 0 and 0 means no position.
void exifSetPosition(exifDataRecord &record, double latitude, double longitude);
