/*
 * Tests a formatter in the style of printf that takes its values from a list, in order. Missing or
 * unsuitable values have a defined result here instead of undefined behaviour.
 */
#include "core/base/format.h"

#include <gtest/gtest.h>

TEST(Format, FillsEveryPlaceholderOfTheTable)
{
    // The sign counts towards the width, so -5 in "%03i" gives "-05". Thousands are separated only
    // where the apostrophe asks for it.
    const struct {
        const char *format;
        std::initializer_list<QVariant> arguments;
        const char *expected;
    } cases[] = {
        {"%@ of %@", {"3", QString("10%")}, "3 of 10%"},
        {"%i, %li, %qi", {-5, 7u, -9000000000LL}, "-5, 7, -9000000000"},
        {"%u %qu %lu", {4000000000u, ~0ULL, 0}, "4000000000 18446744073709551615 0"},
        {"%02i:%02i", {5, 123}, "05:123"},
        {"%03i|%4i|%-4i|", {-5, 42, 42}, "-05|  42|42  |"},
        {"%f %.1f %.0f\xC2\xB0", {0.5, 2.5, 48.0}, "0.500000 2.5 48\xC2\xB0"},
        {"%x %X %02x", {255, 255u, 10}, "ff FF 0a"},
        {"%x", {-1}, "ffffffff"},
        {"%c%c", {QChar('N'), int('S')}, "NS"},
        {"100%% of %i", {3}, "100% of 3"},
        {"%'i, %'i, %i", {200000, 999u, 200000}, "200,000, 999, 200000"},
        {"%'.1f, %.1f", {1234.5, 1234.5}, "1,234.5, 1234.5"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(formatText(QString::fromUtf8(c.format), c.arguments).toStdString(), c.expected) << c.format;
}

TEST(Format, NeverExpandsAValueAgain)
{
    // A second scan of the result would put "%i" in place of the inserted "%@".
    EXPECT_EQ(formatText("%@ and %@", {"%@", "%i"}), "%@ and %i");
}

TEST(Format, LeavesWhatItCannotFill)
{
    EXPECT_EQ(formatText("%@ %@ %i", {"one"}), "one %@ %i");
    // To printf, "% o" would be a valid conversion; here it has to stay text.
    EXPECT_EQ(formatText("50% off, 100%", {1}), "50% off, 100%");
    EXPECT_EQ(formatText("%", {}), "%");
    EXPECT_EQ(formatText("%i", {"text"}), "0");
    EXPECT_EQ(formatText("[%@]", {QString()}), "[]");
}
