/*
 * Feeds damaged copies of sound input to the readers of text files, XML fragments and single
 * values. The fuzzer damages the input, picks among the readers and decides how long the rounds go
 * on. As the right result for damaged input isn't known, the tests check what must hold
 * regardless: reading comes to an end, results are parts of the input or no longer than it, and
 * dates are valid.
 */
#include "core/base/format.h"
#include "core/formats/csvfields.h"
#include "core/formats/textfileparser.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"
#include "core/values/conversions.h"
#include "core/values/dates.h"
#include "support/fuzz.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <zlib.h>

// Lists, dates and fragments of XML come from other programs' files.

static const QByteArray lines = "one\r\ntw\xC3\xB6\n\rCaf=C3=A9 =\r\nau_lait=\n--part\r\x1D\t=4";

static QByteArray gzipped(const QString &path, const QByteArray &content)
{
    gzFile packed = gzopen(QFile::encodeName(path), "w");
    gzwrite(packed, content.constData(), unsigned(content.size()));
    // Closing writes out what zlib still holds, so it has to come before the file is read back.
    gzclose(packed);
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

TEST(ReadersFuzz, DamagedTextFilesHaveAnEnd)
{
    const QTemporaryDir folder;
    // The wide text is UTF-16 with a byte order mark and ends with a surrogate pair. The long one
    // is a single line of 69,000 bytes; as 65,536 is no multiple of three, a block of that size
    // would split a character.
    const std::pair<QString, QByteArray> files[] = {{"plain", lines},
        {"wide", QByteArray("\xFF\xFEo\0n\0e\0\r\0\n\0\x3D\xD8\0\xDE", 16)},
        {"long", QByteArray("\xE2\x82\xAC").repeated(23'000)},
        {"packed.gz", gzipped(folder.filePath("packed.gz"), lines.repeated(20))}};
    constexpr int mostLines = 1'000'000; // more than any of these files has when unpacked
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const auto &[name, sound] = files[fuzzer.upTo(std::size(files))];
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(fuzzer.damaged(sound).toByteArray());
        file.close();

        const auto parser = fuzzer.upTo(2) ? TextFileParser::openTextFile(file.fileName())
                                           : TextFileParser::openForeignList(file.fileName());
        for (int count = 0;; ++count) {
            // Both ways of reading are mixed on one parser, so each has to go on from where the
            // other stopped.
            const QString line = fuzzer.upTo(3) ? parser->readLine() : parser->readLineUTF7();
            // Null means the end of the file, while an empty line lets the loop go on.
            if (line.isNull())
                break;
            ASSERT_LT(count, mostLines);
        }
    }
}

TEST(ReadersFuzz, ValuesFromDamagedXmlArePartsOfIt)
{
    // The accented tag is opened with one character but closed with a letter and a combining
    // accent. A search that took the two for equal could cut out pieces of the wrong length.
    const QByteArray sound =
        "<r><a x=\"1\">e\xCC\x81<</a><a/><A>\xC3\xA9</A><\xC3\xA9>1</e\xCC\x81><a>3</a></r>";
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const QString text = PMRStringFromUTF8(fuzzer.damaged(sound));
        const QString tag = fuzzer.upTo(4) ? "a" : "\xC3\xA9";
        // The intact text has 52 characters, so the offset can lie beyond its end.
        quint32 offset = fuzzer.upTo(80);
        QStringList parts = {PMRStringSimpleXMLParserFindTag(text, "<a x="),
            PMRStringSimpleXMLParserFindData(text, tag),
            PMRStringSimpleXMLParserFindNthData(text, tag, int(fuzzer.upTo(4))), XMLTagContent(text, tag),
            XMLTagContentWithTag(text, tag), XMLTagContent(text, tag, &offset),
            getEntireNthXMLTag(text, tag, fuzzer.upTo(4)), xmlAttribute(text, "x", "\"")};
        PMRStringSimpleXMLParserForEachItem(text, tag, [&](const QString &content) { parts << content; });
        for (const QString &part : std::as_const(parts))
            ASSERT_TRUE(part.isEmpty() || text.contains(part)) << qPrintable(text);

        QString same = text;
        // Returning true reports a change although there was none, so each element is replaced by
        // itself.
        PMRStringSimpleXMLParserForEachItemCanModify(same, tag, [](QString &) { return true; });
        ASSERT_EQ(same, text);
    }
}

TEST(ReadersFuzz, DamagedValuesAreHarmless)
{
    const QByteArray values[] = {"2019:06:4 10:30:59", "12/31/2039 11:5:7 PM", "Tue Jun 4 10:30:00 2019",
        "Jan 5 10:30", "20190604 103000",
        "S 33\xC2\xB0"
        "52'4.0\", E 151\xC2\xB0"
        "12'26.0\"",
        "-1,5e308 TB", "99999999999999999999/250", "01:02:03", "a,\"b\"\"\",,\"\"\", ,c",
        "%41%e9%-099.99f%qu%c%"};
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const QString text = PMRStringFromUTF8(fuzzer.damaged(values[fuzzer.upTo(std::size(values))]));
        // A value goes through all the converters, fitting or not. The parts around the first
        // space serve as date and time.
        const QString first = text.section(' ', 0, 0), rest = text.section(' ', 1);
        for (const TMTime time : {convConvertiViewDateTime(text), convConvertTerminalDateTime(text),
                 convMakeTMTimeFromStrings(first, rest), convGetTMTimeFromDateAndTimeString(first, rest),
                 convMacTime2TamblorTime(convConvertBRUDateToMacTime(text))})
            ASSERT_TRUE(convTMTimeToNSDate(time).isValid());
        ASSERT_LE(arrayFromCSVFields(text).join("").size(), text.size());
        // Unescaping can only shorten: %41 goes from three characters to one.
        ASSERT_LE(PMRStringCreateURLUnescaped(text).size(), text.toUtf8().size());

        // The sanitizers find out whether these go wrong.
        convGetCoordinateString(getGPSLatitude(text), getGPSLongitude(text));
        convDoubletoRational(confGetSafeDoubleValue(text));
        convFStopToRational(text);
        convExposureToRational(text);
        convGetSizeFromStringWithUnit(text);
        secondsFromString(text);
        // The damaged text is the format, so its placeholders needn't match the three arguments in
        // number or type.
        formatText(text, {1.5, -1, "text"});
    }
}
