// Edits must not damage other values in old IPTC, whatever encoding they use.
#include "cataloged.h"
#include "core/text/stringutils.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/iptcedit.h"
#include "metadata/writing/metadatawriter.h"
#include "support/pictures.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
// Each test builds a small JPEG with chosen tags, lets writeMetadata() edit it, then reads it back
// twice: through ExifTool for what is stored and through Cataloged for what the catalog shows. The
// two views can differ, so most tests here check both.
class OldIptcTest : public testing::Test {
protected:
    // The picture has to exist before setTags() can edit it. Counting up first gives 1.jpg, 2.jpg
    // and so on, so each pass of a loop starts from a fresh file.
    QString photo(const QStringList &tags)
    {
        const QString path = m_folder.filePath(QString("%1.jpg").arg(++m_count));
        writeFile(path, savedAs(quarteredPicture(16, 12), "jpg"));
        setTags(path, tags);
        return path;
    }
    // The bytes are returned undecoded, which lets a test compare a whole IPTC block bit for bit.
    static QByteArray value(const QString &path, const char *tag)
    {
        return ExifTool::singleton().value(path, tag);
    }
    static QString list(const QString &path, const char *tag)
    {
        // ExifTool::value() separates the entries of a list with line feeds, so "Ann\nBob" becomes
        // "Ann Bob". Use it with entries without blanks, or their limits are lost.
        return QString::fromUtf8(value(path, tag)).replace('\n', ' ');
    }

    // It deletes the folder with its photos when the fixture goes. GoogleTest creates a new
    // fixture for each test, so the counter below restarts too.
    QTemporaryDir m_folder;
    int m_count = 0;
};

QByteArray keywordDataSet(const QByteArray &word)
{
    // An IPTC data set is the marker 1C, record 2, data set 25 (hex 19) for a keyword, a
    // big-endian 16-bit size and the text. The length 4 is given because the literal ends in a
    // zero byte, the high half of the size. The low half is one char, so a word may have 255 bytes
    // at most. "new" becomes 1C 02 19 00 03 6E 65 77.
    return QByteArray("\x1C\x02\x19\0", 4) + char(word.size()) + word;
}
}

TEST_F(OldIptcTest, AddingAKeywordKeepsAllOtherBytes)
{
    static constexpr struct {
        const char *encoding;
        const char *caption;
    } table[] = {{"Cyrillic", "Бабушка, Москва 1961"}, {"ShiftJIS", "祖母、東京"},
        {"MacRoman", "Großmutter, Köln"}, {"UTF8", "Großmutter, 東京"}};
    for (const auto &row : table) {
        // The standard allows 2000 bytes for a caption and 32 for a city or by-line. The Cyrillic
        // row asks for 20 * 200 = 4000 and 20 * 3 = 60, and the by-line for 40 in each row. What
        // ExifTool stored of them is the reference, and an edit may not shorten it.
        const QString longCaption = QString(row.caption).repeated(200);
        const QString path = photo({"-charset", QString("iptc=") + row.encoding, "-IPTC:Keywords=old",
            "-IPTC:Caption-Abstract=" + longCaption, "-IPTC:City=" + QString(row.caption).repeated(3),
            "-IPTC:By-line=" + QString(40, 'x')});
        const QByteArray before = value(path, "IPTC");
        // Intact bytes aren't enough: after the edit they must still be decoded to the same text.
        const QString shown = Cataloged(path).iptc.texts[IptcText::Caption];
        ASSERT_EQ(writeMetadata(path, {.keywords = {.add = {"new"}}}).error, 0);
        // Cutting the new data set out has to give back the old block, so neither the order nor
        // the size of the other values may change. Comparing inside EXPECT_TRUE keeps the binary
        // block out of the failure message.
        EXPECT_TRUE(value(path, "IPTC").replace(keywordDataSet("new"), "") == before) << row.encoding;
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Caption], shown);
        // The catalog joins keywords with carriage returns, unlike the line feeds of ExifTool.
        // This also checks that the word was added once and at the end, which the replacement
        // above can't tell.
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "old\rnew");
        ASSERT_EQ(writeMetadata(path, {.keywords = {.remove = {"new"}}}).error, 0);
        EXPECT_TRUE(value(path, "IPTC") == before) << row.encoding;
    }
}

