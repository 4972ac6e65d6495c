#pragma once

#include <QDateTime>
#include <QString>
#include <QVariantMap>

// Catalogue time: minutes since 1960, civil time without a zone; 0 = no date. A QDateTime that carries it
// is in Qt::UTC and never converted; the time zone counts only where a Unix time comes in or goes out.
using TMTime = quint32;
using MacSeconds = quint32; // classic seconds since 1904, civil time; 0 = no date

struct KVDateTimeRec {
    qint16 year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};

// 8 bytes in one little-endian number: year 0-15, month 16-23, day, hour, minute, second, zone 56-63.
using TMLongDateTime = quint64;

// The civil time of these fields; invalid when the calendar has no such day.
QDateTime civilDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);
// What a clock on the wall of this computer shows at a moment of Unix time, and back.
QDateTime civilFromUnixTime(qint64 unixTime);
qint64 unixTimeFromCivil(const QDateTime &civil);

// A date of any time spec stands for what its clock shows. 0 for dates outside 1904 to 2040.
MacSeconds KVGetDateTime();
KVDateTimeRec KVSecondsToDate(MacSeconds seconds);
MacSeconds convRemoveSecondsFromMacDate(MacSeconds seconds);
MacSeconds convCFDateRefToMacTime(const QDateTime &date);
QDateTime convMacDateTimeToCFDateRef(MacSeconds seconds);
quint64 KVTickCount(); // 1/60 s, monotonic

TMTime convMacTime2TamblorTime(MacSeconds seconds);
MacSeconds convTamblorTime2MacTime(TMTime t);
TMTime convCFDateRefToTamblorTime(const QDateTime &date);
TMTime convDarwinTimeToTamblorTime(qint64 unixTime); // in the local time zone
TMTime convUnixTime2TamblorTime(quint32 unixTime); // without a zone
TMTime convDOZZTime2TamblorTime(quint16 time, quint16 date);
TMTime makeTamblorFullDateTime(int year, int month, int day, int hour, int minute, int second);
QDateTime convTMTimeToNSDate(TMTime t);
TMLongDateTime convTMTimeToTMLongDateTime(TMTime t);
TMTime convLongDateTimeToTMTime(TMLongDateTime value);
TMLongDateTime convNSDateToTMLongDateTime(const QDateTime &date, TMLongDateTime old = 0);
QDateTime convTMLongDateTimeToNSDate(TMLongDateTime value); // invalid without year, month or day
TMTime convGetTMTime(const QVariantMap &dictionary, const QString &key);
TMTime convGetDate(const QVariantMap &dictionary, const QString &key); // the same

// Dates in the texts that foreign catalogues hold; 0 or an invalid date for what is none.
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
// The date column of a terminal's file listing; one with a time of day lies in the year before `today`.
TMTime convConvertTerminalDateTime(const QString &text, const QDate &today = QDate::currentDate());
quint32 convConvertiViewDuration(const QString &text);

QString convGetISODateStringFromTMTime(TMTime t);
QString convTMLongDateTimeToString(TMLongDateTime value);
QString convGetISODateStringFromLongDateTime(TMLongDateTime value);
QString convSecondsToHourTimeString(quint32 seconds);
QString PMRStringMakeDateTimeString(MacSeconds seconds, bool withTime, bool longForm);
QString PMRStringMakeCFDateTimeString(const QDateTime &date, bool withTime, bool longForm);
QString PMRStringMakeLongCFDateTimeString(const QDateTime &date);
