/*
 * Checks the basic text functions: decoding and encoding, cutting, comparing, searching and
 * reading numbers. Comparison and search treat a composed and a decomposed accent as the same
 * character, so positions refer to the units of the given text while the length of a match can
 * differ from that of the search text. Other functions work on plain units or bytes and don't do
 * this.
 */
#include "core/text/strings.h"

#include <gtest/gtest.h>

using namespace Qt::Literals::StringLiterals;

// The same word in two spellings: here the accented letter is one unit, below it is an e followed
// by a combining accent.
static const QString composedWord = u"Caf\u00E9"_s;
static const QString decomposedWord = u"Cafe\u0301"_s;

TEST(Strings, BytesAreUtf8OrElseMacRoman)
{
    EXPECT_TRUE(PMRStringFromUTF8("").isNull());
    EXPECT_EQ(PMRStringFromUTF8("caf\xC3\xA9"), u"caf\u00E9"_s);
    // A lone E9 byte at the end isn't valid UTF-8, so the whole text is read as MacRoman, where E9
    // is a capital E with a grave accent.
    EXPECT_EQ(PMRStringFromUTF8("caf\xE9"), u"caf\u00C8"_s);
    EXPECT_EQ(PMRStringFromUTF8("\xEF\xBB\xBFx"), u"\uFEFFx"_s);
    // The first byte is the length, so the x after the two characters must not be read.
    const quint8 lengthPrefixed[] = {2, 'a', 0x8E, 'x'};
    EXPECT_EQ(PMRStringFromPString(lengthPrefixed), u"a\u00E9"_s);
}

TEST(Strings, Utf16UnitsAreNotChanged)
{
    // Both begin with a unit that a decoder could take for a byte order mark, and then drop or use
    // to swap the bytes.
    for (const QStringView units : {QStringView(u"\uFEFFab"), QStringView(u"\uFFFEab")})
        EXPECT_EQ(PMRStringFromUTF16(units.utf16(), units.size()), units.toString());
}

TEST(Strings, StoredTextEndsAtTheFirstNul)
{
    EXPECT_EQ(PMRStringGetUTF8Bytes(QString::fromUtf16(u"ab\0cd", 5)), "ab");
    // This limit counts bytes and can split a character, here after the first of two bytes.
    // cutUtf8() doesn't do that.
    EXPECT_EQ(PMRStringGetUTF8BytesMaxLength(composedWord, 4), "Caf\xC3");
}

TEST(Strings, CutsBetweenCharacters)
{
    const QByteArray text = "a\xC3\xA9\xF0\x9F\x8D\x8E"; // 1, 2 and 4 bytes
    // The index is the limit. With 2 bytes allowed just the first letter fits, since the second
    // character ends at byte 3; the last one needs all 7.
    const int expected[] = {0, 1, 1, 3, 3, 3, 3, 7, 7};
    for (int maximum = 0; maximum < 9; ++maximum)
        EXPECT_EQ(cutUtf8(text, maximum).size(), expected[maximum]) << maximum;
    EXPECT_EQ(cutUtf8("\x80\x80\x80\x80\x80\x80", 5).size(), 5); // not UTF-8, so any cut is fine
}

TEST(Strings, CompareByCodePointWhateverTheSpelling)
{
    // A null text comes before an empty one. Ignoring case means comparing small letters: an
    // underscore (5F) comes after B (42) but before b (62), so the result for "a_" and "aB"
    // changes its sign.
    const struct {
        QString a, b;
        int sensitive, insensitive;
    } cases[] = {
        {QString(), "A", -1, -1}, {"A", QString(), 1, 1}, {QString(), QString(), 0, 0},
        {QString(), "", -1, -1}, {"abc", "ABC", 1, 0}, {"ab", "abc", -1, -1}, {"a_", "aB", 1, -1},
        {composedWord, decomposedWord, 0, 0}, {composedWord + "1", decomposedWord + "2", -1, -1},
        {composedWord, "CAFE", 1, 1}, {composedWord, "Cafz", -1, -1}, // an accented e lies between e and f
        {u"\u00C9"_s, u"e\u0301"_s, -1, 0},
        {u"\uFF5E"_s, u"\U0001F34E"_s, -1, -1}, // characters of two units come after all others
    };
    for (const auto &c : cases) {
        EXPECT_EQ(PMRStringCompare(c.a, c.b, true), c.sensitive) << qPrintable(c.a + " | " + c.b);
        EXPECT_EQ(PMRStringCompare(c.a, c.b, false), c.insensitive) << qPrintable(c.a + " | " + c.b);
        // Swapping the texts must reverse the result, or sorting would depend on the initial
        // order.
        EXPECT_EQ(PMRStringCompare(c.b, c.a, false), -c.insensitive) << qPrintable(c.a + " | " + c.b);
    }
}

