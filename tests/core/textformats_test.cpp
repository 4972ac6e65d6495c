/*
 * Compares the texts made for sizes, counts, durations, URLs and item names with fixed
 * expectations. The number formats depend on two settings of the whole process, the default
 * QLocale and setKiloIs1000(), so the fixture sets the locale before each of its tests and resets
 * both afterwards. The tests for URLs and item names need neither and do without the fixture.
 */
#include "core/text/textformats.h"

#include <QLocale>
#include <gtest/gtest.h>

class TextFormats : public testing::Test {
protected:
    void SetUp() override { QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates)); }
    void TearDown() override
    {
        // Runs after a failed test too, so steps of 1024 can't leak into the next one.
        setKiloIs1000(true);
        QLocale::setDefault(QLocale::system());
    }
};

TEST_F(TextFormats, SizesUseAUnitUpToAThousandOfIt)
{
    // A unit is kept up to 1000 whole ones: 1'000'999 bytes hold 1000 K and stay KB, 1'001'000
    // hold 1001 and become MB. The long form rounds and the small one cuts, so 1'999'999 is "2.0
    // MB" but "1 M". A single byte still shows as 0.1 KB or 1 K, so that it doesn't look empty.
    const struct {
        quint64 bytes;
        const char *size;
        const char *small;
    } cases[] = {
        {0, "0.0 KB", "0 K"},
        {1, "0.1 KB", "1 K"},
        {999, "1.0 KB", "1 K"},
        {1'500, "1.5 KB", "1 K"},
        {1'000'999, "1001.0 KB", "1000 K"},
        {1'001'000, "1.0 MB", "1 M"},
        {1'999'999, "2.0 MB", "1 M"},
        {1'500'000'000, "1.5 GB", "1 G"},
        {1'000'000'001'000, "1.0 TB", "1 T"},
        {1'234'500'000'000'000, "1234.5 TB", "1234 T"},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(PMRStringMakeSizeString(c.bytes).toStdString(), c.size) << c.bytes;
        EXPECT_EQ(makeSmallSizeString(c.bytes).toStdString(), c.small) << c.bytes;
    }
}

TEST_F(TextFormats, SizesCanUseStepsOf1024)
{
    setKiloIs1000(false);
    EXPECT_EQ(PMRStringMakeSizeString(1536), "1.5 KiB");
    // Exactly 1024 KiB is not yet more than the limit, so the unit doesn't change.
    EXPECT_EQ(PMRStringMakeSizeString(1024 * 1024), "1024.0 KiB");
    EXPECT_EQ(PMRStringMakeSizeString(3 * 1024 * 1024), "3.0 MiB");
    EXPECT_EQ(makeSmallSizeString(3 * 1024 * 1024 - 1), "2 M");
    // The cast comes before the shift because 5 << 40 doesn't fit into an int.
    EXPECT_EQ(makeSmallSizeString(quint64(5) << 40), "5 T");
}

TEST_F(TextFormats, CountsAreGroupedLikeInPeoplesLocale)
{
    EXPECT_EQ(PMRStringMakeGroupedNumberString(1234567), "1,234,567");
    EXPECT_EQ(PMRStringMakeByteCountString(1), "1 byte");
    EXPECT_EQ(PMRStringMakeByteCountString(1000), "1,000 bytes");
    EXPECT_EQ(PMRStringMakeSizeWithByteCountString(1'500'000), "1.5 MB (1,500,000 bytes)");
    QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany));
    EXPECT_EQ(PMRStringMakeSizeWithByteCountString(1'500'000), "1,5 MB (1.500.000 bytes)");
    // The C locale of Qt leaves out group separators, but people should see them anyway.
    QLocale::setDefault(QLocale::c());
    EXPECT_EQ(PMRStringMakeGroupedNumberString(1234567), "1,234,567");
}

TEST_F(TextFormats, Durations)
{
    // Hours appear only above 3600 seconds, so a full hour is still "60:00". 36754 is 10 * 3600 +
    // 12 * 60 + 34.
    const std::pair<quint32, const char *> cases[] = {
        {5, "0:05"}, {3600, "60:00"}, {3601, "1:00:01"}, {36754, "10:12:34"}};
    for (const auto &[seconds, text] : cases)
        EXPECT_EQ(PMRStringMakeDurationString(seconds).toStdString(), text);
}

TEST(UrlTexts, CanBeEscapedAndUnescaped)
{
    const QString text = QString::fromUtf8("a b/ü&(x)~'!");
    EXPECT_EQ(PMRStringCreateURLEscaped(text), "a%20b%2F%C3%BC%26(x)~'!");
    EXPECT_EQ(PMRStringCreateURLUnescaped(PMRStringCreateURLEscaped(text)), text);
    // A percent sign without two hex digits after it is ordinary text and stays.
    EXPECT_EQ(PMRStringCreateURLUnescaped("100% %zz %4"), "100% %zz %4");
    EXPECT_EQ(PMRStringCreateURLUnescaped("%c3%bc%25"), QString::fromUtf8("ü%"));
}

TEST(ItemNames, AreSplitAtTheLastSeparator)
{
    const struct {
        QString text, stripped, path, name;
    } cases[] = {
        {"photo.old.jpg", "photo.old", "photo.old", "jpg"},
        {".profile", ".profile", {}, ".profile"},
        {"end.", "end", "end", ""},
        {"plain", "plain", {}, "plain"},
        {".", ".", {}, "."},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(PMRStringStripExtension(c.text), c.stripped);
        EXPECT_EQ(PMRStringGetItemPath(c.text, '.'), c.path);
        // A null and an empty QString compare as equal, so this checks separately that a text
        // without a path gives null. A leading dot doesn't separate anything: ".profile" is all
        // name.
        EXPECT_EQ(PMRStringGetItemPath(c.text, '.').isNull(), c.path.isNull()) << qPrintable(c.text);
        EXPECT_EQ(PMRStringGetItemName(c.text, '.'), c.name);
    }
}
