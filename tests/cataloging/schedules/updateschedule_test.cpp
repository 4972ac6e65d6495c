/*
 * Checks a single schedule without an engine or a database: its XML, its form in the preferences
 * and its decision whether it is due. The first tests write a schedule, read it back and compare
 * the two as a whole, so a lost value shows up. The others give isDue() the time of the last check
 * and the present time, which together say what has been missed, repeated or already done.
 */
#include "cataloging/schedules/updateschedule.h"

#include "cataloging/timezone.h"

#include <gtest/gtest.h>

// Sets a text, a time, a number, a day and several flags. The time 7:05 is written as 7 * 60 + 5 =
// 425 minutes in the XML.
static KVUpdateSchedule fullSchedule()
{
    KVUpdateSchedule schedule;
    schedule.theCatalog = "ABC-1";
    schedule.timeForUpdate = QTime(7, 5);
    schedule.updateRepeatHours = 5;
    schedule.updateMonday = false;
    schedule.updateWhenVolumeIsMounted = true;
    schedule.ejectAfterwards = true;
    schedule.autoMountUserName = "Tom & Ann";
    return schedule;
}

TEST(UpdateSchedule, WritesTheXmlThatOtherComputersRead)
{
    EXPECT_EQ(fullSchedule().oneScheduleAsXML().toStdString(),
        "<OneSchedule>\n"
        "\t<catalogID>ABC-1</catalogID>\n"
        "\t<atTime>YES</atTime>\n"
        "\t<time>425</time>\n"
        "\t<repeatHours>5</repeatHours>\n"
        "\t<sunday>YES</sunday>\n"
        "\t<monday>NO</monday>\n"
        "\t<tuesday>YES</tuesday>\n"
        "\t<wednesday>YES</wednesday>\n"
        "\t<thursday>YES</thursday>\n"
        "\t<friday>YES</friday>\n"
        "\t<saturday>YES</saturday>\n"
        "\t<atLaunch>NO</atLaunch>\n"
        "\t<whenMounted>YES</whenMounted>\n"
        "\t<eject>YES</eject>\n"
        "\t<autoMountUser>Tom & Ann</autoMountUser>\n"
        "</OneSchedule>\n");
    EXPECT_EQ(KVUpdateSchedule::setupOneScheduleFromXML(fullSchedule().oneScheduleAsXML()), fullSchedule());
    // A schedule without a catalog has nothing to export and gives an empty text.
    EXPECT_EQ(KVUpdateSchedule().oneScheduleAsXML(), "");

    // Shows how incomplete input is read. "yes" counts in small letters too, a missing tag means
    // no even for Sunday, which is on in a new schedule, and 99999 minutes are limited to the last
    // minute of the day.
    const KVUpdateSchedule sparse =
        KVUpdateSchedule::setupOneScheduleFromXML("<atTime>yes</atTime><time>99999</time>");
    EXPECT_TRUE(sparse.updateAtATime);
    EXPECT_FALSE(sparse.updateWhenVolumeIsMounted);
    EXPECT_FALSE(sparse.updateSunday);
    EXPECT_EQ(sparse.timeForUpdate, QTime(23, 59));
}

TEST(UpdateSchedule, KeepsItsTimeOfDayInAnyTimeZone)
{
    qputenv("TZ", "America/New_York");
    const QVariantMap stored = fullSchedule().forPreferences();
    // The zone changes between storing and reading. 7:05 has to stay 7:05 and must not move with
    // the difference between the two cities.
    qputenv("TZ", "Asia/Tokyo");
    EXPECT_EQ(KVUpdateSchedule::fromPreferences(stored), fullSchedule());
    qunsetenv("TZ");

    KVUpdateSchedule daily;
    daily.theCatalog = "ABC-1";
    daily.timeForUpdate = QTime(9, 30);
    // Only the date and the catalog are given, so the rest must come out as in a new schedule. The
    // 12 seconds have to be dropped, or the times would differ.
    EXPECT_EQ(KVUpdateSchedule::fromPreferences(
                  {{"ctuuid", "ABC-1"}, {"dte", QDateTime(QDate(2020, 6, 1), QTime(9, 30, 12))}}),
        daily);
}