// For example, if people write all values from the catalog back.
TEST_F(OldIptcTest, WritingTheCatalogedValuesBackChangesNothing)
{
    // These values are easily altered on a round trip: 27 * 100 = 2700 characters with CR LF line
    // ends, blanks around the headline, two by-lines in separate data sets and a time with a zone.
    const QString path =
        photo({"-IPTC:Caption-Abstract=" + QString("A long caption,\r\nin lines. ").repeated(100),
            "-IPTC:Headline= Ann ", "-IPTC:By-line=Ann", "-IPTC:By-line=Bob", "-IPTC:DateCreated=2001:02:03",
            "-IPTC:TimeCreated=04:05:06+02:00"});
    const QByteArray before = value(path, "IPTC");
    const iptcFullData shown = Cataloged(path).iptc;
    // The change is made from what the catalog shows, not from the stored bytes. The writer
    // therefore has to notice that the values are the same in spite of their different form.
    MetadataChange change{.dateCreated = convTMTimeToNSDate(shown.dateCreated)};
    for (const int code : {IptcText::Caption, IptcText::Headline, IptcText::Byline})
        change.texts.insert(code, shown.texts[code]);
    ASSERT_EQ(writeMetadata(path, change).error, 0);
    EXPECT_EQ(value(path, "IPTC"), before);
}

TEST_F(OldIptcTest, DisappearsWithItsLastValue)
{
    const QString path = photo({"-IPTC:Keywords=old", "-Photoshop:IPTCDigest=new"});
    // ExifTool added the version data set itself. Without it the keyword is the last value of the
    // block, and "new" makes the digest fit the shortened block.
    setTags(path, {"-IPTC:ApplicationRecordVersion=", "-Photoshop:IPTCDigest=new"});
    ASSERT_EQ(writeMetadata(path, {.keywords = {.remove = {"old"}}}).error, 0);
    // With -a, duplicates are listed as well, so empty output means that neither a value nor the
    // digest was left behind.
    EXPECT_EQ(ExifTool::singleton().ask({"-a", "-IPTC:all", "-Photoshop:all"}, path).output, "");
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "");
}

