/*
 * Converts dates between catalog minutes, Mac seconds, Unix seconds, packed numbers and QDateTime.
 * Most conversions to catalog time build a QDateTime with civilDateTime() or civilFromUnixTime(),
 * turn it into Mac seconds in convCFDateRefToMacTime(), where the range is checked, and then into
 * minutes in convMacTime2TamblorTime(). The way back runs through the same two units in reverse.
 * An impossible date becomes an invalid QDateTime and then 0, so errors need no separate channel.
 */
#include "core/values/dates.h"

#include <chrono>

static constexpr quint32 secondsFrom1904To1960 = 1767225600;
static constexpr quint32 secondsFrom1904To1970 = 2082844800;
static constexpr quint32 secondsFrom1960To1970 = 315619200;
static constexpr qint64 secondsPerDay = 86400;
static const qint64 firstMacDay = QDate(1904, 1, 1).toJulianDay();

// The time is added as seconds to midnight, so an overflow carries into the date: 31 December
// 23:59:60 becomes 1 January 00:00:00.
QDateTime civilDateTime(int year, int month, int day, int hour, int minute, int second)
{
    // Files of other programs can contain 24:00:00 and leap seconds. They mean the next day and the next
    // minute.
    const bool isTime = hour >= 0 && hour <= 24 && minute >= 0 && minute < 60 && second >= 0 && second <= 60;
    const QDate date(year, month, day);
    if (!date.isValid() || !isTime)
        return {};
    return QDateTime(date, QTime(0, 0), Qt::UTC).addSecs(hour * 3600 + minute * 60 + second);
}

QDateTime civilFromUnixTime(qint64 unixTime)
{
    // Qt converts to the local zone here. The next line keeps the digits of that clock but marks
    // them as UTC, so later arithmetic meets no change to daylight saving time.
    const QDateTime local = QDateTime::fromSecsSinceEpoch(unixTime);
    return local.isValid() ? QDateTime(local.date(), local.time(), Qt::UTC) : QDateTime();
}

qint64 unixTimeFromCivil(const QDateTime &civil)
{
    // Without a time spec, the same digits are read as local time, which reverses
    // civilFromUnixTime().
    return QDateTime(civil.date(), civil.time()).toSecsSinceEpoch();
}

MacSeconds KVGetDateTime()
{
    return convCFDateRefToMacTime(QDateTime::currentDateTime());
}

KVDateTimeRec KVSecondsToDate(MacSeconds seconds)
{
    const QDateTime civil = convMacDateTimeToCFDateRef(seconds);
    const QDate date = civil.date();
    const QTime time = civil.time();
    return {qint16(date.year()), qint16(date.month()), qint16(date.day()), qint16(time.hour()),
        qint16(time.minute()), qint16(time.second())};
}

MacSeconds convRemoveSecondsFromMacDate(MacSeconds seconds)
{
    // Mac time starts at a full minute, so the remainder is exactly the second that the clock
    // shows.
    return seconds - seconds % 60;
}

MacSeconds convCFDateRefToMacTime(const QDateTime &date)
{
    if (!date.isValid())
        return 0;
    const qint64 days = date.date().toJulianDay() - firstMacDay;
    // 4294967295 / 86400 is 49710, so the last possible day is 6 February 2040. On that day, just
    // the time up to 06:28:15 fits, which the 64-bit comparison below checks before the number is
    // narrowed.
    if (days < 0 || days > std::numeric_limits<quint32>::max() / secondsPerDay)
        return 0;
    const qint64 seconds = days * secondsPerDay + date.time().msecsSinceStartOfDay() / 1000;
    return seconds <= std::numeric_limits<quint32>::max() ? MacSeconds(seconds) : 0;
}

QDateTime convMacDateTimeToCFDateRef(MacSeconds seconds)
{
    // Widened to 64 bits first, because dates before 1970 give a negative Unix time.
    return QDateTime::fromSecsSinceEpoch(qint64(seconds) - secondsFrom1904To1970, Qt::UTC);
}

