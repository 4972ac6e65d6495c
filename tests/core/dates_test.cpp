/*
 * Dates are converted between several formats and parsed from the texts of other programs. The
 * central one, TMTime, counts minutes from 1960 in unsigned numbers, and 0 means no date. Classic
 * seconds count from 1904 in 32 bits and end in February 2040. Both hold what a clock shows,
 * without a time zone; only Unix times of 64 bits are shifted to the local zone. Tests set the
 * time zone or the default locale where a result could wrongly depend on it.
 */
#include "core/values/dates.h"
#include "core/values/timeofday.h"

#include <QLocale>
#include <ctime>
#include <gtest/gtest.h>

static const QDateTime noDate;

// Calculates the expected value independently of the tested code, in UTC so that no change to
// summer time interferes. It's for dates from 1960 on: earlier ones would be negative here, while
// the conversions wrap around in seconds.
static TMTime minutes(int year, int month, int day, int hour = 0, int minute = 0)
{
    return TMTime(QDateTime(QDate(1960, 1, 1), QTime(0, 0), Qt::UTC)
                      .secsTo(QDateTime(QDate(year, month, day), QTime(hour, minute), Qt::UTC))
        / 60);
}

// While this exists, the computer's clock is 5 hours west of Greenwich.
class WestOfGreenwich {
public:
    WestOfGreenwich()
        : m_old(qgetenv("TZ"))
        , m_wasSet(qEnvironmentVariableIsSet("TZ"))
    {
        // In this notation a positive number lies west of Greenwich, and without a second name
        // there's no summer time. tzset() makes the C library read the variable again.
        qputenv("TZ", "XST5");
        tzset();
    }
    ~WestOfGreenwich()
    {
        m_wasSet ? qputenv("TZ", m_old) : qunsetenv("TZ");
        tzset();
    }

private:
    QByteArray m_old;
    // An empty TZ isn't the same as none, so the destructor needs to know which one to restore.
    bool m_wasSet;
};

TEST(Dates, ClassicSecondsAndCatalogTime)
{
    // 1767225600 seconds are the 20454 days from 1904 to 1960.
    EXPECT_EQ(convMacTime2TamblorTime(1767225600), 0u);
    EXPECT_EQ(convMacTime2TamblorTime(1767225660), 1u);
    // Dates before 1960 wrap around in 32-bit seconds before the division: 60 - 1767225600 becomes
    // 2527741756, and a 60th of that is 42129029.
    EXPECT_EQ(convMacTime2TamblorTime(60), 42129029u);
    EXPECT_EQ(convMacTime2TamblorTime(0), 0u);
    EXPECT_EQ(convTamblorTime2MacTime(1), 1767225660u);
    EXPECT_EQ(convTamblorTime2MacTime(0), 0u);
    EXPECT_EQ(convRemoveSecondsFromMacDate(1767225659), 1767225600u);
    EXPECT_EQ(convUnixTime2TamblorTime(0), 0u);
    // The seconds arrive unsigned but are read as signed, so this is the start of 1904, which
    // gives 0 like a missing date.
    EXPECT_EQ(convUnixTime2TamblorTime(quint32(-2082844800)), 0u);
    EXPECT_EQ(convUnixTime2TamblorTime(86400), 5261760u);
    EXPECT_EQ(convUnixTime2TamblorTime(quint32(-86400)), minutes(1969, 12, 31));
}

