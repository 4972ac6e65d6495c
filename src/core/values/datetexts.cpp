// Dates as texts: in other programs' catalogs, and for people.
#include "core/values/datedetail.h"
#include "core/values/dates.h"

#include "core/base/localeformats.h"
#include "core/base/userlocale.h"
#include "core/values/datescanner.h"

#include <QRegularExpression>

// Used for scanning as well as for writing, so the texts written here can be read back.
static const char isoPattern[] = "yyyy-MM-d HH:mm:ss"; // days below 10 have one digit

static QString joined(const QString &date, const QString &time)
{
    // If the time is empty, the scanner trims the space at the end, and the pattern's space then
    // finds nothing. A date without a time is therefore refused.
    return date + ' ' + time;
}

// "20240131" and "154500+0100" give 15:45 on that day. The scan stops in front of the plus sign,
// which is allowed because it isn't a digit.
TMTime convMakeTMTimeFromStrings(const QString &date, const QString &time)
{
    // A time zone can follow, but catalog time is the local time there.
    return convCFDateRefToTamblorTime(scanDate(joined(date, time), "yyyyMMdd HHmmss"));
}

TMTime convGetGermanDateTimeAsTMTime(const QVariantMap &dictionary, const QString &key)
{
    // A missing key gives an empty text, which doesn't match, and so the result is 0. "31.12.99
    // 23:15" is in 1999.
    return convCFDateRefToTamblorTime(scanDate(dictionary.value(key).toString(), "dd.MM.yy HH:mm"));
}

TMTime convGetTMTimeFromDateAndTimeString(const QString &date, const QString &time)
{
    // "1/5/2024" and "3:07:09 PM" give 5 January, 15:07. The seconds are read to get to the AM or
    // PM but are lost in catalog time.
    return convCFDateRefToTamblorTime(scanDate(joined(date, time), "MM/dd/yyyy h:m:s a"));
}

MacSeconds convGetMacTimeFromWhereIsItDateAndTimeString(const QString &date, const QString &time)
{
    // The result is in Mac seconds, so unlike in the functions for catalog time, the seconds are
    // kept.
    return convCFDateRefToMacTime(scanDate(joined(date, time), "yyyy-MM-dd HH:mm:ss"));
}

TMTime convConvertiViewDate(const QString &text)
{
    // Without a time in the pattern, the result is midnight, even if a time follows in the text.
    return convCFDateRefToTamblorTime(scanDate(text, "yyyy:MM:d"));
}

TMTime convConvertiViewDateTime(const QString &text)
{
    return convCFDateRefToTamblorTime(scanDate(text, "yyyy:MM:d HH:mm:ss"));
}

TMTime convConvertCumulusDateTime(const QString &text)
{
    return convCFDateRefToTamblorTime(convISODateStringToNSDate(text));
}

TMTime convConvertDCMDateTime(const QString &text)
{
    return convCFDateRefToTamblorTime(scanDate(text, "d MMM yyyy HH:mm"));
}

TMTime convConvertPortfolioDateTime(const QString &text)
{
    return convCFDateRefToTamblorTime(scanDate(text, "dd/MM/yy HH:mm"));
}

MacSeconds convConvertBRUDateToMacTime(const QString &text)
{
    // The year comes last, as in "Wed Jan 31 15:45:00 2024". The name of the weekday is skipped
    // without comparing it to the date.
    return convCFDateRefToMacTime(scanDate(text, "EEE MMM d HH:mm:ss yyyy"));
}

QDateTime convISODateStringToNSDate(const QString &text)
{
    return scanDate(text, isoPattern);
}

TMTime convConvertTerminalDateTime(const QString &text, const QDate &today)
{
    // The words must be separated by single spaces. Two spaces in a row, as in a padded column,
    // produce an empty fourth word and the result 0.
    const QStringList words = text.split(' ');
    if (words.size() != 3)
        return 0;
    const auto inYear = [&words](const QString &year) {
        return scanDate(words[0] + ' ' + words[1] + ' ' + year, "MMM d yyyy");
    };
    // A listing shows either a time or a year in the third column. The time just tells that the
    // year is missing and isn't part of the result, which is midnight.
    const bool hasTimeForYear = words[2].contains(':');
    if (!hasTimeForYear)
        return convCFDateRefToTamblorTime(inYear(words[2]));
    const QDateTime date = inYear(QString::number(today.year()));
    // On 10 March 2024, "Dec 24 10:30" would lie in the future, so it belongs to 2023. The
    // previous year also applies if the day doesn't exist in this one: in 2025, "Feb 29" is taken
    // from 2024.
    if (date.isValid() && date.date() <= today)
        return convCFDateRefToTamblorTime(date);
    return convCFDateRefToTamblorTime(inYear(QString::number(today.year() - 1)));
}

quint32 convConvertiViewDuration(const QString &text)
{
    // Anchored only at the start, so more text can follow the seconds.
    static const QRegularExpression pattern("^(\\d\\d):(\\d\\d):(\\d\\d)");
    const QRegularExpressionMatch match = pattern.match(text);
    // "01:02:03" gives 3723. Without a match, the captured texts are empty and convert to 0.
    return match.captured(1).toUInt() * 3600 + match.captured(2).toUInt() * 60 + match.captured(3).toUInt();
}

QString convGetISODateStringFromTMTime(TMTime t)
{
    return convMacDateTimeToCFDateRef(convTamblorTime2MacTime(t)).toString(isoPattern);
}

QString convTMLongDateTimeToString(TMLongDateTime value)
{
    const QDateTime date = convTMLongDateTimeToNSDate(value);
    return date.isValid() ? date.toString(isoPattern) : QString();
}

QString convGetISODateStringFromLongDateTime(TMLongDateTime value)
{
    return convTMLongDateTimeToString(value);
}

QString convSecondsToHourTimeString(quint32 seconds)
{
    // Hours aren't limited to a day: 3725 seconds give "1:02:05" and 90000 give "25:00:00".
    return QString::asprintf("%u:%02u:%02u", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

QString PMRStringMakeDateTimeString(MacSeconds seconds, bool withTime, bool longForm)
{
    // Checked here because 0 would otherwise be shown as a day in 1904.
    if (seconds == 0)
        return "-";
    return PMRStringMakeCFDateTimeString(convMacDateTimeToCFDateRef(seconds), withTime, longForm);
}

QString PMRStringMakeCFDateTimeString(const QDateTime &date, bool withTime, bool longForm)
{
    const QLocale locale = userLocale();
    // The short form has neither year nor time, so withTime has no effect on it.
    if (!longForm)
        return locale.toString(date, "d MMMM");
    QString pattern = "ddd " + mediumDateFormat(locale);
    if (withTime)
        pattern += ' ' + timeFormat(locale, QLocale::ShortFormat);
    return locale.toString(date, pattern);
}

QString PMRStringMakeLongCFDateTimeString(const QDateTime &date)
{
    const QLocale locale = userLocale();
    return locale.toString(date, mediumDateFormat(locale) + ' ' + timeFormat(locale, QLocale::LongFormat));
}

QString dateWithDetail(const QDateTime &date, int level)
{
    // Levels 0 and 1 both use the long form and differ only in the time. Levels above 2 are
    // treated like 2.
    if (level < 2)
        return PMRStringMakeCFDateTimeString(date, level == 0, true);
    const QLocale locale = userLocale();
    return locale.toString(date, locale.dateFormat(QLocale::ShortFormat));
}
