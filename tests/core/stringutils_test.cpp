/*
 * Covers helpers for names, sentences, lists, times and small conversions, and then readers for
 * CSV lines, positions, XML fragments and a search for a font size. Most cases are tables of input
 * and expected result, and the odd rows are there on purpose: they fix what callers get for empty,
 * incomplete or contradictory text. Null and empty results are told apart where the difference
 * matters. The order of names depends on the default locale, which the sorting tests therefore set
 * themselves.
 */
#include "core/formats/csvfields.h"
#include "core/formats/xmlscanning.h"
#include "core/text/safetexts.h"
#include "core/text/stringutils.h"

#include "core/formats/fontfit.h"

#include <QLocale>
#include <gtest/gtest.h>

using namespace Qt::Literals::StringLiterals;

static const QString composedWord = u"Caf\u00E9"_s;
static const QString decomposedWord = u"Cafe\u0301"_s;

TEST(StringUtils, EqualNames)
{
    EXPECT_TRUE(isEqualToString("", "", true));
    // Null and empty are different here, although the == of QString treats them as equal.
    EXPECT_FALSE(isEqualToString("", QString(), false));
    EXPECT_TRUE(isEqualToString("A", "a", false));
    EXPECT_FALSE(isEqualToString("A", "a", true));
    EXPECT_FALSE(isEqualToString(composedWord, decomposedWord, false));
    // Unlike isEqualToString(), this ignores how an accent is spelled, and case as well.
    EXPECT_TRUE(reallySameName(composedWord.toUpper(), decomposedWord));
    EXPECT_FALSE(reallySameName(composedWord, "Cafe"));
    EXPECT_TRUE(stringBeginsWithExactlyFAST("abc", ""));
    // An empty beginning is refused here but accepted by the exact variant above.
    EXPECT_FALSE(stringBeginsWith("abc", "", false));
}

TEST(StringUtils, GrepIgnoresCaseAndBadPatterns)
{
    EXPECT_TRUE(grep("Holiday 2020.JPG", "^holiday \\d+\\.jpg$"));
    EXPECT_TRUE(grep(u"\u00C9t\u00E9"_s, u"^\u00E9\\w+$"_s));
    // An invalid or missing pattern matches nothing instead of causing an error.
    EXPECT_FALSE(grep("abc", "("));
    EXPECT_FALSE(grep("abc", QString()));
}

TEST(NaturalOrder, NumbersCountAndCaseDoesNot)
{
    // Digits compare as numbers, so 2 comes before 10. The accented a counts as an a at first, so
    // r against t decides between the fifth and the sixth name.
    const QStringList sorted = {"a1", "A2", "a10", "b", u"B\u00E4r"_s, "bat", "Z"};
    for (const QLocale &locale : {QLocale::c(), QLocale(QLocale::German)}) {
        QLocale::setDefault(locale);
        for (qsizetype i = 1; i < sorted.size(); ++i) {
            EXPECT_EQ(compareNaturalOrder(sorted[i - 1], sorted[i]), -1) << qPrintable(sorted[i]);
            EXPECT_EQ(compareNaturalOrder(sorted[i], sorted[i - 1]), 1) << qPrintable(sorted[i]);
            // The keys must give the same order as the direct comparison, because either can be
            // used for sorting.
            EXPECT_LT(naturalSortKey(sorted[i - 1]), naturalSortKey(sorted[i])) << qPrintable(sorted[i]);
        }
    }
    // The default locale is shared by the whole process, so later tests would otherwise run in
    // German.
    QLocale::setDefault(QLocale::system());
    EXPECT_EQ(compareNaturalOrder("same", "same"), 0);
}

TEST(NaturalOrder, SpacesCountInEveryLanguage)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // in a new process, because the order is chosen only once
    const auto compareInThai = [] {
        QLocale::setDefault(QLocale(QLocale::Thai));
        // The exit code carries the result out of the new process. If spaces were skipped, the
        // texts would compare as equal and the code would be 1.
        std::_Exit(compareNaturalOrder("a b", "ab") < 0 ? 0 : 1);
    };
    EXPECT_EXIT(compareInThai(), testing::ExitedWithCode(0), "");
}

TEST(StringUtils, NamesShowCharactersThatReverseText)
{
    // The first name would be drawn with its end reversed, as "Holidaypotksed.jpg", and look like
    // a picture. The mark in the Hebrew name doesn't reverse anything and stays.
    const std::pair<QString, QString> names[] = {
        {u"Holiday\u202Egpj.desktop"_s, "Holiday[U+202E]gpj.desktop"},
        {u"\u2067\u2066.jpg\u2069x.desktop"_s, "[U+2067][U+2066].jpg[U+2069]x.desktop"},
        {u"שלום\u200F.jpg"_s, u"שלום\u200F.jpg"_s},
    };
    for (const auto &[name, shown] : names) {
        EXPECT_EQ(shownName(name), shown);
        // The shown form can be edited by the user, so it must lead back to the exact name.
        EXPECT_EQ(nameAsTyped(shown), name);
    }
}

