#pragma once

#include <QString>
#include <QVariantMap>

// A fraction with the numerator in the low half and the denominator in the high half. If either is 0, the
// value is 0.
using PackedRational = quint32;

double convRationalToFloat(PackedRational r);
PackedRational convDoubletoRational(double x);
PackedRational convFStopToRational(const QString &text);
PackedRational convExposureToRational(const QString &text);
double radians(double degrees);

struct DegreesMinutesSeconds {
    int degrees = 0;
    int minutes = 0;
    double seconds = 0; // rounded to three decimals
};
DegreesMinutesSeconds splitDegrees(double value); // ignores the sign, which the caller must handle

QString convGPSLatitudeToString(double x);
QString convGPSLongitudeToString(double x);
QString convGetCoordinateString(double latitude, double longitude);

// Four-character codes. In memory, the bytes of the number are the characters.
QString PMRStringMakeOSTypeString(quint32 code);
QString convOSTypeToString(quint32 code);
quint32 convStringToOSType(const QString &s);
QString convTMVersionToString(quint32 code);
quint32 convGetVersion(const QVariantMap &dictionary, const QString &key);

constexpr quint32 otherFileSystem = 3; // also stands for an unknown one
QString confFilesystemToString(quint32 code);
QString confMediatypeToString(quint32 code, bool qualified);

quint16 convGetUInt16(const QVariantMap &dictionary, const QString &key);
quint32 convGetUInt32(const QVariantMap &dictionary, const QString &key);
quint64 convGetUInt64(const QVariantMap &dictionary, const QString &key);
float convGetFloat(const QVariantMap &dictionary, const QString &key);
double convGetDouble(const QVariantMap &dictionary, const QString &key);
bool convGetBoolean(const QVariantMap &dictionary, const QString &key);
qint32 convGetNumberFromArray(const QVariantList &array, qsizetype index);
QString convCopyPMRStringRef(const QVariantMap &dictionary, const QString &key);
QString convCopyPMRStringRefFromArrayOfStrings(const QVariantMap &dictionary, const QString &key);
quint64 convGetUInt64FromDictString(const QVariantMap &dictionary, const QString &key);
double confGetSafeDoubleValue(const QString &text);
quint64 convGetSizeFromStringWithUnit(const QString &text);
