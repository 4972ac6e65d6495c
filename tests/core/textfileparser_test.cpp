/*
 * Writes small lists into a temporary folder, reads them back through TextFileParser and compares
 * the lines. A test passes raw bytes to save(), opens the path and hands the parser to lines(),
 * which calls one read method until the text ends. Lists from openTextFile() are checked for line
 * ends, encodings and long lines, those from openForeignList() also for hasFailed(), which tells a
 * complete list from a cut one. The fixture is made anew for each test, so no file outlives its
 * test.
 */
#include "core/files/fileengine.h"
#include "core/formats/textfileparser.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <zlib.h>

namespace {

class TextFile : public testing::Test {
protected:
    // Without a name, a second call replaces the file of the first, so a parser is read to its end
    // before the next save.
    QString save(const QByteArray &content, const QString &name = "list.txt")
    {
        const QString path = m_folder.filePath(name);
        EXPECT_EQ(feSaveFile(path, content), 0);
        return path;
    }

    static QStringList lines(
        const QString &path, QString (TextFileParser::*read)() = &TextFileParser::readLine)
    {
        return lines(TextFileParser::openTextFile(path), read);
    }

    static QStringList lines(const std::unique_ptr<TextFileParser> &parser,
        QString (TextFileParser::*read)() = &TextFileParser::readLine)
    {
        QStringList result;
        // The end of the text is a null string, while an empty line is empty but not null. Testing
        // isEmpty() here would stop at the first blank line.
        for (QString line = (parser.get()->*read)(); !line.isNull(); line = (parser.get()->*read)())
            result += line;
        return result;
    }

    QTemporaryDir m_folder;
};

}

TEST_F(TextFile, LineEndsAndControlCharacters)
{
    // "\r\n" and "\n\r" end one line, "\n\n" ends two. Of the control characters, 0 and 1 are
    // dropped while tab and 0x1D stay. The literal is split after \x1D because the compiler would
    // take the "c" as another hex digit, and the length 7 is given because the bytes contain a
    // zero.
    const struct {
        QByteArray content;
        QStringList expected;
    } cases[] = {{"one\r\ntwo\r\n", {"one", "two"}}, {"one\n\rtwo", {"one", "two"}},
        {"one\rtwo\n\nthree", {"one", "two", "", "three"}},
        {QByteArray("a\0\x01\tb\x1D"
                    "c",
             7),
            {"a\tb\x1D"
             "c"}},
        {"\xEF\xBB\xBFName\n", {"Name"}}, {"", {}}, {"\n", {""}}};
    for (const auto &c : cases)
        EXPECT_EQ(lines(save(c.content)), c.expected) << c.content.toPercentEncoding().constData();
    EXPECT_EQ(lines(m_folder.filePath("missing")), QStringList());
}

TEST_F(TextFile, EncodingsAreFoundLineByLine)
{
    // The first ä is UTF-8, the second is the single byte 0x8A of Mac Roman, so one line's
    // encoding must not decide that of the next.
    EXPECT_EQ(lines(save("\xC3\xA4\n\x8A\n")), QStringList({"ä", "ä"}));
    const QByteArray utf16("\xFF\xFE"
                           "a\0\xE4\0\n\0b\0",
        10);
    EXPECT_EQ(lines(save(utf16)), QStringList({"aä", "b"}));
    // mid(2) takes away the byte order mark, so the caller has to know that this is UTF-16. The
    // added "x" is half a character and must not become a line.
    const auto parser = TextFileParser::openUTF16TextFile(save(utf16.mid(2) + "x"));
    EXPECT_EQ(parser->readLine(), "aä");
    EXPECT_EQ(parser->readLine(), "b");
    EXPECT_TRUE(parser->readLine().isNull());
}

TEST_F(TextFile, GzipFilesEndLinesTwice)
{
    const QString path = m_folder.filePath("list.GZ");
    gzFile file = gzopen(path.toUtf8().constData(), "w");
    gzputs(file, "one\r\ntwo\r\n");
    gzclose(file);
    // In a packed file CR and LF each end a line here, so every "\r\n" leaves an empty line
    // behind. The capital GZ shows that the case of the extension doesn't matter.
    EXPECT_EQ(lines(path), QStringList({"one", "", "two", ""}));
}

TEST_F(TextFile, LongLinesAreSplitBetweenCharacters)
{
    const QStringList plain = lines(save(QByteArray(40000, 'x') + "\nend"));
    ASSERT_EQ(plain.size(), 3);
    EXPECT_EQ(plain[0].size(), 32768);
    EXPECT_EQ(plain[1].size(), 7232);
    EXPECT_EQ(plain[2], "end");

    // The leading x puts each two-byte ä at an odd offset. One of them takes up bytes 32767 and
    // 32768, so a plain cut after 32768 bytes would tear it apart, and the joined pieces would
    // differ from the text.
    const QString umlauts = 'x' + QString(20000, QChar(u'ä'));
    const QStringList pieces = lines(save(umlauts.toUtf8()));
    EXPECT_EQ(pieces.size(), 2);
    EXPECT_EQ(pieces.join(""), umlauts);
}