// gThumb and Photoshop 7 to CS3 don't declare the encoding of IPTC. Some programs prefer it to XMP, so no
// outdated text may remain there.
TEST_F(OldIptcTest, ABlockWithoutADeclaredEncodingGetsOneOrLosesOldTexts)
{
    static constexpr struct {
        const char *encoding, *old;
        // Tells whether the old bytes are also valid UTF-8, so that the block can be declared as
        // such without converting it. "Ascii" has the same bytes in both. "Москва" in Cyrillic
        // begins with CC EE, and EE can't continue the sequence that CC starts.
        bool canBeUtf8;
    } table[] = {{"Latin", "Ascii", true}, {"UTF8", "Москва", true}, {"Cyrillic", "Москва", false}};
    for (const auto &[encoding, old, canBeUtf8] : table) {
        // The block has no digest, a matching one, or one that was set by hand. The outcome must
        // be the same for the three.
        for (const char *digest : {"-Photoshop:IPTCDigest=", "-Photoshop:IPTCDigest=new",
                 "-Photoshop:IPTCDigest=00112233445566778899aabbccddeeff"}) {
            SCOPED_TRACE(testing::Message() << encoding << digest);
            QStringList tags = {"-charset", QString("iptc=") + encoding, digest,
                QString("-IPTC:EditStatus=") + old, QString("-IPTC:Keywords=") + old};
            // Neither the Latin nor the Cyrillic character set has these characters, so the new
            // text can't simply be stored in the old encoding.
            MetadataChange change{.keywords = {.add = {"東京"}}};
            for (const MetadataField &field : metadataFields()) {
                // Picks the fields which the catalog holds as a plain text and which exist in IPTC
                // too. Keywords and people are lists and are changed through their own members of
                // MetadataChange.
                const bool isText = field.iptcTwin && iptcFullData().text(field.code)
                    && field.form != MetadataField::Form::Keywords
                    && field.form != MetadataField::Form::People;
                if (!isText)
                    continue;
                // Both places start with outdated text, in IPTC in the old encoding and in XMP as
                // "Old", so a place that the writer overlooks shows up below.
                tags +=
                    {QString("-%1=%2").arg(field.iptcTwin, old), QString("-%1=Old").arg(field.exifToolTag)};
                change.texts.insert(field.code, "東京");
            }
            const QString path = photo(tags);
            ASSERT_EQ(writeMetadata(path, change).error, 0);
            // The charset option applies to blocks that declare no encoding; a declared UTF-8
            // takes precedence. The same question therefore reads the block correctly before and
            // after it gets a declaration.
            const auto inIptc = [&](const char *tag) {
                const QStringList question = {"-charset", QString("iptc=") + encoding, "-s3", tag};
                return QString::fromUtf8(ExifTool::singleton().ask(question, path).output).trimmed();
            };
            EXPECT_EQ(inIptc("-IPTC:EditStatus"), old) << "which wasn't edited";
            // In the Cyrillic row the whole list leaves IPTC, including the old word, because a
            // list without the new keyword would be outdated. In the other rows ExifTool joins the
            // entries with a comma, as in "Ascii, 東京".
            EXPECT_EQ(inIptc("-IPTC:Keywords"), canBeUtf8 ? old + QString(", 東京") : "");
            if (!canBeUtf8) {
                // The digest has to fit the block that remains. Programs which compare the two
                // otherwise take IPTC for edited later than XMP and may prefer it.
                EXPECT_EQ(
                    value(path, "Photoshop:IPTCDigest"), IptcEdit::digestOf(value(path, "IPTC")).toLatin1());
            }
            for (const int code : change.texts.keys()) {
                const MetadataField &field = *metadataField(code);
                EXPECT_EQ(inIptc(qPrintable('-' + QString(field.iptcTwin))), canBeUtf8 ? "東京" : "");
                // In the Cyrillic row IPTC no longer has the text, so the catalog must find it
                // elsewhere.
                EXPECT_EQ(Cataloged(path).text(field), "東京") << code;
            }
            // The values are already there, so a second identical change must not touch the file.
            EXPECT_FALSE(writeMetadata(path, change).wroteFile) << "again";
        }
    }
}

