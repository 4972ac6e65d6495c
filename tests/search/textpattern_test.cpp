/*
 * Checks how text is compared with a sought pattern, ignoring case and, on request, accents. The
 * same text can arrive as UTF-8, as Mac Roman or as a QString, and the tests demand the same
 * answer from the UTF-8 and QString paths. TextFolder brings letters to a common form and
 * TextPattern compares them; FieldPattern adds prefixes that choose the comparison, and
 * NamePattern treats two separators as one. Hand-picked cases come first, then random texts and a
 * run over whole Unicode planes to catch what they miss.
 */
#include "search/text/textpattern.h"

#include "core/text/macroman.h"
#include "core/text/strings.h"

#include <gtest/gtest.h>
#include <random>

// Failure messages go to a standard stream, which takes a std::string but not a QString.
static std::string shown(const QString &s)
{
    return s.toStdString();
}

TEST(TextPattern, ComparesVisibleText)
{
    // An "e" followed by the combining acute accent U+0301: it looks like "é" but has different
    // bytes, as in file names stored decomposed.
    const QString decomposed = QString("é").normalized(QString::NormalizationForm_D);
    // Each case has two results, with accents respected and with accents ignored. "Zürich"
    // contains "zur" only in the second. Marks that make another letter are kept in both: "が"
    // never equals "か", and "한국" doesn't begin with "하", although the decomposed form does. An
    // empty sought text, a broken regular expression and the unknown comparison 77 find nothing,
    // even for DoesntContain with an empty text. The twenty U+023A letters grow from two to three
    // UTF-8 bytes each in lowercase, so the folded pattern is longer than the typed one.
    const struct {
        QString text;
        quint16 comparison;
        QString sought;
        bool found;
        bool foundWithoutAccents;
    } cases[] = {
        {"Holiday 2019.JPG", FindText::Contains, "day 20", true, true},
        {"holiday", FindText::Contains, "HOLIDAY", true, true},
        {"holiday", FindText::Contains, "holidays", false, false},
        {"aab", FindText::Contains, "ab", true, true},
        {"Zürich", FindText::Contains, "zÜR", true, true},
        {"Zürich", FindText::Contains, "zur", false, true},
        {"Zurich", FindText::Contains, "ü", false, true},
        {"caf" + decomposed, FindText::Contains, "café", true, true},
        {"café", FindText::EndsWith, decomposed, true, true},
        {"caf" + decomposed, FindText::EndsWith, "cafe", false, true},
        {"caf" + decomposed, FindText::BeginsWith, "cafe", false, true},
        {"caf" + decomposed + " cafe", FindText::Contains, "cafe", true, true},
        {"néx", FindText::Is, "né", false, false},
        {"ne", FindText::Is, "n" + decomposed, false, true},
        {"n" + decomposed, FindText::Is, "NÉ", true, true},
        {"Ѡ", FindText::Is, "р", false, false}, // these share bytes in uppercase and lowercase
        {"Straße", FindText::Contains, "STRAßE", true, true},
        {"GROSSE STRASSE", FindText::EndsWith, "straße", true, true},
        {"Große Straße", FindText::Is, "GROSSE STRASSE", true, true},
        {"İstanbul.txt", FindText::Contains, "istanbul", true, true},
        {"istanbul", FindText::Is, "İSTANBUL", true, true},
        {QString("DİYARBAKIR").normalized(QString::NormalizationForm_D), FindText::Is, "diyarbakır", true,
            true},
        {"Ağrı", FindText::EndsWith, "RI", true, true},
        {"ΟΔΟΣ", FindText::Is, "οδος", true, true},
        {"한국", FindText::BeginsWith, "하", false, false},
        {"한국", FindText::BeginsWith, "한", true, true},
        {"が", FindText::Is, "か", false, false},
        {"Привет", FindText::EndsWith, "ВЕТ", true, true},
        {QChar(0x202B) + QString("שלום") + QChar(0x202C) + " mixed", FindText::Is, "שלום mixed", true, true},
        {"Dr.\u00A0Müller", FindText::Is, "dr. müller", true, true},
        {"Screenshot at 3.15\u202FPM.png", FindText::EndsWith, "15 PM.png", true, true},
        {"Jour d’été", FindText::Contains, "d'été", true, true},
        {"Anna's", FindText::Is, "Anna’s", true, true},
        {"10 000", FindText::Contains, "10\u00A0000", true, true},
        {"名前.txt", FindText::Contains, "前.T", true, true},
        {"Ⱥ", FindText::Contains, "ⱥ", true, true},
        {"A", FindText::Contains, QString(20, QChar(0x23A)), false, false},
        {"report.pdf", FindText::IsNot, "report.pdf", false, false},
        {"report.pdf", FindText::IsNot, "report", true, true},
        {"report.pdf", FindText::DoesntContain, "PORT", false, false},
        {"report.pdf", FindText::DoesntContain, "x", true, true},
        {"", FindText::DoesntContain, "x", true, true},
        {"", FindText::Is, "x", false, false},
        {"report", FindText::DoesntContain, "", false, false},
        {"report", FindText::Contains, "", false, false},
        {"IMG_0042.jpg", FindText::Regex, "^img_\\d+\\.JPG$", true, true},
        {"caf" + decomposed, FindText::Regex, "^caf.$", true, true},
        {"a", FindText::Regex, "(", false, false},
        {"a", 77, "a", false, false},
    };
    for (const auto &test : cases) {
        for (bool withoutAccents : {false, true}) {
            const TextPattern pattern(test.sought, test.comparison, {true, withoutAccents});
            const bool expected = withoutAccents ? test.foundWithoutAccents : test.found;
            // The UTF-8 bytes are matched first and the QString below, because both forms must
            // lead to the same result.
            EXPECT_EQ(pattern.matches(test.text.toUtf8()), expected)
                << shown(test.text) << ' ' << test.comparison << ' ' << shown(test.sought) << ' '
                << withoutAccents;
            EXPECT_EQ(pattern.matches(test.text), expected) << shown(test.text);
        }
    }
}