TEST(StringUtils, SentencesKeepTheirDirectionAroundArabicAndHebrewNames)
{
    // A sentence without letters written from right to left gets no marks.
    EXPECT_EQ(shownSentence("'/a/b' isn't there"), "'/a/b' isn't there");
    EXPECT_EQ(shownSentence(u"Lost:\n/תיקייה/ملف\u202E"_s),
        u"\u200ELost:\n\u200E/\u200Eתיקייה/\u200Eملف[U+202E]"_s);
    // The apostrophe inside the name isn't taken for the closing quote, so the mark goes behind
    // the real one.
    EXPECT_EQ(shownSentence(u"'ג'ירפה' is new"_s), u"\u200E'\u200Eג'ירפה'\u200E is new"_s);
    // The second sentence already contains such a mark. Copying must remove the added ones and
    // keep this one.
    for (const QString &sentence : {u"'תיקייה' (3 of 5)"_s, u"תיקייה\n'/a/\u200Eملف'"_s}) {
        EXPECT_FALSE(shownSentence(sentence).isRightToLeft());
        EXPECT_EQ(copiedSentence(shownSentence(sentence)), sentence);
    }
}

TEST(StringUtils, SmallConversions)
{
    // A character that isn't a hexadecimal digit is skipped, so "5z" and "z5" both give 5. More
    // than two characters give 0.
    const std::pair<const char *, int> hexValues[] = {
        {"ff", 255}, {"F", 15}, {"g", 0}, {"123", 0}, {"5z", 5}, {"z5", 5}, {"", 0}};
    for (const auto &[text, value] : hexValues)
        EXPECT_EQ(hexValue(text), value) << text;
    // The lowest byte is the first character: 4A, 50, 45, 47 are J, P, E, G.
    EXPECT_EQ(stringFromOSType(0x4745504A), "JPEG");
    EXPECT_EQ(sha1FromData("abc"), "a9993e364706816aba3e25717850c26c9cd0d89d");
    // Inside double quotes a shell still interprets these four characters, so each gets a
    // backslash.
    EXPECT_EQ(filenameForShell("a\"b$c`d\\"), "\"a\\\"b\\$c\\`d\\\\\"");
    EXPECT_EQ(safeSubstringWithRange("abc", 1, 2), "bc");
    // A range beyond the end gives null, not the part that exists.
    EXPECT_TRUE(safeSubstringWithRange("abc", 1, 3).isNull());
    EXPECT_EQ(numString(7, 3), "007");
    EXPECT_EQ(numString(1234, 3), "1234");
    EXPECT_EQ(ratingString(-1), u"\u2013"_s);
    EXPECT_EQ(ratingString(3), u"\u2605\u2605\u2605\u2606\u2606"_s);
    // Empty stars fill up to five, but a higher rating isn't cut.
    EXPECT_EQ(ratingString(7).count(QChar(0x2605)), 7);
    // Matches don't overlap; otherwise there would be three. An empty search text counts as 0,
    // although it would fit everywhere.
    EXPECT_EQ(countOccurencesOfString("aaaa a", "aa"), 2);
    EXPECT_EQ(countOccurencesOfString("aaaa", ""), 0);
}

TEST(StringUtils, Times)
{
    // The input is in tenths of a second: 37234 is 3723 seconds and 4 tenths, or 1 hour, 2 minutes
    // and 3 seconds. Hours can have more than two digits.
    const std::pair<quint64, const char *> times[] = {{37234, "01:02:03-4"}, {12, "00:00:01-2"},
        {36000, "01:00:00-0"}, {5, "00:00:00-5"}, {3600000, "100:00:00-0"}};
    for (const auto &[tenths, text] : times)
        EXPECT_EQ(timeStringForTime(tenths).toStdString(), text);
    // Two parts such as "12:30" aren't accepted, as they could be minutes or hours. Fractions are
    // dropped, negative values give 0 and large ones stop at the 32-bit limit.
    const std::pair<const char *, quint32> seconds[] = {
        {"01:02:03", 3723}, {"12.5 s", 12}, {"12:30", 0}, {"", 0}, {"-5 S", 0}, {"1e30 s", 4294967295}};
    for (const auto &[text, value] : seconds)
        EXPECT_EQ(secondsFromString(text), value) << text;
}