quint64 KVTickCount()
{
    using Ticks = std::chrono::duration<quint64, std::ratio<1, 60>>;
    return std::chrono::duration_cast<Ticks>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Conversions in both directions wrap around at 32 bits, so dates before 1960 are converted back correctly.
TMTime convMacTime2TamblorTime(MacSeconds seconds)
{
    // Before 1960, the subtraction wraps: 1959-12-31 23:59 is 1767225540, the difference becomes
    // 4294967236, and the result is 71582787 minutes.
    return seconds == 0 ? 0 : (seconds - secondsFrom1904To1960) / 60;
}

MacSeconds convTamblorTime2MacTime(TMTime t)
{
    // 2^32 seconds aren't a whole number of minutes. Without this remainder, midnight would turn into the
    // evening before.
    constexpr quint32 restOfWrapping = 16;
    // This wraps on purpose. For 71582787, it gives 1767225524, which is below the start of 1960
    // and so marks a date that had wrapped. Adding 16 restores 1767225540.
    const MacSeconds seconds = t * 60 + secondsFrom1904To1960;
    if (t == 0)
        return 0;
    return seconds < secondsFrom1904To1960 ? seconds + restOfWrapping : seconds;
}

TMTime convCFDateRefToTamblorTime(const QDateTime &date)
{
    return convMacTime2TamblorTime(convCFDateRefToMacTime(date));
}

TMTime convDarwinTimeToTamblorTime(qint64 unixTime)
{
    static constexpr MacSeconds endOfRange = 0xFFFFFF00;
    if (unixTime == 0)
        return 0;
    const MacSeconds seconds = convCFDateRefToMacTime(civilFromUnixTime(unixTime));
    // The last 256 seconds of the Mac range count as no date here, and so does a failed
    // conversion, which arrives as 0.
    return seconds < endOfRange ? convMacTime2TamblorTime(seconds) : 0;
}

TMTime convUnixTime2TamblorTime(quint32 unixTime)
{
    // The start of 1904 as a Unix time, wrapped to 32 bits. It is what a Mac time of 0 turns into,
    // so it means no date as well.
    static constexpr quint32 unixTimeOf1904 = -secondsFrom1904To1970;
    if (unixTime == 0 || unixTime == unixTimeOf1904)
        return 0;
    // The sum wraps too, so a negative Unix time stored as unsigned still works back to 1960.
    return (unixTime + secondsFrom1960To1970) / 60;
}

TMTime convDOZZTime2TamblorTime(quint16 time, quint16 date)
{
    // The date holds the day in bits 0-4, the month in 5-8 and the years since 1980 above. The
    // time holds minutes in bits 5-10 and hours above. For example, date 0x5821 and time 0x6000
    // are 2024-01-01 12:00. The lowest five bits of the time are dropped, as the result counts
    // minutes.
    return makeTamblorFullDateTime(
        1980 + (date >> 9), date >> 5 & 0xF, date & 0x1F, time >> 11, time >> 5 & 0x3F, 0);
}

TMTime makeTamblorFullDateTime(int year, int month, int day, int hour, int minute, int second)
{
    return convCFDateRefToTamblorTime(civilDateTime(year, month, day, hour, minute, second));
}

// A t of 0 comes out as the start of 1904, which is a valid date. Code that has to tell it from a
// real date must check t first, as convTMTimeToTMLongDateTime() does.
QDateTime convTMTimeToNSDate(TMTime t)
{
    return convMacDateTimeToCFDateRef(convTamblorTime2MacTime(t));
}

TMLongDateTime convTMTimeToTMLongDateTime(TMTime t)
{
    return t == 0 ? 0 : convNSDateToTMLongDateTime(convTMTimeToNSDate(t));
}

TMTime convLongDateTimeToTMTime(TMLongDateTime value)
{
    return convCFDateRefToTamblorTime(convTMLongDateTimeToNSDate(value));
}

TMLongDateTime convNSDateToTMLongDateTime(const QDateTime &date, TMLongDateTime old)
{
    // The zone isn't part of a QDateTime, so it is carried over from the old value. An invalid
    // date leaves the old value as it was.
    static constexpr TMLongDateTime zoneByte = TMLongDateTime(0xFF) << 56;
    if (!date.isValid())
        return old;
    const QDate day = date.date();
    const QTime time = date.time();
    return (old & zoneByte) | quint16(day.year()) | TMLongDateTime(day.month()) << 16
        | TMLongDateTime(day.day()) << 24 | TMLongDateTime(time.hour()) << 32
        | TMLongDateTime(time.minute()) << 40 | TMLongDateTime(time.second()) << 48;
}

QDateTime convTMLongDateTimeToNSDate(TMLongDateTime value)
{
    const auto byteAt = [value](int shift) { return int(value >> shift & 0xFF); };
    // The year is signed, and the zone byte isn't read.
    return civilDateTime(qint16(value), byteAt(16), byteAt(24), byteAt(32), byteAt(40),
        byteAt(48)); // invalid if a part is 0
}

TMTime convGetTMTime(const QVariantMap &dictionary, const QString &key)
{
    const QVariant value = dictionary.value(key);
    // The type must match exactly. A date stored as text gives 0 instead of being parsed.
    return value.typeId() == QMetaType::QDateTime ? convCFDateRefToTamblorTime(value.toDateTime()) : 0;
}

TMTime convGetDate(const QVariantMap &dictionary, const QString &key)
{
    return convGetTMTime(dictionary, key);
}
