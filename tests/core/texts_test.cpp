/*
 * Checks the parser of the text table with small tables written in the code, then the table
 * shipped as a resource, and last the lookup functions on top of it. TextTable takes the whole
 * text at once and adds each line it can't use to a list of problems. The lookups show a missing
 * key in place of its text and let a running test fail over it.
 */
#include "core/text/common.texts.h"
#include "core/text/namedtexts.h"
#include "core/text/texts.h"
#include "core/text/texttable.h"

#include <QFile>
#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

TEST(TextTable, ReadsItsLines)
{
    QStringList problems;
    // Spaces before the quote and after the text, and a CR at the end, are ignored, but those
    // inside the quotes count. A number alone belongs to table 0. The comment and the blank line
    // add nothing, which leaves 4 entries.
    const TextTable table("# comment\n\n"
                          "11 \"Plain\"\n"
                          "1100:2   \" a \\\"b\\\" \\\\ \\n\\t \"  \r\n"
                          "1100:3 \"\"\n"
                          "Maps:a1 \"Named\"\n",
        &problems);
    EXPECT_TRUE(problems.isEmpty());
    EXPECT_EQ(table.size(), 4);
    EXPECT_EQ(table.text("Maps", "a1"), "Named");
    EXPECT_EQ(table.text(0, 11), "Plain");
    EXPECT_EQ(table.text(1100, 2), " a \"b\" \\ \n\t ");
    // An empty text exists all the same, which text() alone couldn't show.
    EXPECT_TRUE(table.contains(1100, 3));
    EXPECT_FALSE(table.contains(1100, 11));
}

TEST(TextTable, ANameBelongsToItsFile)
{
    QStringList problems;
    const TextTable table("[a.texts]\nTitle \"One\"\n1100:2 Cancel \"Both\"\n5:1-2 Run\n"
                          "[b.texts]\nTitle \"Two\"\n1100:2 Again \"Kept\"\nTitle \"Twice\"\n",
        &problems);
    EXPECT_EQ(problems, QStringList({"7: 1100:2 Again \"Kept\"", "8: Title \"Twice\""}));
    EXPECT_EQ(table.text("a.texts:Title"), "One");
    EXPECT_EQ(table.text("b.texts:Title"), "Two");
    EXPECT_EQ(table.text("a.texts:Cancel"), "Both");
    EXPECT_EQ(table.text(1100, 2), "Both");
    EXPECT_EQ(table.text("b.texts:Again"), "Kept");
}

TEST(TextTable, ReportsLinesItCannotRead)
{
    // Each entry gives exactly one problem, also those of two lines, where the second repeats a
    // key. 1100:02 is the same key as 1100:2 because numbers are compared by value.
    for (const char *line : {"12", "12 Text", "12 \"open", "a:1 \"x\"", "1:2:3 \"x\"", "1 \"a\"b\"",
             "1 \"\\x\"", "1 \"end\\\"", "1 \"x\"\n1 \"again\"", "1100:2 \"x\"\n1100:02 \"x\"", "Maps \"x\"",
             "Maps:a \"x\"\nMaps:a \"y\""}) {
        QStringList problems;
        const TextTable table(line, &problems);
        EXPECT_EQ(problems.size(), 1) << line;
    }
}

TEST(Texts, TheShippedTableHasNoBadLineAndNoDuplicateKey)
{
    ASSERT_EQ(Text::OK(), "OK"); // loads the resource
    QFile file(":/texts/en.txt");
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray content = file.readAll();
    // Must look at the bytes, since fromUtf8() replaces wrong ones without a word.
    EXPECT_TRUE(content.isValidUtf8());
    QStringList problems;
    const TextTable table(QString::fromUtf8(content), &problems);
    EXPECT_TRUE(problems.isEmpty()) << qPrintable(problems.join('\n'));
}

TEST(Texts, AMissingKeyIsShownAsItsNumber)
{
    EXPECT_EQ(uGetUnicodeString(11), "Tavrolind");
    EXPECT_EQ(uGetUnicodeString(999999), "999999");
    EXPECT_EQ(StringFromTable(1100, 999999), "STR#1100:999999");
    EXPECT_EQ(StringFromTable("a1", "GPS"), "OpenStreetMap");
    EXPECT_EQ(StringFromTable("a99", "GPS"), "a99");
    EXPECT_EQ(StringFromTableWithEllipsis(1100, 999999), "STR#1100:999999...");
    EXPECT_EQ(XMPContactStringFromTable(999999), "XMP " + StringFromTable(1100, 2012) + " STR#1100:999999");
}

TEST(Texts, AMissingKeyFailsTheTestThatUsesIt)
{
    const quint32 missing = 123456;
    // Passes if the lookup causes exactly one failure with this text. The number differs from the
    // 999999 above, which that test looks up without failing.
    EXPECT_NONFATAL_FAILURE(StringFromTable(1100, missing), "STR#1100:123456");
}