TEST(Strings, SearchFindsEitherSpelling)
{
    // The first word starts at 4 and takes five units, the second starts at 10 and takes four. The
    // accented letters are therefore at 7 and 13.
    const QString text = "The " + decomposedWord + ' ' + composedWord;
    EXPECT_EQ(PMRStringPosition(text, u"\u00C9"_s, 0, false), 7);
    EXPECT_EQ(PMRStringPosition(text, u"e\u0301"_s, 8, true), 13);
    EXPECT_EQ(PMRStringPosition(text, "cafe", 0, false), -1); // "e" doesn't match "é"
    EXPECT_EQ(PMRStringPosition(text, "CAF", 5, false), 10);
    EXPECT_EQ(PMRStringPosition(text, "caf", 0, true), -1);
    EXPECT_EQ(PMRStringPosition(text, "T", text.size(), true), -1);
    EXPECT_EQ(PMRStringPosition(text, "", 0, true), -1);
    EXPECT_TRUE(PMRStringBeginsWith(decomposedWord, composedWord.toUpper(), false));
    // The e is followed by a combining accent and so is another character.
    EXPECT_FALSE(PMRStringBeginsWith(decomposedWord, "Cafe", false));
    EXPECT_TRUE(PMRStringEndsWith(text, decomposedWord, true));
    EXPECT_FALSE(PMRStringEndsWith("photo.jpg", ".JPG", true));
    EXPECT_FALSE(PMRStringContains(QString(), "a", false));
}

TEST(Strings, TheFastScanDoesNotGoBack)
{
    EXPECT_EQ(PMRStringPositionUltraFast("xxABAB", "AB", 0), 2);
    EXPECT_EQ(PMRStringPositionUltraFast("xxABAB", "AB", 3), 4);
    // After two matching letters the third differs, and the scan goes on from there. It doesn't
    // return to index 1, where the match begins.
    EXPECT_EQ(PMRStringPositionUltraFast("AAAB", "AAB", 0), -1);
    EXPECT_EQ(PMRStringPositionUltraFast("AB", "AB", 2), -1);
}

TEST(Strings, EndingsMatchInEitherSpelling)
{
    // Each character may match either pattern, so mixed case is accepted without converting the
    // text. The last argument is the length of both patterns.
    EXPECT_TRUE(PMRStringEndsWithEitherCString("photo.jPg", "JPG", "jpg", 3));
    EXPECT_FALSE(PMRStringEndsWithEitherCString("photo.png", "JPG", "jpg", 3));
    EXPECT_FALSE(PMRStringEndsWithEitherCString("pg", "JPG", "jpg", 3));
    EXPECT_TRUE(PMRStringEndsWithEitherCString("", "", "", 0));
}

TEST(Strings, NumbersAreTheLeadingDigits)
{
    // No value means that the text doesn't start with a number. Blanks and one sign may come
    // first, a comma ends the number, and just the digits 0 to 9 count. A whole number that is too
    // large becomes the largest possible one.
    const struct {
        QString text;
        std::optional<qint64> whole;
        std::optional<double> real;
    } cases[] = {
        {"1080 px", 1080, 1080},
        {"  -12.5e1x", -12, -125},
        {"+7", 7, 7},
        {"+-7", {}, {}},
        {"1,234", 1, 1},
        {".5", {}, .5},
        {"px 12", {}, {}},
        {"", {}, {}},
        {"inf", {}, {}},
        {"0x10", 0, 0},
        {"99999999999999999999", std::numeric_limits<qint64>::max(), 1e20},
        {u"\u0663"_s, {}, {}},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(leadingNumber(c.text), c.whole) << qPrintable(c.text);
        EXPECT_EQ(leadingDouble(c.text), c.real) << qPrintable(c.text);
    }
    // Values beyond 32 bits stop at the limit instead of wrapping around.
    EXPECT_EQ(PMRStringGetIntValue("-3000000000"), std::numeric_limits<qint32>::min());
    EXPECT_EQ(PMRStringGetDoubleValue("none"), 0);
    EXPECT_TRUE(PMRStringIsNumberString("0123"));
    EXPECT_FALSE(PMRStringIsNumberString("12a"));
    EXPECT_FALSE(PMRStringIsNumberString(""));
}

TEST(Strings, IdentifiersAreUpperCase)
{
    const QString one = PMRStringCreateUUID();
    EXPECT_EQ(one.size(), 36);
    EXPECT_EQ(one, one.toUpper());
    EXPECT_NE(one, PMRStringCreateUUID());
}