// "ü" is the single byte 0x9F in Mac Roman, so the encoding has to be passed along. "mul" fails
// because accents count unless the rules say otherwise.
TEST(TextPattern, ReadsOldTexts)
{
    const QByteArray name = toMacRoman("Müller").value();
    EXPECT_TRUE(TextPattern("mÜL", FindText::BeginsWith).matches(name, TextEncoding::MacRoman));
    EXPECT_FALSE(TextPattern("mul", FindText::BeginsWith).matches(name, TextEncoding::MacRoman));
}

// The last check uses letters that share their first UTF-8 byte: "É" is C3 89 and "é" is C3 A9. A
// repeated "ÉÉ" must not give a match across or within letters.
TEST(TextPattern, CanBeCaseSensitive)
{
    const LetterRules exact = {.ignoreCase = false};
    EXPECT_TRUE(TextPattern("Holiday", FindText::Is, exact).matches("Holiday"));
    EXPECT_FALSE(TextPattern("Holiday", FindText::Is, exact).matches("holiday"));
    EXPECT_FALSE(TextPattern("é", FindText::Contains, exact).matches(QString("ÉÉ").toUtf8()));
}

TEST(FieldPattern, KnowsTheSpecialPrefixes)
{
    // Without a prefix the text must contain the sought one, ignoring case. "!!" and "!=" are also
    // met by an empty text. A lone "==" has nothing to compare, so it is sought as ordinary text
    // and found in "a == b". With two prefixes, as in "==!=canon", the first decides and the
    // second isn't part of the sought text.
    const struct {
        const char *sought;
        const char *text;
        bool found;
    } cases[] = {
        {"##", "", true},
        {"##", "Canon", false},
        {"@@", "", false},
        {"@@", "Canon", true},
        {"can", "Canon", true},
        {"can", "", false},
        {"==canon", "Canon", true},
        {"==canon", "Canon EOS", false},
        {"!=canon", "Canon", false},
        {"!=canon", "Canon EOS", true},
        {"!!eos", "Canon EOS", false},
        {"!!eos", "Canon", true},
        {"!!eos", "", true},
        {"!=canon", "", true},
        {"==", "a == b", true},
        {"==!=canon", "canon", true},
    };
    for (const auto &test : cases)
        EXPECT_EQ(FieldPattern(test.sought, {}).matches({test.text}), test.found)
            << test.sought << ' ' << test.text;
}