TEST(Dates, DateObjectsHaveTheTimeThatTheClockShows)
{
    const QDateTime date = civilDateTime(2026, 3, 4, 15, 6, 7);
    const MacSeconds seconds = convCFDateRefToMacTime(date);
    EXPECT_EQ(convMacDateTimeToCFDateRef(seconds), date);
    // The same clock reading gives the same seconds, whatever kind of time the date object has.
    EXPECT_EQ(convCFDateRefToMacTime(QDateTime(date.date(), date.time(), Qt::LocalTime)), seconds);
    EXPECT_EQ(convCFDateRefToTamblorTime(date), minutes(2026, 3, 4, 15, 6));
    const QDateTime midnight = civilDateTime(1943, 5, 17);
    EXPECT_EQ(convTMTimeToNSDate(convCFDateRefToTamblorTime(midnight)), midnight);
    const KVDateTimeRec fields = KVSecondsToDate(seconds);
    EXPECT_EQ(fields.year, 2026);
    EXPECT_EQ(fields.month, 3);
    EXPECT_EQ(fields.day, 4);
    EXPECT_EQ(fields.hour, 15);
    EXPECT_EQ(fields.minute, 6);
    EXPECT_EQ(fields.second, 7);
    EXPECT_EQ(convNSDateToKVDateTimeRec(date, {}).minute, 6);
    // The seconds are dropped, although the date has 7.
    EXPECT_EQ(convNSDateToKVDateTimeRec(date, {}).second, 0);
    // Without a valid date, the fields passed as second argument come back unchanged.
    EXPECT_EQ(convNSDateToKVDateTimeRec({}, fields).year, 2026);

    // The last second that fits into 32 bits. One more is outside, as the list below shows, and
    // gives 0 instead of wrapping around.
    EXPECT_EQ(convCFDateRefToMacTime(civilDateTime(2040, 2, 6, 6, 28, 15)), 0xFFFFFFFFu);
    for (const QDateTime &outside : {noDate, civilDateTime(1903, 12, 31),
             civilDateTime(2040, 2, 6, 6, 28, 16), civilDateTime(1904, 1, 1), civilDateTime(31000, 1, 1)})
        EXPECT_EQ(convCFDateRefToTamblorTime(outside), 0u) << qPrintable(outside.toString());
}

TEST(Dates, OnlyUnixTimesKnowTheTimeZone)
{
    const WestOfGreenwich zone;
    const qint64 noonInGreenwich = QDateTime(QDate(2020, 6, 1), QTime(12, 0), Qt::UTC).toSecsSinceEpoch();
    // Noon in Greenwich is 7 o'clock here. The conversions in the second half of this test get
    // clock times and must not shift them, even if the text names a zone, such as +0100.
    EXPECT_EQ(convDarwinTimeToTamblorTime(noonInGreenwich), minutes(2020, 6, 1, 7, 0));
    EXPECT_EQ(convDarwinTimeToTamblorTime(0), 0u);
    EXPECT_EQ(convDarwinTimeToTamblorTime(std::numeric_limits<qint64>::max()), 0u);
    EXPECT_EQ(unixTimeFromCivil(civilFromUnixTime(noonInGreenwich)), noonInGreenwich);

    EXPECT_EQ(convTMTimeToNSDate(minutes(2020, 6, 1, 7)), civilDateTime(2020, 6, 1, 7));
    EXPECT_EQ(makeTamblorFullDateTime(2020, 6, 1, 7, 0, 59), minutes(2020, 6, 1, 7));
    EXPECT_EQ(makeTamblorFullDateTime(1970, 1, 1, 0, 0, 0), 5260320u);
    EXPECT_EQ(convConvertTerminalDateTime("Jun 4 2019"), minutes(2019, 6, 4));
    EXPECT_EQ(convMakeTMTimeFromStrings("20190604", "235901+0100"), minutes(2019, 6, 4, 23, 59));
}

TEST(Dates, DosTimes)
{
    // Packs the year from 1980 in the highest 7 bits, then 4 bits for the month and 5 for the day.
    // The time has 5 bits for the hour, 6 for the minute and 5 for the seconds, which are dropped.
    const auto dosDate = [](int year, int month, int day) { return (year - 1980) << 9 | month << 5 | day; };
    EXPECT_EQ(convDOZZTime2TamblorTime(13 << 11 | 45 << 5 | 7, dosDate(2021, 12, 31)),
        minutes(2021, 12, 31, 13, 45));
    // Month and day are 0 here. In the next case they're 15 and 31 at 31 o'clock, so neither is a
    // date.
    EXPECT_EQ(convDOZZTime2TamblorTime(0, 0), 0u);
    EXPECT_EQ(convDOZZTime2TamblorTime(0xFFFF, 0xFFFF), 0u);
}

