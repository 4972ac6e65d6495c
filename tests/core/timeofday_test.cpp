/*
 * Checks the helpers that replace the time of a date or compare times without regard to the day,
 * with fixed civil dates.
 */
#include "core/values/dates.h"
#include "core/values/timeofday.h"

#include <gtest/gtest.h>

TEST(TimeOfDay, StartAndEndOfADayKeepDateAndTimeZone)
{
    const QDateTime morning = civilDateTime(2024, 3, 5, 9, 7, 30);
    EXPECT_EQ(dateAtStartOfDay(morning), civilDateTime(2024, 3, 5, 2));
    EXPECT_EQ(dateAtEndOfDay(morning), civilDateTime(2024, 3, 5, 23, 59, 59));
    EXPECT_EQ(isoDateString(morning), "2024-03-5 09:07");
}

TEST(TimeOfDay, MinutesIgnoreTheDay)
{
    EXPECT_EQ(createDateWithMinutesSinceMidnight(615).time(), QTime(10, 15));
    // 10 * 60 + 15 is 615, and the 59 seconds are dropped.
    EXPECT_EQ(minutesSinceMidnight(civilDateTime(2024, 3, 5, 10, 15, 59)), 615);
    // 23:00 comes after 8:00 although its date is earlier.
    EXPECT_EQ(compareTimeOnlyOrder(civilDateTime(2024, 3, 4, 23), civilDateTime(2024, 3, 5, 8)), 1);
    EXPECT_EQ(compareTimeOnlyOrder(civilDateTime(2024, 3, 4, 8), civilDateTime(2024, 3, 5, 8, 0, 30)), 0);
}
