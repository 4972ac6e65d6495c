/*
 * Checks CsvReader on short lists written to a temporary file, from which it takes its lines
 * through TextFileParser. Exact cases come first, then a very long line, the search for columns,
 * and damaged input.
 */
#include "core/files/fileengine.h"
#include "core/formats/textfileparser.h"
#include "importers/lines/csvreader.h"
#include "support/fuzz.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

static std::vector<QStringList> recordsOf(const QByteArray &content)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("list.csv");
    EXPECT_EQ(feSaveFile(path, content), 0);
    const auto lines = TextFileParser::openForeignList(path);
    std::vector<QStringList> records;
    // next() must succeed before the first record can be read as well.
    for (CsvReader reader(*lines); reader.next();) {
        QStringList fields;
        for (qsizetype i = 0; i < reader.size(); ++i)
            fields += reader[i].toString();
        records.push_back(fields);
    }
    return records;
}

TEST(CsvReader, KeepsEveryFieldInItsColumn)
{
    // Rules shown here: an empty line is a record with one empty field; blanks before a field are
    // dropped, those behind unquoted text are kept; a quote that is not closed is plain text and
    // does not swallow the next lines; a line break between quotes becomes a single line feed.
    const struct {
        QByteArray content;
        std::vector<QStringList> records;
    } cases[] = {
        {"", {}},
        {",a,,b,\r\n\r\n,", {{"", "a", "", "b", ""}, {""}, {"", ""}}},
        {"  a b , c", {{"a b ", "c"}}},
        {"\"a,b\", \"say \"\"no\"\"\" ,\"\",x\n", {{"a,b", "say \"no\"", "", "x"}}},
        {"\"two\r\nlines\",1\nnext,2", {{"two\nlines", "1"}, {"next", "2"}}},
        {"5\" disk,1\n\"A\" roll,2", {{"5\" disk", "1"}, {"Aroll", "2"}}},
        {"\"open,1\nnext,2\nlast,3", {{"\"open", "1"}, {"next", "2"}, {"last", "3"}}},
        {"\"a\nb\",\"open\nnext,\"\"", {{"a\nb", "\"open"}, {"next", ""}}},
    };
    for (const auto &c : cases)
        EXPECT_EQ(recordsOf(c.content), c.records) << c.content.constData();
}

TEST(CsvReader, ALineOfCommasTakesLittleMemory)
{
    // A million commas would make 1'000'001 fields. The reader may stop far below that but must
    // still find the next line.
    const std::vector<QStringList> records = recordsOf(QByteArray(1'000'000, ',') + "\na,b");
    ASSERT_EQ(records.size(), 2u);
    EXPECT_LE(records[0].size(), 10'000);
    EXPECT_EQ(records[1], QStringList({"a", "b"}));
}

TEST(CsvReader, FindsColumnsAndRepairsNamesWithAComma)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("list.csv");
    ASSERT_EQ(feSaveFile(path, QByteArray("Name, GRÖßE ,Pfad\n/a, b,c\n").replace("\n/", "\n /")), 0);
    const auto lines = TextFileParser::openForeignList(path);
    CsvReader reader(*lines);
    ASSERT_TRUE(reader.next());
    // Case and surrounding blanks do not matter: GRÖßE is found as Größe, in column 1.
    EXPECT_EQ(reader.column({u"Size", u"Größe"}), 1);
    EXPECT_EQ(reader.column({u"Path", u"pfad"}), 2);
    EXPECT_EQ(reader.column({u"MD5"}), -1);
    ASSERT_TRUE(reader.next());
    EXPECT_EQ(reader.joined(0, 2), "/a, b");
    // An index outside of the record gives an empty text, so the -1 of column() can be used as an
    // index.
    EXPECT_EQ(reader[-1], QString());
    EXPECT_EQ(reader[3], QString());
    EXPECT_FALSE(reader.next());
}

TEST(CsvReader, DamagedFilesHaveAnEnd)
{
    const QByteArray sound = "\"a\"\"b\",\"c\nd\",,\"\r\n\"\"\"\",x\n\"y\" z,\"\"\"\n,";
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const QByteArray damaged = fuzzer.damaged(sound).toByteArray();
        qsizetype letters = 0;
        for (const QStringList &record : recordsOf(damaged)) {
            ASSERT_GE(record.size(), 1);
            letters += record.join(',').size();
        }
        // Fields and the commas between them come from the input, so more letters than bytes would
        // mean repeated or invented text.
        ASSERT_LE(letters, damaged.size());
    }
}