TEST(Dates, LongDateTimes)
{
    // The highest byte belongs to the zone. It's taken over from the former value, while the other
    // bits, such as 0x1234, are replaced.
    const TMLongDateTime zone = TMLongDateTime(7) << 56;
    const QDateTime date = civilDateTime(2026, 3, 4, 15, 6, 7);
    const TMLongDateTime value = convNSDateToTMLongDateTime(date, zone | 0x1234);
    // From the lowest bits: 16 for the year, then a byte each for month, day, hour, minute and
    // second. So 0x07060F is 15:06:07.
    EXPECT_EQ(value, zone | 2026 | 3 << 16 | 4 << 24 | Q_UINT64_C(0x07060F) << 32);
    // An invalid date leaves the former value as it is.
    EXPECT_EQ(convNSDateToTMLongDateTime(noDate, value), value);
    EXPECT_EQ(convTMLongDateTimeToNSDate(value), date);
    EXPECT_EQ(convLongDateTimeToTMTime(value), minutes(2026, 3, 4, 15, 6));
    EXPECT_EQ(
        convTMTimeToTMLongDateTime(minutes(2026, 3, 4, 15, 6)), convNSDateToTMLongDateTime(date.addSecs(-7)));
    EXPECT_EQ(convTMTimeToTMLongDateTime(0), 0u);
    // The first three lack the year, the month or the day.
    for (const TMLongDateTime incomplete : {value & ~Q_UINT64_C(0xFFFF), value & ~Q_UINT64_C(0xFF0000),
             value & ~Q_UINT64_C(0xFF000000), ~Q_UINT64_C(0), Q_UINT64_C(0)})
        EXPECT_FALSE(convTMLongDateTimeToNSDate(incomplete).isValid());
}

struct ForeignDate {
    const char *text;
    TMTime expected;
};

// Takes the parser as a plain function, so one table can serve each format; a failure names the
// text.
static void expectEach(TMTime (*parse)(const QString &), std::initializer_list<ForeignDate> cases)
{
    for (const ForeignDate &date : cases)
        EXPECT_EQ(parse(date.text), date.expected) << date.text;
}

TEST(Dates, CatalogsOfOtherPrograms)
{
    QLocale::setDefault(QLocale(QLocale::German)); // must not matter
    const TMTime march4 = minutes(2005, 3, 4), afternoon = minutes(2005, 3, 4, 15, 6);
    expectEach(
        convConvertiViewDate, {{"2005:03:4", march4}, {"2005:03:04", march4}, {"2005-03-04", 0}, {"", 0}});
    expectEach(convConvertiViewDateTime,
        {{"2005:03:04 15:06:59", afternoon}, {"2005:03:04", 0}, {"2005:13:04 15:06:59", 0}});
    // One digit for the day and a space in front are accepted, but impossible dates, impossible
    // times and surplus digits give 0.
    expectEach(convConvertCumulusDateTime,
        {{" 2005-03-4 15:06:07", afternoon}, {"2005-02-30 15:06:07", 0}, {"2005-03-4 25:06:07", 0},
            {"2005-03-4 15:06:077", 0}});
    // Month names are English, short or in full and in any case, despite the German locale. Two
    // letters aren't enough.
    expectEach(convConvertDCMDateTime,
        {{"4 Mar 2005 15:06", afternoon}, {"4 MARCH 2005 15:06", afternoon}, {"4 Mär 2005 15:06", 0},
            {"4 arа 2005 15:06", 0}, {"4 Ma 2005 15:06", 0}});
    // The day comes first. Years of two digits can mean either century: 39 is 2039 and 50 is 1950.
    // That one is before 1960, so minutes() can't provide the expected value.
    expectEach(convConvertPortfolioDateTime,
        {{"04/03/05 15:06", afternoon}, {"04/03/2005 15:06", afternoon},
            {"04/03/50 15:06", convCFDateRefToTamblorTime(civilDateTime(1950, 3, 4, 15, 6))},
            {"04/03/39 15:06", minutes(2039, 3, 4, 15, 6)}});

    // Here the month comes first, so this is March 4 too. 12 am is midnight, and hours above 12
    // are refused with PM.
    EXPECT_EQ(convGetTMTimeFromDateAndTimeString("03/04/2005", "3:6:7 PM"), afternoon);
    EXPECT_EQ(convGetTMTimeFromDateAndTimeString("03/04/2005", "12:00:00 am"), march4);
    EXPECT_EQ(convGetTMTimeFromDateAndTimeString("03/04/2005", "13:00:00 PM"), 0u);
    EXPECT_EQ(convGetGermanDateTimeAsTMTime({{"Datum", "04.03.05 15:06"}}, "Datum"), afternoon);
    EXPECT_EQ(convGetGermanDateTimeAsTMTime({}, "Datum"), 0u);
    EXPECT_EQ(convMacTime2TamblorTime(convConvertBRUDateToMacTime("Fri Mar  4 15:06:07 2005")), afternoon);
    EXPECT_EQ(convMacTime2TamblorTime(convGetMacTimeFromWhereIsItDateAndTimeString("2005-03-04", "15:06:07")),
        afternoon);
    EXPECT_EQ(convMakeTMTimeFromStrings("20050304", "1506"), 0u);
    // 1 * 3600 + 2 * 60 + 3. All three parts are required.
    EXPECT_EQ(convConvertiViewDuration("01:02:03"), 3723u);
    EXPECT_EQ(convConvertiViewDuration("1:02"), 0u);
}

