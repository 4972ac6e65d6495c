/*
 * Checks how writtenDate reads dates as people and programs write them. The first test is a table
 * of texts and results, the second gives texts with a time zone, which are converted to local
 * time, and the third damages good texts at random. Results are compared as ISO text.
 */
#include "cataloging/timezone.h"
#include "importers/lines/writtendate.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

static QString iso(const QDateTime &date)
{
    // Qt returns an empty string for an invalid date, so "" in the table means that the text is
    // refused.
    return date.toString("yyyy-MM-dd HH:mm:ss");
}

TEST(WrittenDate, ReadsNumbersAndNamesInFourLanguages)
{
    // With slashes the month comes first unless it cannot be one: 03/07/2005 is 7 March, but
    // 13/07/2005 is 13 July. With dots the day comes first. "mar" is a month in "7 Mar 2019" and a
    // weekday in "mar 5 lug 2005", where another month follows.
    const struct {
        const char *text, *expected;
    } cases[] = {
        {"2005-07-03 14:05:33", "2005-07-03 14:05:33"},
        {"2005-07-03T14:05:33.250", "2005-07-03 14:05:33"},
        {"2019-03-7 14:05:00", "2019-03-07 14:05:00"},
        {"2005/7/3", "2005-07-03 00:00:00"},
        {"03/07/2005", "2005-03-07 00:00:00"},
        {"13/07/2005", "2005-07-13 00:00:00"},
        {"7/3/05, 2:05 PM", "2005-07-03 14:05:00"},
        {"7/3/05, 12:05:07\u202F"
         "AM",
            "2005-07-03 00:05:07"},
        {"07/03/1998 2:05 p.m.", "1998-07-03 14:05:00"},
        {"03.07.2005 14:05", "2005-07-03 14:05:00"},
        {"3. 7. 05, 14.05 Uhr", "2005-07-03 14:05:00"},
        {"Sunday, July 3rd, 2005 at 2:05 PM", "2005-07-03 14:05:00"},
        {"Sun Jul  3 14:05:33 CEST 2005", "2005-07-03 14:05:33"},
        {"3-Jul-05", "2005-07-03 00:00:00"},
        {"7 Mar 2019 14:05", "2019-03-07 14:05:00"},
        {"2005 Dec 31", "2005-12-31 00:00:00"},
        {"Donnerstag, 3. März 2005 um 14:05", "2005-03-03 14:05:00"},
        {"Do. 3. Mrz 2005", "2005-03-03 00:00:00"},
        {"Am 31. Dezember 2005", "2005-12-31 00:00:00"},
        {"dimanche 3 juillet 2005 à 14:05", "2005-07-03 14:05:00"},
        {"mar. 1er févr. 2005 14h05", "2005-02-01 14:05:00"},
        {"mardi 2 ao\u0075\u0302t 2005", "2005-08-02 00:00:00"},
        {"martedì 5 luglio 2005 alle ore 14.05.33", "2005-07-05 14:05:33"},
        {"mar 5 lug 2005", "2005-07-05 00:00:00"},
        {"14:05 3/7/2005", "2005-03-07 14:05:00"},
        {"", ""},
        {"yesterday", ""},
        {"5", ""},
        {"July", ""},
        {"July 2005", ""},
        {"1 2 2005", ""},
        {"2005-02-30", ""},
        {"13/13/2005", ""},
        {"3.7.2005 25:00", ""},
        {"Take 3 of July 5 2005", ""},
        {"1.2.3.4", ""},
        {"99999999999/1/1", ""},
    };
    for (const auto &c : cases)
        EXPECT_EQ(iso(writtenDate(QString(c.text))), c.expected) << c.text;
    // DayFirst settles just the ambiguous case; 03/13/2005 stays 13 March, as there is no month
    // 13.
    EXPECT_EQ(iso(writtenDate(u"03/07/2005", NumericDate::DayFirst)), "2005-07-03 00:00:00");
    EXPECT_EQ(iso(writtenDate(u"03/13/2005", NumericDate::DayFirst)), "2005-03-13 00:00:00");
}

TEST(WrittenDate, ConvertsDatesWithATimeZone)
{
    // In this notation CET-1 means one hour ahead of UTC, and two in summer. So 12:05:33 UTC in
    // July is 14:05:33, and 08:35:33-03:30 is the same moment.
    const TimeZone berlin("CET-1CEST,M3.5.0,M10.5.0/3");
    for (const char *text : {"2005-07-03 12:05:33 +0000", "2005-07-03T12:05:33.250Z",
             "Jul 3 2005 12:05:33 GMT", "2005-07-03 08:35:33-03:30"})
        EXPECT_EQ(iso(writtenDate(QString(text))), "2005-07-03 14:05:33") << text;
}

TEST(WrittenDate, ReturnsAValidDateOrNoneForDamagedTexts)
{
    const QByteArray texts[] = {"2005-07-03T14:05:33.250+02:00", "Sunday, July 3rd, 2005 at 2:05 PM",
        "mar. 1er f\xC3\xA9vr. 2005 14h05", "3. 7. 05, 14.05 Uhr"};
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const QString text = QString::fromUtf8(fuzzer.damaged(texts[fuzzer.upTo(std::size(texts))]));
        const QDateTime date = writtenDate(text);
        // A damaged text may still give some date, so no particular one is expected. A QDateTime
        // with a time but no date would be neither null nor valid, and that must not come out.
        ASSERT_TRUE(date.isNull() || date.isValid());
    }
}
