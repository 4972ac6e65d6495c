/*
 * Plain values go through stateless conversions and are compared with exact results, mostly from
 * tables of input and expectation. The subjects are camera fractions, coordinates, four-letter
 * codes, version numbers, dictionary entries and sizes with units. Many cases are malformed or out
 * of range, because these conversions report no errors: they answer with 0, a null string or a
 * fixed fallback, and callers have to know which.
 */
#include "core/values/conversions.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

// Packs a fraction as the conversions do: the numerator in the low 16 bits, the denominator in the
// high 16. Neither may exceed 65535, or it would spill into the other half or be cut off.
static PackedRational ratio(quint32 numerator, quint32 denominator)
{
    return numerator | denominator << 16;
}

TEST(Conversions, Rationals)
{
    const double notANumber = std::numeric_limits<double>::quiet_NaN();
    const double infinity = std::numeric_limits<double>::infinity();
    // Below 1 the nearest fraction wins: 0.99999 becomes 65534/65535, but 0.9999999 is nearer to
    // 1/1. 1/100000 still rounds up to 1/65535, while 1/140000 is less than half of that and
    // becomes 0. From 1 on, the denominator is a power of ten that shrinks as values grow, and 1e9
    // is held at 65535/1. Negative, infinite and undefined values give 0.
    const struct {
        double value;
        PackedRational expected;
    } cases[] = {{0, 0}, {0.5, ratio(1, 2)}, {0.004, ratio(1, 250)}, {0.1, ratio(1, 10)},
        {1.0 / 3, ratio(1, 3)}, {1.0 / 8000, ratio(1, 8000)}, {1.0 / 32000, ratio(1, 32000)},
        {0.99999, ratio(65534, 65535)}, {0.9999999, ratio(1, 1)}, {1.0 / 100000, ratio(1, 65535)},
        {1.0 / 140000, 0}, {1, ratio(1000, 1000)}, {2.8, ratio(2800, 1000)}, {22.5, ratio(2250, 100)},
        {250, ratio(2500, 10)}, {1500, ratio(1500, 1)}, {1e9, ratio(65535, 1)}, {-1, 0}, {notANumber, 0},
        {infinity, 0}, {5e-324, 0}};
    for (const auto &c : cases)
        EXPECT_EQ(convDoubletoRational(c.value), c.expected) << c.value;

    // About 640 values spread evenly by ratio, not by distance, so small exposures count as much
    // as large ones. The start stays above 1/65535, where denominators run out.
    for (double x = 1.0 / 60000; x < 1; x *= 1.0173)
        EXPECT_NEAR(convRationalToFloat(convDoubletoRational(x)), x, x * 2e-5) << x;
    // A denominator of 0 reads as 0 instead of causing a division by zero.
    EXPECT_EQ(convRationalToFloat(ratio(1, 0)), 0);
    EXPECT_EQ(convRationalToFloat(ratio(0, 5)), 0);
    EXPECT_EQ(convRationalToFloat(ratio(28, 10)), 2.8);
}

TEST(Conversions, CameraTexts)
{
    const struct {
        const char *text;
        quint32 tenths;
    } stops[] = {
        {"1.7", 17}, {"2", 20}, {"2.8", 28}, {"3,5", 35}, {"4.5", 45}, {"5.6", 56}, {"6.7", 67}, {"22", 220}};
    for (const auto &stop : stops)
        EXPECT_EQ(convFStopToRational(stop.text), ratio(stop.tenths, 10)) << stop.text;
    EXPECT_EQ(convFStopToRational("f/2.8"), ratio(28, 10));
    EXPECT_EQ(convFStopToRational("x"), ratio(0, 10));
    EXPECT_EQ(convExposureToRational("1/250"), ratio(1, 250));
    EXPECT_EQ(convExposureToRational("2"), ratio(2, 1));
    // With a second slash the text is no fraction, and the result is 1/1. In the next case
    // numerator and denominator are limited separately, -1 to 0 and the large number to 65535.
    EXPECT_EQ(convExposureToRational("1/2/3"), ratio(1, 1));
    EXPECT_EQ(convExposureToRational("-1/99999999999"), ratio(0, 65535));
}