TEST_F(OldIptcTest, EachKeywordListKeepsItsOwnWords)
{
    // The catalog shows the XMP list if it has words, otherwise that of IPTC. An edit changes each
    // list that exists but doesn't mix their words. In the third row "日本" also creates an XMP
    // list, which takes over "old1 old2". In the fourth the Cyrillic "Москва" prevents UTF-8, so
    // the IPTC list goes, and XMP, having its own words, gets just the new one.
    static constexpr struct {
        const char *inIptc;
        const char *inXmp;
        const char *added;
        const char *removed;
        const char *inIptcAfterwards;
        const char *inXmpAfterwards;
        const char *shown;
    } table[] = {
        {"old1 old2", "other", "new", "", "old1 old2 new", "other new", "other new"},
        {"old1 old2", "", "new", "", "old1 old2 new", "", "old1 old2 new"},
        {"old1 old2", "", "日本", "", "old1 old2 日本", "old1 old2 日本", "old1 old2 日本"},
        {"old1 Москва", "other", "日本", "", "", "other 日本", "other 日本"},
        {"old1 Москва", "", "new", "old1", "Москва new", "", "Москва new"},
        {"old1 old2", "old2 other", "", "old2", "old1", "other", "other"},
        {"old1 old2", "other", "", "other", "old1 old2", "", "old1 old2"},
        {"", "other", "new", "", "", "other new", "other new"},
    };
    for (const auto &row : table) {
        // The city keeps an IPTC block in the file even if a row has no IPTC keywords. The last
        // row can thus show that no list is started there.
        QStringList tags = {"-charset", "iptc=Cyrillic", "-IPTC:City=Rome"};
        // Splitting an empty text gives one empty word. The resulting "-IPTC:Keywords=" means
        // deletion to ExifTool, so no empty keyword is written.
        for (const QString &word : QString(row.inIptc).split(' '))
            tags.append("-IPTC:Keywords=" + word);
        for (const QString &word : QString(row.inXmp).split(' '))
            tags.append("-XMP-dc:Subject=" + word);
        const QString path = photo(tags);
        // Here empty parts are skipped, because an empty column has to become an empty list and
        // not a change with an empty word.
        const auto words = [](const char *text) { return QString(text).split(' ', Qt::SkipEmptyParts); };
        const ListChange keywords = {.add = words(row.added), .remove = words(row.removed)};
        ASSERT_EQ(writeMetadata(path, {.keywords = keywords}).error, 0);
        // list() can't pass a charset, which is needed to read "Москва" from a block without a
        // declared encoding.
        const QByteArray inIptc =
            ExifTool::singleton().ask({"-charset", "iptc=Cyrillic", "-b", "-IPTC:Keywords"}, path).output;
        EXPECT_EQ(QString::fromUtf8(inIptc).replace('\n', ' '), row.inIptcAfterwards) << row.added;
        EXPECT_EQ(list(path, "XMP-dc:Subject"), row.inXmpAfterwards) << row.added;
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords].replace('\r', ' '), row.shown);
    }
}

TEST_F(OldIptcTest, AContactIsNotAPersonInThePhoto)
{
    // Contact and PersonInImage differ, so the contact isn't treated as a copy of the people and
    // stays as it is.
    const QString agency =
        photo({"-IPTC:Contact=Agency, tel 123", "-XMP-iptcExt:PersonInImage=Ann", "-XMP-dc:Title=Title"});
    ASSERT_EQ(writeMetadata(agency, {.people = {.add = {"Bob"}}}).error, 0);
    EXPECT_EQ(value(agency, "IPTC:Contact"), "Agency, tel 123");
    EXPECT_EQ(list(agency, "XMP-iptcExt:PersonInImage"), "Ann Bob");
    // Once PersonInImage is empty, the catalog falls back to the contact, which can then be
    // removed like a person, as the last step does.
    ASSERT_EQ(writeMetadata(agency, {.people = {.remove = {"Ann", "Bob"}}}).error, 0);
    EXPECT_EQ(value(agency, "IPTC:Contact"), "Agency, tel 123");
    EXPECT_EQ(Cataloged(agency).iptc.persons, "Agency, tel 123") << "like before anybody was added";
    ASSERT_EQ(writeMetadata(agency, {.people = {.remove = {"Agency, tel 123"}}}).error, 0);
    EXPECT_EQ(Cataloged(agency).iptc.persons, "");

    // Here both tags hold the same name, so the contact counts as a list of people and follows the
    // edit.
    const QString people = photo({"-IPTC:Contact=Ann", "-XMP-iptcExt:PersonInImage=Ann"});
    ASSERT_EQ(writeMetadata(people, {.people = {.add = {"Bob"}}}).error, 0);
    EXPECT_EQ(list(people, "IPTC:Contact"), "Ann Bob");
}

