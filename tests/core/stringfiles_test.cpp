/*
 * Writes texts to a file in a temporary folder and reads them back; a missing file and an empty
 * one both read as null.
 */
#include "core/base/results.h"
#include "core/files/stringfiles.h"
#include "core/text/strings.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::Literals::StringLiterals;

TEST(StringFiles, AreReadAndReplacedCompletely)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("text.txt");
    EXPECT_TRUE(PMRStringReadFromFile(path).isNull());
    EXPECT_EQ(PMRStringWriteToFile(u"long \u0141"_s, path), Result::Ok);
    EXPECT_EQ(PMRStringReadFromFile(path), u"long \u0141"_s);
    EXPECT_EQ(PMRStringWriteToFile("", path), Result::Ok);
    // Writing an empty text must shorten the existing file to nothing, not skip the write and
    // leave the old text behind.
    EXPECT_EQ(QFile(path).size(), 0);
    EXPECT_TRUE(PMRStringReadFromFile(path).isNull());
    EXPECT_NE(PMRStringWriteToFile("x", folder.filePath("missing/text.txt")), Result::Ok);

    QFile foreign(path);
    ASSERT_TRUE(foreign.open(QFile::WriteOnly));
    foreign.write("\xEF\xBB\xBFname");
    foreign.close();
    EXPECT_EQ(PMRStringReadFromFile(path), "name"); // without the byte order mark
}