TEST(StringUtils, SplitsWordsAndRemovesSpaces)
{
    EXPECT_EQ(firstWord("one\ttwo"), "one");
    EXPECT_EQ(firstWord(" one"), "");
    EXPECT_EQ(searchTagStringNoBlanks(u" #a\u00A0b\nc "_s), "abc");
    EXPECT_EQ(justTheDigits("1 234,5 px"), "12345");
    // The return and the line feed are replaced separately, so a pair gives two replacements. The
    // backslash and digit are inserted as they are, not as a reference to a match.
    EXPECT_EQ(stringByReplacingReturnsWith("a\r\nb\\1", "\\1"), "a\\1\\1b\\1");
    EXPECT_TRUE(stringByRemovingLeadingAndTrailingBlanks("").isNull());
    // A text of blanks keeps one of them, so it doesn't become empty.
    EXPECT_EQ(stringByRemovingLeadingAndTrailingBlanks("   "), " ");
    // Only spaces are removed at the ends here, and the tab stays.
    EXPECT_EQ(stringByRemovingLeadingAndTrailingBlanks("  a b\t "), "a b\t");
    EXPECT_EQ(stringByRemovingSingleQuotes("'a'"), "a");
    EXPECT_EQ(stringByRemovingSingleQuotes("'"), "'");
    // The number at the start is part of the title and stays. The later year, the number in
    // parentheses and the extension are dropped.
    EXPECT_EQ(webSearchStringWithBaseURL("2001 A Film (2) 1968-x.mov", "?q="), "?q=2001+A+Film+x");
    EXPECT_EQ(annotationFieldName("name=a=b"), "name");
    EXPECT_EQ(annotationFieldValue("name=a=b"), "a=b");
    EXPECT_TRUE(annotationFieldValue("name=").isNull());
}

TEST(StringLists, SkipEmptyTexts)
{
    EXPECT_EQ(componentLines("a\r\n\r\nb\n"), QStringList({"a", "b"}));
    EXPECT_TRUE(componentLines("").isEmpty());
    EXPECT_EQ(safeArrayFromCommaValues("a, b, c"), QStringList({"a", "b", "c"}));
    // The second comma has no space after it, and then the space before b is kept as part of the
    // value.
    EXPECT_EQ(safeArrayFromCommaValues("a, b,c"), QStringList({"a", " b", "c"}));
    EXPECT_EQ(safeArrayFromCommaValues("a"), QStringList({"a"}));
    EXPECT_EQ(arrayWithNoDuplicateStrings({"b", "a", "b"}), QStringList({"b", "a"}));
}