// Some programs add a second block without noticing the first one, or put their own after the picture.
TEST_F(OldIptcTest, DifferentBlocksKeepTheirOwnValues)
{
    const QString other = photo({"-IPTC:Keywords=two", "-IPTC:City=Oslo", "-IPTC:Headline=Fjord"});
    const QByteArray otherFile = contentOf(other), otherBlock = value(other, "IPTC");
    const qsizetype start = otherFile.indexOf("\xFF\xED");
    // FF ED starts the JPEG segment that holds IPTC. The two bytes after it are its big-endian
    // length, which includes themselves but not the marker, hence the 2. After FF ED 00 50, for
    // example, 82 bytes are copied.
    const QByteArray segment =
        otherFile.mid(start, 2 + qFromBigEndian<quint16>(otherFile.constData() + start + 2));
    // The block is followed by 5 + 1 + 4 = 10 bytes, and the size among them counts these too. It
    // is written as a single char, so the block may have 245 bytes at most.
    const QByteArray trailer = otherBlock + QByteArray("\0\1\0\0\0", 5) + char(otherBlock.size() + 10)
        + QByteArray("\xA1\xB2\xC3\xD4");
    static constexpr struct {
        bool isBehind;
        const char *digest;
    } table[] = {{false, ""}, {false, "new"}, {false, "00112233445566778899aabbccddeeff"}, {true, ""}};
    for (const auto &[isBehind, digest] : table) {
        SCOPED_TRACE(testing::Message() << isBehind << digest);
        const QString path = photo({"-IPTC:Keywords=one", "-IPTC:City=Rome", "-IPTC:Caption-Abstract=Dome"});
        setTags(path, {"-IPTC:ApplicationRecordVersion=", QString("-Photoshop:IPTCDigest=") + digest});
        QByteArray file = contentOf(path);
        // FF DB starts the quantization tables, which follow the metadata segments. Inserting
        // there puts the foreign block behind the photo's own, so the latter is found first. The
        // other variant appends it after the end of the picture.
        writeFile(path, isBehind ? file + trailer : file.insert(file.indexOf("\xFF\xDB"), segment));
        const auto blocks = [&] {
            return ExifTool::singleton()
                .ask({"-a", "-s3", "-IPTC:all", "--IPTC:ApplicationRecordVersion"}, path)
                .output;
        };
        const QByteArray before = blocks();
        // If ExifTool didn't see both blocks from the start, the comparisons below would prove
        // nothing.
        ASSERT_TRUE(before.contains("Dome") && before.contains("Fjord"));
        // The edited fields, city and keywords, have to vanish from both blocks, while "Dome" and
        // "Fjord" stay in theirs. "Paris" and "new" aren't expected in IPTC either.
        QByteArray left = before;
        for (const char *gone : {"one\n", "two\n", "Rome\n", "Oslo\n"})
            left.replace(gone, "");

        const MetadataChange change = {.texts = {{IptcText::City, "Paris"}}, .keywords = {.add = {"new"}}};
        ASSERT_EQ(writeMetadata(path, change).error, 0);
        EXPECT_EQ(blocks(), left);
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::City], "Paris");
        // The new word joins the keyword of the first block; "two" from the foreign one isn't
        // taken over.
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "one\rnew");
        EXPECT_FALSE(writeMetadata(path, change).wroteFile) << "again";

        const QByteArray edited = contentOf(path);
        const MetadataChange removal = {
            .texts = {{IptcText::City, ""}}, .keywords = {.remove = {"one", "new"}}, .isRemembered = true};
        // The removal is remembered so that it returns the former files, which are needed to take
        // it back.
        const MetadataWritten removed = writeMetadata(path, removal);
        ASSERT_EQ(removed.error, 0);
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::City], "");
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "");
        EXPECT_EQ(blocks(), left);

        const TakenBack taken = {std::make_shared<MetadataChange>(removal), removed.formerFiles};
        // Taking the removal back has to restore the file byte for byte, not just its values. The
        // rating of 0 passed along may not leave a trace either.
        ASSERT_EQ(
            writeMetadata(path, {.rating = 0, .takesBack = std::make_shared<TakenBack>(taken)}).error, 0);
        EXPECT_TRUE(contentOf(path) == edited);
    }
}