TEST(Conversions, Coordinates)
{
    // The sign is dropped here; only the letters N, S, E and W carry it in the texts below. 0.5209
    // * 60 is 31.254 minutes, and 0.254 * 60 is 15.24 seconds.
    const DegreesMinutesSeconds parts = splitDegrees(-52.5209);
    EXPECT_EQ(parts.degrees, 52);
    EXPECT_EQ(parts.minutes, 31);
    EXPECT_DOUBLE_EQ(parts.seconds, 15.24);
    // This is 5 minutes and 59.9999996 seconds. Rounding would show 60 seconds, so it's carried
    // over to 6 minutes and 0 seconds.
    const DegreesMinutesSeconds almostAMinute = splitDegrees(7.0999999999);
    EXPECT_EQ(almostAMinute.minutes, 6);
    EXPECT_EQ(almostAMinute.seconds, 0);
    EXPECT_EQ(splitDegrees(std::nan("")).degrees, 0);

    EXPECT_EQ(convGPSLatitudeToString(-52.5209), "S 52°31'15.240\"");
    EXPECT_EQ(convGPSLongitudeToString(13.25), "E 13°15'0.000\"");
    EXPECT_EQ(convGetCoordinateString(52.5209, -13.25), "N 52°31'15.240\", W 13°15'0.000\"");
    // The point 0, 0 counts as no position.
    EXPECT_TRUE(convGetCoordinateString(0, 0).isNull());
}

TEST(Conversions, Codes)
{
    // The first letter is in the lowest byte, and short texts are filled up with spaces.
    const quint32 ab = 'a' | 'b' << 8 | ' ' << 16 | quint32(' ') << 24;
    EXPECT_EQ(convStringToOSType("ab"), ab);
    // Letters after the fourth are dropped, and one that the encoding lacks becomes a space.
    EXPECT_EQ(convStringToOSType("abΩ中more"), convStringToOSType("abΩ "));
    EXPECT_EQ(convStringToOSType(QString()), 0u);
    // This variant keeps zero bytes, so the expected text needs its length of 4; the next one
    // stops at the first zero byte.
    EXPECT_EQ(PMRStringMakeOSTypeString('a' | 'b' << 16), QString::fromUtf8("a\0b\0", 4));
    EXPECT_EQ(convOSTypeToString('a' | 'b' << 16), "a");
    EXPECT_EQ(convOSTypeToString(0xFFFFFFFF), QString(4, QChar(0x02C7)));

    EXPECT_EQ(convTMVersionToString(0x00070201), "Tavrolind 7.2.1");
    EXPECT_EQ(convTMVersionToString(0x00050001), "Pellimor 5.0.1");
    // The name depends on the highest byte as well as on the main version in the byte after it.
    // The two lowest bytes are the remaining parts of the number.
    EXPECT_EQ(convTMVersionToString(0x57060000), "Ulvanor 6.0.0");
    EXPECT_EQ(convTMVersionToString(0x57010203), "Morvathe 1.2.3");
}

TEST(Conversions, MetadataVersions)
{
    const auto version = [](const QVariant &value) { return convGetVersion({{"v", value}}, "v"); };
    // The result holds ASCII digits with a leading zero: 2, 3, 1 becomes "0231", which is
    // 0x30323331. If the third part is absent, its byte is 0. Anything but a list gives 1.
    EXPECT_EQ(version(QVariantList({2, 3, 1})), 0x30323331u);
    EXPECT_EQ(version(QVariantList({'0', '2', '3', '0'})), 0x30323300u);
    EXPECT_EQ(version(QVariantList({2, 2})), 0x30323200u);
    EXPECT_EQ(version("2.3"), 1u);
    EXPECT_EQ(convGetVersion({}, "v"), 1u);
}

TEST(Conversions, NamesOfMediaAndFileSystems)
{
    EXPECT_EQ(confMediatypeToString(4, false), "CD");
    EXPECT_TRUE(confMediatypeToString(4, true).endsWith("CD"));
    EXPECT_NE(confMediatypeToString(4, true), "CD");
    EXPECT_EQ(confMediatypeToString(5, true), "Audio CD");
    EXPECT_TRUE(confMediatypeToString(32, false).isNull());
    EXPECT_EQ(confFilesystemToString(5), "NTFS");
    EXPECT_EQ(confFilesystemToString(200), "Other file system");
}