TEST_F(TextFile, QuotedPrintable)
{
    // A "=" at the end of a line joins it with the next one, but at the end of the file there is
    // nothing to join and it stays.
    EXPECT_EQ(lines(save("Caf=C3=A9 =\r\nau lait\r\n\r\nend="), &TextFileParser::readLineUTF7),
        QStringList({"Café au lait", "", "end="}));
    // Text that starts with "--" or holds an incomplete or wrong code comes back unchanged, even
    // its underscores: "a=b_c" stays, while "a_b" becomes "a b". "=E9" is a correct code, but the
    // byte alone is not UTF-8. Percent signs have no meaning here.
    const struct {
        const char *text, *expected;
    } cases[] = {{"--_=C3=A9", "--_=C3=A9"}, {"a_b", "a b"}, {"100%25 =C3=a9", "100%25 é"},
        {"50% _=3D", "50%  ="}, {"a=b_c", "a=b_c"}, {"=E9_x", "=E9_x"}, {"x=4", "x=4"}, {"", ""}};
    for (const auto &c : cases)
        EXPECT_EQ(TextFileParser::quotedPrintableDecode(c.text), c.expected) << c.text;
}

TEST_F(TextFile, ForeignListsHaveCompleteLines)
{
    // This is longer than the 32768 bytes at which readLine() splits a line of openTextFile(), and
    // must still arrive in one piece.
    const QString longest(100'000, 'x');
    const QString text = "one\r\n\r\n" + longest + "\rtwo\n\n" + QString("\x01") + "é";
    const QStringList expected = {"one", "", longest, "two", "", "é"};
    QByteArray little("\xFF\xFE"), big("\xFE\xFF");
    for (const QChar c : text) {
        little.append(char(c.cell())).append(char(c.row()));
        big.append(char(c.row())).append(char(c.cell()));
    }
    for (const QByteArray &content : {text.toUtf8(), "\xEF\xBB\xBF" + text.toUtf8(), little, big}) {
        const auto plain = TextFileParser::openForeignList(save(content));
        EXPECT_EQ(lines(plain), expected);
        EXPECT_FALSE(plain->hasFailed());

        const QString path = m_folder.filePath("list.gz");
        gzFile packed = gzopen(path.toUtf8().constData(), "w");
        gzwrite(packed, content.constData(), unsigned(content.size()));
        gzclose(packed);
        const auto unpacked = TextFileParser::openForeignList(path);
        EXPECT_EQ(lines(unpacked), expected);
        EXPECT_FALSE(unpacked->hasFailed());

        // A gzip file ends with 8 bytes of checksum and length, so cutting 10 also takes the end
        // of the packed data.
        ASSERT_EQ(truncate(path.toUtf8().constData(), qint64(feGetFileSize(path)) - 10), 0);
        const auto cut = TextFileParser::openForeignList(path);
        // The lines don't matter here, but the cut is found by reading up to it.
        lines(cut);
        EXPECT_TRUE(cut->hasFailed());
    }
    EXPECT_TRUE(TextFileParser::openForeignList(m_folder.filePath("missing"))->hasFailed());
}

TEST_F(TextFile, ForeignListsMayEndInTheMiddleOfACharacter)
{
    // A torn character at the end counts as a cut only if the rest is UTF-8, as the ü in the first
    // case shows. In "caf\xE9" the last byte could also begin a longer UTF-8 character, but
    // nothing else speaks for UTF-8, so it is the é of Windows-1252.
    const struct {
        QByteArray content;
        QString line;
        bool isCut;
    } cases[] = {{"M\xC3\xBCll/\xE7\xB4", "Müll/", true}, {"M\xC3\xBCll/\xE7\xB4\xA0", "Müll/素", false},
        {"M\xFCll caf\xE9", "Müll café", false}, {"caf\xE9", "café", false}};
    for (const auto &[content, line, isCut] : cases) {
        const auto list = TextFileParser::openForeignList(save(content), TextEncoding::Windows1252);
        EXPECT_EQ(lines(list), QStringList(line));
        EXPECT_EQ(list->hasFailed(), isCut) << qPrintable(line);
    }
}

TEST_F(TextFile, ForeignListsUseTheirDeclaredEncodingOrThatOfTheirSystem)
{
    const auto second = [this](const QByteArray &content, TextEncoding otherwise) {
        return lines(TextFileParser::openForeignList(save(content), otherwise)).value(1);
    };
    // Valid UTF-8 wins over the given encoding, and so does a declared encoding that is known and
    // fits the line. Otherwise the given one is used, as for "nonsense" or for a line that
    // contradicts its declared UTF-8. Text declared as ISO-8859-1 is read as Windows-1252, which
    // has the euro sign at 0x80.
    const struct {
        QByteArray start, line;
        TextEncoding otherwise;
        const char *expected;
    } cases[] = {
        {"list", "M\x9Fll", TextEncoding::MacRoman, "Müll"},
        {"list", "M\xFCll \x80", TextEncoding::Windows1252, "Müll €"},
        {"list", "M\xC3\xBCll", TextEncoding::Windows1252, "Müll"},
        {"<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>", "M\xFCll \x80", TextEncoding::MacRoman, "Müll €"},
        {"<?xml version='1.0' encoding='windows-1251'?>", "\xCC\xE8\xF0", TextEncoding::Windows1252, "Мир"},
        {"<?xml version='1.0' encoding='UTF-8'?>", "M\xFCll", TextEncoding::Windows1252, "Müll"},
        {"<?xml version='1.0' encoding='nonsense'?>", "M\xFCll", TextEncoding::Windows1252, "Müll"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(second(c.start + "\r\n" + c.line, c.otherwise), c.expected) << c.start.constData();
}
