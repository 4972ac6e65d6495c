#pragma once

#include <QDateTime>
#include <QString>
#include <QVariantMap>

// Catalog time: minutes since 1960 in civil time, without a time zone. 0 means no date. In a QDateTime, it is
// marked as Qt::UTC and never converted. Time zones matter only where a Unix time comes in or goes out.
using TMTime = quint32;
using MacSeconds = quint32; // seconds since 1904 in civil time; 0 means no date

struct KVDateTimeRec {
    qint16 year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};

// One little-endian number of 8 bytes: year in bits 0-15, month 16-23, then day, hour, minute, second, and
// zone in 56-63.
using TMLongDateTime = quint64;

// Invalid if the calendar has no such day.
QDateTime civilDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);
// Convert between Unix time and what a clock on this computer's wall shows at that moment.
QDateTime civilFromUnixTime(qint64 unixTime);
qint64 unixTimeFromCivil(const QDateTime &civil);

// A QDateTime counts as the time its clock shows, whatever its time spec. Dates outside 1904 to 2040 become
// 0.
MacSeconds KVGetDateTime();
KVDateTimeRec KVSecondsToDate(MacSeconds seconds);
MacSeconds convRemoveSecondsFromMacDate(MacSeconds seconds);
MacSeconds convCFDateRefToMacTime(const QDateTime &date);
QDateTime convMacDateTimeToCFDateRef(MacSeconds seconds);
quint64 KVTickCount(); // in 1/60 seconds; never goes back

TMTime convMacTime2TamblorTime(MacSeconds seconds);
MacSeconds convTamblorTime2MacTime(TMTime t);
TMTime convCFDateRefToTamblorTime(const QDateTime &date);
TMTime convDarwinTimeToTamblorTime(qint64 unixTime); // converts to the local time zone
TMTime convUnixTime2TamblorTime(quint32 unixTime); // ignores time zones
TMTime convDOZZTime2TamblorTime(quint16 time, quint16 date);
TMTime makeTamblorFullDateTime(int year, int month, int day, int hour, int minute, int second);
QDateTime convTMTimeToNSDate(TMTime t);
TMLongDateTime convTMTimeToTMLongDateTime(TMTime t);
TMTime convLongDateTimeToTMTime(TMLongDateTime value);
TMLongDateTime convNSDateToTMLongDateTime(const QDateTime &date, TMLongDateTime old = 0);
QDateTime convTMLongDateTimeToNSDate(TMLongDateTime value); // invalid if the year, month or day is missing
TMTime convGetTMTime(const QVariantMap &dictionary, const QString &key);
TMTime convGetDate(const QVariantMap &dictionary, const QString &key); // same as convGetTMTime()

// Dates in the text formats of other catalog programs. Returns 0 or an invalid date if the text isn't a date.
TMTime convMakeTMTimeFromStrings(const QString &date, const QString &time);
TMTime convGetGermanDateTimeAsTMTime(const QVariantMap &dictionary, const QString &key);
TMTime convGetTMTimeFromDateAndTimeString(const QString &date, const QString &time);
MacSeconds convGetMacTimeFromWhereIsItDateAndTimeString(const QString &date, const QString &time);
TMTime convConvertiViewDate(const QString &text);
TMTime convConvertiViewDateTime(const QString &text);
TMTime convConvertCumulusDateTime(const QString &text);
TMTime convConvertDCMDateTime(const QString &text);
TMTime convConvertPortfolioDateTime(const QString &text);
MacSeconds convConvertBRUDateToMacTime(const QString &text);
QDateTime convISODateStringToNSDate(const QString &text);
// The date column of a file listing in a terminal. Dates with a time are from the year before `today`.
TMTime convConvertTerminalDateTime(const QString &text, const QDate &today = QDate::currentDate());
quint32 convConvertiViewDuration(const QString &text);

QString convGetISODateStringFromTMTime(TMTime t);
QString convTMLongDateTimeToString(TMLongDateTime value);
QString convGetISODateStringFromLongDateTime(TMLongDateTime value);
QString convSecondsToHourTimeString(quint32 seconds);
QString PMRStringMakeDateTimeString(MacSeconds seconds, bool withTime, bool longForm);
QString PMRStringMakeCFDateTimeString(const QDateTime &date, bool withTime, bool longForm);
QString PMRStringMakeLongCFDateTimeString(const QDateTime &date);
