/*
 * Checks how texts and numbers from XMP are converted: fractions, GPS coordinates, page sizes and
 * a whole packet turned into preset XML. The tables mix valid input with malformed or excessive
 * input, which must give zero, a limit, or an unchanged or null result, depending on the function.
 */
#include "metadata/xmp/xmppreset.h"
#include "metadata/xmp/xmpvalues.h"
#include "xmpsamples.h"

TEST(XmpValues, Rationals)
{
    // Only fractions are accepted, so "0.004" gives 0, as do a zero denominator and a minus sign
    // on either side. A value that is too large is limited to 65535.
    const struct {
        const char *text;
        double value;
    } table[] = {{"1/250", 1.0 / 250}, {"0.004", 0}, {"28/10", 2.8}, {"100000/1000", 100}, {"1/0", 0},
        {"1/-5", 0}, {"-1/5", 0}, {"", 0}, {"/", 0}, {"99999999999999999999/1", 65535}};
    for (const auto &row : table)
        EXPECT_NEAR(convRationalToFloat(exifConvGetRationalFromString(row.text)), row.value, 1e-4)
            << row.text;
    EXPECT_EQ(exifConvGetRationalFromString("1/250"), makeRational(1, 250));
    // 1/70000 is about 0.000014. The tolerance of the table would accept 0 for it, so it gets a
    // stricter check of its own.
    EXPECT_NEAR(convRationalToFloat(exifConvGetRationalFromString("1/70000")), 1.0 / 70000, 1e-6);
}

TEST(XmpValues, Coordinates)
{
    // Rejected input must leave all four fields as they were. Input without a direction, like
    // "48,51,30", sets the angle but keeps the E.
    const ExifCoordinate untouched = {1, 2, 3, 'E'};
    // Decimal minutes are split: 51.5 becomes 51 minutes and 0.5 * 60 = 30 seconds, stored as
    // 3000/100.
    const struct {
        const char *text;
        ExifCoordinate angle;
    } table[] = {
        {"48,51.5N", {makeRational(48, 1), makeRational(51, 1), makeRational(3000, 100), 'N'}},
        {"48,51,30N", {makeRational(48, 1), makeRational(51, 1), makeRational(30, 1), 'N'}},
        {"48,51,30", {makeRational(48, 1), makeRational(51, 1), makeRational(30, 1), 'E'}},
        {"400,1,1N", untouched},
        {"48,99999.5N", untouched},
        {"-48,1,1N", untouched},
        {"48", untouched},
        {"north", untouched},
        {"1e99.0", untouched},
    };
    for (const auto &row : table) {
        ExifCoordinate angle = untouched;
        xmpParseGPSCoordinate(row.text, &angle);
        EXPECT_EQ(angle, row.angle) << row.text;
    }
}

TEST(XmpValues, PageSizes)
{
    // The result has 72 pixels per inch: 210 / 25.4 * 72 = 595.3 becomes 595, and 8.5 * 72 = 612.
    // Unknown units and negative sizes give 0. A huge size must be limited before the conversion,
    // which is undefined in C++ for values out of range.
    EXPECT_EQ(xmpConvertUnitToPixel(210, "mm"), 595u);
    EXPECT_EQ(xmpConvertUnitToPixel(8.5, "Inch"), 612u);
    EXPECT_EQ(xmpConvertUnitToPixel(21, "cm"), 0u);
    EXPECT_EQ(xmpConvertUnitToPixel(-1, "pixel"), 0u);
    EXPECT_EQ(xmpConvertUnitToPixel(1e300, "pixel"), UINT32_MAX);
}

TEST(XmpPreset, HasTheValuesOfAPacket)
{
    const QString head = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMPPreset>\n";
    EXPECT_EQ(xmpConvertXMPtoTavrolindPresetXML(xmpPacket("<xmp:Rating>3</xmp:Rating>")),
        head + "<xmpRating>3</xmpRating>\n</XMPPreset>\n");
    // The output has its own order, whatever the order in the packet. Only the first creator is
    // used.
    EXPECT_EQ(xmpConvertXMPtoTavrolindPresetXML(
                  xmpPacket("<photoshop:DateCreated>2021-06-01T10:00:00Z</photoshop:DateCreated>"
                      + xmpList("dc:subject", {"a", "b"}) + xmpList("dc:creator", {"Ann", "Bob"}))),
        head + "<xmpKeywords>a, b</xmpKeywords>\n<xmpDate>2021-06-01 10:00:00</xmpDate>\n"
            + "<xmpByline>Ann</xmpByline>\n</XMPPreset>\n");
    // A keyword that contains a comma would look like two in a list separated by commas, so a line
    // break ends it instead.
    EXPECT_EQ(xmpConvertXMPtoTavrolindPresetXML(xmpPacket(xmpList("dc:subject", {"Doe, Jane"}))),
        head + "<xmpKeywords>Doe, Jane\n</xmpKeywords>\n</XMPPreset>\n");
    // A packet without a value that the preset can hold gives null, not an empty preset.
    EXPECT_TRUE(xmpConvertXMPtoTavrolindPresetXML(xmpPacket("<xmp:Label>x</xmp:Label>")).isNull());
    EXPECT_TRUE(xmpConvertXMPtoTavrolindPresetXML("no packet").isNull());
}
