/*
 * Checks that each listed web map gets an address with both coordinates, and that the number after
 * the last one gets none.
 */
#include "online/services/webmaps.h"

#include <gtest/gtest.h>

TEST(WebMaps, ShowAPlaceUpToTheFirstMissingTitle)
{
    const ExifPosition place = {.latitude = -33.5, .longitude = 70.25};
    const qsizetype count = webMapTitles().size();
    EXPECT_GE(count, 2);
    for (int number = 1; number <= count; ++number) {
        const QString address = webMapAddress(number, place);
        EXPECT_TRUE(address.contains("-33.5") && address.contains("70.25")) << qPrintable(address);
    }
    EXPECT_TRUE(webMapAddress(int(count) + 1, place).isNull());
}
