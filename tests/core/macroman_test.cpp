/*
 * Checks the conversion between Mac Roman bytes and Unicode, in which all 256 bytes must survive a
 * round trip.
 */
#include "core/text/macroman.h"

#include <gtest/gtest.h>

using namespace Qt::Literals::StringLiterals;

TEST(MacRoman, EveryByteHasItsOwnCharacterAndCanBeWrittenBack)
{
    QByteArray all;
    for (int byte = 0; byte < 256; ++byte)
        all.append(char(byte));
    const QString text = fromMacRoman(all);
    ASSERT_EQ(text.size(), 256);
    EXPECT_EQ(text[0xDB], QChar(0x20AC));
    EXPECT_EQ(text[0xF0], QChar(0xF8FF));
    EXPECT_EQ(text[0x8E], QChar(0xE9));
    EXPECT_EQ(toMacRoman(text), all);
}

TEST(MacRoman, RefusesCharactersItCannotWrite)
{
    // One character without a byte makes the whole text fail; nothing is replaced silently.
    EXPECT_EQ(toMacRoman(QString::fromUtf8("Łódź")), std::nullopt);
    EXPECT_EQ(toMacRoman(u"cafe\u0301"_s), QByteArray("caf\x8E")); // with the accent as a separate character
    EXPECT_EQ(toMacRomanCharacter(u'é', '?'), '\x8E');
    // The second argument is what a character without a byte turns into.
    EXPECT_EQ(toMacRomanCharacter(u'Ł', '?'), '?');
}