TEST(Conversions, DictionaryValues)
{
    const QVariantMap values = {{"small", 7}, {"negative", qint64(-1)}, {"large", Q_UINT64_C(0x1234567890)},
        {"real", 2.75}, {"huge", 1e300}, {"yes", true}, {"text", "12345678901 files"},
        {"list", QVariantList({"one", 2, "three"})}};
    EXPECT_EQ(convGetUInt16(values, "small"), 7);
    // Integers are cut to the low bits of the result type, so 0x1234567890 leaves 0x7890 and -1
    // becomes 0xFFFFFFFF. Reals lose their fraction, and those too large for the type give 0.
    EXPECT_EQ(convGetUInt16(values, "large"), 0x7890);
    EXPECT_EQ(convGetUInt32(values, "negative"), 0xFFFFFFFFu);
    EXPECT_EQ(convGetUInt64(values, "large"), Q_UINT64_C(0x1234567890));
    EXPECT_EQ(convGetUInt32(values, "real"), 2u);
    EXPECT_EQ(convGetUInt64(values, "huge"), 0u);
    EXPECT_EQ(convGetDouble(values, "real"), 2.75);
    // Booleans and texts aren't taken for numbers, even if the text begins with digits. Only
    // convGetUInt64FromDictString below reads those.
    for (const char *noNumber : {"yes", "text", "list", "missing"}) {
        EXPECT_EQ(convGetUInt32(values, noNumber), 0u) << noNumber;
        EXPECT_EQ(convGetDouble(values, noNumber), 0) << noNumber;
    }
    EXPECT_TRUE(convGetBoolean(values, "yes"));
    EXPECT_FALSE(convGetBoolean(values, "small"));
    EXPECT_EQ(convGetNumberFromArray({1, "2", 3}, 2), 3);
    EXPECT_EQ(convGetNumberFromArray({1, "2", 3}, 1), 0);
    EXPECT_EQ(convGetNumberFromArray({}, 0), 0);
    // Numbers pass through 32 unsigned bits on their way to text.
    EXPECT_EQ(convCopyPMRStringRef(values, "negative"), "4294967295");
    EXPECT_TRUE(convCopyPMRStringRef(values, "list").isNull());
    EXPECT_EQ(convCopyPMRStringRefFromArrayOfStrings(values, "list"), "one\nthree");
    EXPECT_TRUE(convCopyPMRStringRefFromArrayOfStrings(values, "text").isNull());
    EXPECT_EQ(convGetUInt64FromDictString(values, "text"), Q_UINT64_C(12345678901));
}

TEST(Conversions, SizesWithUnits)
{
    // A separator that occurs twice groups digits, and if both kinds occur, the last is the
    // decimal one. A single one depends on the unit: "1,234 bytes" is 1234, but "1,234 MB" is
    // 1.234 million. Units with an i count in steps of 1024, so 1.5 GiB is 1.5 * 2^30. Case
    // matters: "7 kb" falls back to 7 bytes.
    const struct {
        const char *text;
        quint64 expected;
    } cases[] = {{"1,5 MB", 1500000}, {"12 bytes", 12}, {"300", 300}, {"2 TB", Q_UINT64_C(2000000000000)},
        {"1.5GB", 1500000000}, {"7 KB", 7000}, {"7 kb", 7}, {"-3 KB", 0}, {"", 0}, {"KB", 0},
        {"1,234,567", 1234567}, {"1.234.567 bytes", 1234567}, {"1,234 bytes", 1234}, {"1 234 567", 1234567},
        {"1,234.5 KB", 1234500}, {"1.234,5 KB", 1234500}, {"1,234 MB", 1234000}, {",", 0},
        {"1.5 GiB", 1610612736}, {"1,5 KiB", 1536}, {"3MiB", 3 << 20}, {"2 TiB", Q_UINT64_C(2) << 40}};
    for (const auto &c : cases)
        EXPECT_EQ(convGetSizeFromStringWithUnit(c.text), c.expected) << c.text;
}
