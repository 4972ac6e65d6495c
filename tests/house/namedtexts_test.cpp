/*
 * Reads the sources below src/ as plain text and turns each match of a forbidden pattern into a
 * failure that names the file, the text found and what to write instead. One test looks through
 * the C++ files, the other through the .texts files. Both count the files they walk, because a
 * wrong folder would give no matches and so look like success.
 */
#include "support/sourcefolder.h"

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>
#include <gtest/gtest.h>

// Code uses names for texts and for the answers of alerts, so that readers see what it shows and asks.
TEST(House, TextsAndAnswersHaveNames)
{
    // A string table call is caught when its second argument is absent or does not start with a
    // quote: uGetUnicodeString(list, 12) is a match, uGetUnicodeString(list, "Name") is not.
    const struct {
        QRegularExpression form;
        const char *advice;
    } numbered[] = {
        {QRegularExpression(
             R"(\b(\w*StringFromTable\w*|PMRStringGetFromTable|uGetUnicodeString)\([^,"]*(, *[^" ]|\)))"),
            "give the text a name (core/text/textid.h)"},
        {QRegularExpression(R"("(##|!!|!#|\+#|\+\+|#XMP#|#XMP-Contact#|STR#)\d)"),
            "a named text in place of the token"},
        {QRegularExpression(R"(\b(?!First|Second|Third)\w*[bB]utton\w* = 100[0-2]\b)"
                            R"(|(runAlert|RunAlertPanel|runModal)\([^;]*= 100\d\b)"),
            "AlertAnswer, or confirm()"},
    };
    // These files implement the names.
    const QRegularExpression beneath(
        R"(/core/(text/(named)?texts\.|preferences/layouttexts\.)|/commands/translation\.h)");
    int files = 0;
    QDirIterator walk(sourceFolder() + "/src", {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
    for (; walk.hasNext(); ++files) {
        QFile file(walk.next());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        // A file that implements the names counts as empty text: it still adds to files but cannot
        // match.
        const QString code = file.fileName().contains(beneath) ? QString() : QString(file.readAll());
        for (const auto &[form, advice] : numbered) {
            for (const auto &match : form.globalMatch(code))
                ADD_FAILURE() << qPrintable(file.fileName() + ": " + match.captured() + ": " + advice);
        }
    }
    EXPECT_GT(files, 20);
}

TEST(House, CountsInTextsSeparateThousands)
{
    // Up to two lowercase words may stand between number and noun. An apostrophe after the percent
    // sign breaks the match, so %'i items passes.
    static const QRegularExpression plainCount(
        R"(%[lq]*[iu]( [a-z]+){0,2} (items|files|photos|catalogs|places|entries|copies|duplicates)\b)");
    ASSERT_TRUE(QString("%i found items").contains(plainCount));
    int files = 0;
    QDirIterator walk(sourceFolder() + "/src", {"*.texts"}, QDir::Files, QDirIterator::Subdirectories);
    for (; walk.hasNext(); ++files) {
        QFile file(walk.next());
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        for (const auto &match : plainCount.globalMatch(QString::fromUtf8(file.readAll())))
            ADD_FAILURE() << qPrintable(file.fileName() + ": " + match.captured() + ": a count is %'i");
    }
    EXPECT_GT(files, 20);
}