// Compares the fast algorithms with the simple one, using difficult letters.
TEST(TextPattern, FastAlgorithmsFindTheSame)
{
    // The fixed seed gives the same texts on each run, so a failure can be repeated.
    std::mt19937 random(7);
    const QString letters = QString("aAkKsS.Kſéüiİı") + QChar(0x307) + QChar(0x301) + QChar(0x323)
        + QChar(0x308) + "ΐᾂΣς한가が😀\u00DF";
    // Whole code points are drawn, not QChars, so the emoji is never split into half a surrogate
    // pair.
    const QList<uint> codes = letters.toUcs4();
    const auto text = [&](int longest) {
        QList<uint> chosen;
        // Two draws in three come from the first six letters, "aAkKsS". Such a small choice makes
        // hits likely, while the rest bring in the difficult letters. The length is between 1 and
        // longest.
        for (int i = int(random() % longest) + 1; i > 0; --i)
            chosen.append(random() % 3 ? codes[random() % 6] : codes[random() % codes.size()]);
        return QString::fromUcs4(reinterpret_cast<const char32_t *>(chosen.constData()), chosen.size());
    };
    int found = 0;
    for (int i = 0; i < 20000; ++i) {
        const QString sought = text(3), stored = text(60);
        for (bool withoutAccents : {false, true}) {
            const LetterRules rules = {true, withoutAccents};
            const QByteArray utf8 = stored.toUtf8();
            EXPECT_EQ(TextFolder(rules).fold(utf8), TextFolder(rules).fold(stored));
            const TextPattern pattern(sought, FindText::Contains, rules);
            EXPECT_EQ(pattern.matches(utf8), pattern.matches(stored))
                << shown(sought) << " in " << shown(stored);
            found += pattern.matches(utf8);
        }
    }
    // Guards against a test that proves nothing: two paths that never find anything would agree as
    // well.
    EXPECT_GT(found, 1000);
}

TEST(TextPattern, FoldsEveryLetterLikeUnicode)
{
    for (bool withoutAccents : {false, true}) {
        const TextFolder folder({true, withoutAccents});
        for (char32_t code = 1; code < 0x30000; ++code) {
            // Surrogates can't stand alone in UTF-8, so converting them would compare replacement
            // characters. The loop covers the first three planes, from U+0001 to U+2FFFF.
            if (code >= 0xD800 && code < 0xE000)
                continue;
            const QString letter = QString::fromUcs4(&code, 1);
            const QByteArray utf8 = letter.toUtf8();
            ASSERT_EQ(folder.fold(utf8), folder.fold(letter)) << std::hex << quint32(code);
        }
    }
}

TEST(NamePattern, TreatsColonAndSlashAsTheSame)
{
    // In the first Regex case the colon between the numbers must match a slash, while those in
    // "(?:" and "[[:digit:]]" are syntax and have to keep their meaning. A hyphen is not a
    // separator, so "12-30" isn't found.
    const struct {
        QByteArray name;
        quint16 comparison;
        QString sought;
        bool found;
    } cases[] = {
        {"12/30/45.jpg", FindText::Contains, "12:30", true},
        {"12/30/45.jpg", FindText::Is, "12:30/45.JPG", true},
        {"12/30/45.jpg", FindText::DoesntContain, "12:30", false},
        {"12/30/45.jpg", FindText::Regex, "^(?:12):[[:digit:]]+", true},
        {"12:30:45.jpg", FindText::Regex, "12/30", true},
        {"Live: AC/DC", FindText::BeginsWith, "live/ ac:", true},
        {"12-30.jpg", FindText::Contains, "12:30", false},
    };
    for (const auto &[name, comparison, sought, found] : cases)
        EXPECT_EQ(NamePattern(sought, comparison).matches(QByteArrayView(name)), found) << shown(sought);
}