TEST(CsvFields, FollowQuotesAndCommas)
{
    // Empty fields vanish at both ends but stay in the middle, while an unquoted field of one
    // blank vanishes there too. Two quotes inside a quoted field stand for one. A quote within an
    // unquoted field is an ordinary character, and a missing closing quote ends at the end of the
    // line.
    const struct {
        QString line;
        QStringList fields;
    } cases[] = {
        {"", {}},
        {"a,,b", {"a", "", "b"}},
        {",a", {"a"}},
        {"a,", {"a"}},
        {"a, ,b", {"a", "b"}},
        {"a b , c", {"a b ", "c"}},
        {R"("x""y"", z")", {R"(x"y", z)"}},
        {R"("",a)", {"", "a"}},
        {R"(""",a)", {"", "a"}},
        {R"(5" disk,"open)", {"5\" disk", "open"}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(arrayFromCSVFields(c.line), c.fields) << qPrintable(c.line);
}

TEST(GpsTexts, AreReadInEveryCommonFormat)
{
    // Degrees, minutes and seconds add up: 33 + 52/60 + 4/3600 is 33.867778, negative for S.
    // Letters decide which number is the latitude, even if the longitude comes first. A row can
    // have numbers without being a position: 1920 is out of range, and two latitudes contradict
    // each other.
    const struct {
        const char *text;
        bool isPosition;
        double latitude, longitude;
    } cases[] = {
        {"S 33°52'4.0\", E 151°12'26.0\"", true, -33.867778, 151.207222},
        {"N 48°51’24.5\", W 2°17’40.2\"", true, 48.856806, -2.294500},
        {"48,8566, 2,3522", true, 48.8566, 2.3522},
        {"48.8566,-2.3522", true, 48.8566, -2.3522},
        {"0, 0", false, 0, 0},
        {"48.8566", false, 0, 0},
        {"Rome, Italy", false, 0, 0},
        {"48.8566 N, 2.3522 E", true, 48.8566, 2.3522},
        {"33.8568 S, 70.6693 W", true, -33.8568, -70.6693},
        {"S 33.8568, E 151.2153", true, -33.8568, 151.2153},
        {"(48.8566, 2.3522)", true, 48.8566, 2.3522},
        {"−33.8678, 151.2072", true, -33.8678, 151.2072},
        {"48°51′24″N, 2°21′8″E", true, 48.856667, 2.352222},
        {"48°51'24\"N 2°21'8\"E", true, 48.856667, 2.352222},
        {"S 33°52.5' E 151°12'", true, -33.875, 151.2},
        {"-33°52'30\", 151°12'0\"", true, -33.875, 151.2},
        {"E 2.3522, N 48.8566", true, 48.8566, 2.3522},
        {"48,8566; 2,3522", true, 48.8566, 2.3522},
        {"48.8566\t-2.3522", true, 48.8566, -2.3522},
        {"48,8566 2,3522", true, 48.8566, 2.3522},
        {"48°51‘24“N 2°21‘8“E", true, 48.856667, 2.352222},
        {"geo:48.8566,2.3522?z=15", true, 48.8566, 2.3522},
        {"٤٨٫٨٥٦٦, ٢٫٣٥٢٢", true, 48.8566, 2.3522},
        {"48.8566 N, 51.2 N", false, 48.8566, 51.2},
        {"48°75'N, 2°21'E", false, 48, 2.35},
        {"(0571) 48, 2", false, 0, 2},
        {"10, 20 and more", false, 10, 20},
        {"1920, 1080", false, 1920, 1080},
        {"12 High Street, Oxford", false, 12, 0},
    };
    for (const auto &c : cases) {
        const QString text = QString::fromUtf8(c.text);
        // The expected values are rounded to six decimals, hence the tolerance.
        EXPECT_NEAR(getGPSLatitude(text), c.latitude, 1e-6) << c.text;
        EXPECT_NEAR(getGPSLongitude(text), c.longitude, 1e-6) << c.text;
        EXPECT_EQ(isGPSGeotagString(text), c.isPosition) << c.text;
    }
}

TEST(XmlFragments, ContentOfAnElement)
{
    // The content starts right after the tag's name, so attributes and their closing bracket
    // belong to it. An element closed in its own tag has empty content, a missing one has null.
    const struct {
        QString text, content, element;
    } cases[] = {
        {"x<A>v</a>", "v", "<A>v</a>"},
        {"<a x=\"1\">v</a>", " x=\"1\">v", "<a x=\"1\">v</a>"},
        {"<a></a>", "", "<a></a>"},
        {"-<a/>", "", ""},
        {"<b>v</b>", {}, {}},
        {"</a><a>v", {}, {}},
    };
    for (const auto &c : cases) {
        const QString content = XMLTagContent(c.text, "a");
        EXPECT_EQ(content, c.content) << qPrintable(c.text);
        // Comparing the texts can't tell null from empty, so this is checked separately.
        EXPECT_EQ(content.isNull(), c.content.isNull()) << qPrintable(c.text);
        EXPECT_EQ(XMLTagContentWithTag(c.text, "a"), c.element) << qPrintable(c.text);
    }
    EXPECT_TRUE(XMLTagContentBOOL("<a>yes</a>", "a"));
}

TEST(XmlFragments, WalksFromElementToElement)
{
    const QString text = "<m>1</m><m/><m>2</m>";
    // Each call starts at the offset and moves it behind the element found, passing over the one
    // without content. When nothing is left it becomes 0xFFFFFFFF.
    quint32 offset = 0;
    EXPECT_EQ(XMLTagContent(text, "m", &offset), "1");
    EXPECT_EQ(XMLTagContent(text, "m", &offset), "2");
    EXPECT_TRUE(XMLTagContent(text, "m", &offset).isNull());
    EXPECT_EQ(offset, 0xFFFFFFFF);
    const QString nested = "<o><m x=\"1\">1</m></o><m x=\"2\">2</m>";
    EXPECT_EQ(getEntireNthXMLTag(nested, "m", 1), "<m x=\"2\">2</m>");
    EXPECT_TRUE(getEntireNthXMLTag(nested, "m", 2).isNull());
    EXPECT_EQ(xmlAttribute(nested, "x", "\""), "1");
    EXPECT_TRUE(xmlAttribute(nested, "y", "\"").isNull());
    // A failed search must not touch the results, so the old tag is expected to survive.
    QString tag = "old", content;
    EXPECT_FALSE(xmlExtractTag("a > b < c", &tag, &content));
    EXPECT_EQ(tag, "old");
    EXPECT_TRUE(xmlExtractTag("-<b>v</b>", &tag, &content));
    EXPECT_EQ(tag + '=' + content, "b=v");
}

TEST(FontFit, IsTheLargestSizeThatFits)
{
    const int size = bestFontSizeForRect("Sample", {200, 100}, QFont("Sans"));
    EXPECT_GT(size, 8);
    // Twice the space should give about twice the size; the integer division allows for rounding.
    EXPECT_EQ(bestFontSizeForRect("Sample", {400, 200}, QFont("Sans")) / size, 2);
    // 0 means that no size fits or that there is nothing to draw.
    EXPECT_EQ(bestFontSizeForRect("Sample", {1, 1}, QFont("Sans")), 0);
    EXPECT_EQ(bestFontSizeForRect("", {100, 100}, QFont("Sans")), 0);
}