TEST(UpdateSchedule, IsDueOnceForEachOfItsTimes)
{
    // The checks fall 30 seconds after the full minute, while schedules mean the minute itself.
    const auto at = [](int day, int hour, int minute) {
        return QDateTime(QDate(2026, 12, day), QTime(hour, minute, 30), Qt::UTC); // the 7th is a Monday
    };
    const struct {
        QDateTime lastCheck, now;
        bool isDue;
    } cases[] = {
        {at(8, 8, 59), at(8, 9, 0), true},
        {at(8, 9, 0), at(8, 9, 0), false}, // a second check in the same minute
        {at(8, 8, 58), at(8, 9, 2), true}, {at(8, 9, 0), at(8, 9, 1), false},
        {at(8, 12, 59), at(8, 13, 0), true}, // repetitions
        {at(8, 9, 0), at(8, 20, 0), true}, {at(8, 21, 0), at(8, 23, 59), false}, // none after midnight
        {at(8, 23, 59), at(9, 1, 0), false}, {at(8, 23, 59), at(9, 9, 5), true}, // the computer slept
        {at(8, 20, 0), at(9, 1, 0), true}, {at(6, 12, 0), at(7, 9, 0), true}, // missed on the day before
        {at(8, 23, 59), at(9, 8, 59), false}, {at(6, 23, 0), at(7, 9, 0), false}, // not on Mondays
        {at(9, 12, 0), at(8, 9, 0), true}, // the clock was wrong by a day
        {at(8, 10, 0), at(8, 9, 0), true}, // or by an hour
    };
    KVUpdateSchedule schedule;
    // With repetitions after 4 hours this is due at 9, 13, 17 and 21 o'clock; 1 o'clock belongs to
    // the next day and is left out. So a check at 12:00 on Sunday leaves 17 and 21 o'clock open,
    // which makes it due on Monday although Mondays are off. After a check at 23:00 on Sunday
    // nothing is open.
    schedule.timeForUpdate = QTime(9, 0);
    schedule.updateRepeatHours = 4;
    schedule.updateMonday = false;
    for (const auto &c : cases) {
        EXPECT_EQ(schedule.isDue(c.lastCheck, c.now), c.isDue)
            << qPrintable(c.lastCheck.toString("d HH:mm") + " to " + c.now.toString("d HH:mm"));
    }

    // Midnight is the edge between two days. It lies between the checks at 23:59 and 0:01, but not
    // between those at 0:00 and 0:01.
    schedule.timeForUpdate = QTime(0, 0);
    schedule.updateRepeatHours = 0;
    EXPECT_TRUE(schedule.isDue(at(8, 23, 59), at(9, 0, 1)));
    EXPECT_FALSE(schedule.isDue(at(9, 0, 0), at(9, 0, 1)));
}

TEST(UpdateSchedule, RunsOnceWhenClocksRepeatAnHour)
{
    KVUpdateSchedule schedule;
    schedule.timeForUpdate = QTime(2, 30);
    const TimeZone germany("CET-1CEST,M3.5.0,M10.5.0/3");
    // Midnight in UTC is 2:00 in German summer time. At 1:00 UTC clocks go back from 3:00 to 2:00,
    // so 2:30 comes at minute 30 and again at minute 90.
    const QDateTime midnight(QDate(2026, 10, 25), QTime(0, 0), Qt::UTC);
    QDateTime lastCheck = midnight.addSecs(29 * 60).toLocalTime();
    int starts = 0;
    for (const int minute : {30, 59, 60, 90, 120}) {
        const QDateTime now = midnight.addSecs(minute * 60).toLocalTime();
        // Adds 1 for a start and 0 otherwise. Minute 30 is the one that counts, and the second
        // 2:30 must add nothing.
        starts += schedule.isDue(lastCheck, now);
        lastCheck = laterCheck(lastCheck, now);
    }
    EXPECT_EQ(starts, 1);
}