TEST(Dates, TerminalListings)
{
    // Listings with a time leave out the year, so the latest one is used that doesn't put the day
    // after today: December 24 belongs to 2025, March 15 to 2026. The time itself is dropped.
    const QDate today(2026, 3, 15);
    const struct {
        const char *text;
        TMTime expected;
    } cases[] = {{"Jan 5 10:30", minutes(2026, 1, 5)}, {"Dec 24 09:00", minutes(2025, 12, 24)},
        {"Mar 15 23:59", minutes(2026, 3, 15)}, {"Jun 4 2019", minutes(2019, 6, 4)}, {"Jun 4", 0},
        {"Foo 4 2019", 0}, {"Jun  4 2019", 0}};
    for (const auto &c : cases)
        EXPECT_EQ(convConvertTerminalDateTime(c.text, today), c.expected) << c.text;
    // 2025 has no February 29, so the search goes back to 2024.
    EXPECT_EQ(convConvertTerminalDateTime("Feb 29 10:30", QDate(2025, 3, 1)), minutes(2024, 2, 29));
}

TEST(Dates, Texts)
{
    const TMTime t = minutes(2026, 3, 4, 15, 6);
    // The month has two digits but the day isn't padded. Zero is written as the start of 1904
    // here, while the long format below gives a null string for it.
    EXPECT_EQ(convGetISODateStringFromTMTime(t), "2026-03-4 15:06:00");
    EXPECT_EQ(convGetISODateStringFromTMTime(0), "1904-01-1 00:00:00");
    EXPECT_EQ(convTMLongDateTimeToString(convTMTimeToTMLongDateTime(t)), "2026-03-4 15:06:00");
    EXPECT_TRUE(convTMLongDateTimeToString(0).isNull());
    EXPECT_EQ(convSecondsToHourTimeString(3723), "1:02:03");

    // Newer versions of Qt write "3:06 PM" with a narrow space that doesn't break, and Albanian in
    // lower case.
    const auto plain = [](QString text) { return text.replace(QChar(0x202F), ' '); };
    const MacSeconds seconds = convTamblorTime2MacTime(t);
    const struct {
        QLocale locale;
        const char *withTime, *withoutTime, *brief;
    } cases[] = {{QLocale("en_US"), "Wed Mar 4, 2026 3:06 PM", "Wed Mar 4, 2026", "4 March"},
        {QLocale("de_DE"), "Mi. 4. März 2026 15:06", "Mi. 4. März 2026", "4 März"},
        {QLocale("ja_JP"), "水 2026年3月4日 15:06", "水 2026年3月4日", "4 3月"},
        {QLocale("zh_TW"), "週三 2026年3月4日 下午3:06", "週三 2026年3月4日", "4 3月"},
        {QLocale("mn_MN"), "Лх 2026 оны 3-р сарын 4 15:06", "Лх 2026 оны 3-р сарын 4", "4 гуравдугаар сар"}};
    for (const auto &c : cases) {
        // The default locale belongs to the whole process, so each round sets its own before it
        // asks for a text.
        QLocale::setDefault(c.locale);
        EXPECT_EQ(plain(PMRStringMakeDateTimeString(seconds, true, true)), c.withTime);
        EXPECT_EQ(plain(PMRStringMakeDateTimeString(seconds, false, true)), c.withoutTime);
        // The short form has only day and month, even if the time is requested.
        EXPECT_EQ(PMRStringMakeDateTimeString(seconds, true, false), c.brief);
    }
    const std::pair<const char *, const char *> withSeconds[] = {{"zh_TW", "2026年3月4日 下午3:06:00"},
        {"zh_CN", "2026年3月4日 15:06:00"}, {"sq_AL", "4 mar 2026 3:06:00 E PASDITES"},
        {"en_US", "Mar 4, 2026 3:06:00 PM"}};
    for (const auto &[locale, text] : withSeconds) {
        QLocale::setDefault(QLocale(locale));
        const QString written = plain(PMRStringMakeLongCFDateTimeString(convTMTimeToNSDate(t)));
        // Ignores case because of the Albanian text, whose case depends on the version of Qt.
        EXPECT_EQ(written.compare(QString(text), Qt::CaseInsensitive), 0) << written.toStdString();
    }
    EXPECT_EQ(PMRStringMakeDateTimeString(0, true, true), "-");
}
