/*
 * Sends edits through writeMetadata() into pictures, films and sounds that the tests make
 * themselves, then reads the result in two ways: with the program's own readers, and with
 * exiftool, which shows the copies of a value one by one. The same value may be in XMP, IPTC, EXIF
 * and a sidecar, so many tests start with copies that disagree and state which of them follow an
 * edit. Repeating an edit must leave wroteFile false. Listings of the folder tell whether a
 * sidecar was made. Preferences outlast a test, so scope guards reset them.
 */
#include "metadata/writing/metadatawriter.h"

#include "catalog/records/catalogprefs.h"
#include "catalog/records/metadatafields.h"
#include "catalog/records/stringtypes.h"
#include "cataloged.h"
#include "core/base/parallel.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"
#include "metadata/client/movieprefs.h"
#include "metadata/client/writingprefs.h"
#include "metadata/images/imagesource.h"
#include "metadata/images/photostage.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/exifedits.h"
#include "metadata/writing/exiftoolwriting.h"
#include "metadata/writing/xmpplace.h"
#include "metadata/xmp/xmpsidecar.h"
#include "metadata/xmpsamples.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QScopeGuard>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {
class MetadataWriterTest : public testing::Test {
protected:
    // The suffix decides the format, and the tags are arguments for exiftool. An existing file of
    // that name is overwritten, which lets loops start each row with a fresh "a.jpg".
    QString picture(const QString &name, const QStringList &tags = {})
    {
        const QString path = m_folder.filePath(name);
        writeFile(path, savedAs(quarteredPicture(16, 12), qPrintable(QFileInfo(name).suffix())));
        if (!tags.isEmpty())
            setTags(path, tags);
        return path;
    }
    // Hidden files are included, so comparisons with a whole list also fail if a temporary copy is
    // left.
    QStringList files() const { return QDir(m_folder.path()).entryList(QDir::Files | QDir::Hidden); }

    QTemporaryDir m_folder;
};

// These forms are set through MetadataChange::texts. Keywords, people, annotations and dates have
// members of their own there.
bool isPlainText(const MetadataField &field)
{
    using Form = MetadataField::Form;
    return field.form == Form::Text || field.form == Form::LocalizedText || field.form == Form::FirstOfList;
}
}

TEST_F(MetadataWriterTest, WritesEveryTextSoThatItCanBeReadBack)
{
    for (const char *name : {"a.jpg", "b.bmp"}) { // into the file, and into a new sidecar
        const QString path = picture(name);
        MetadataChange change, removal;
        for (const MetadataField &field : metadataFields()) {
            if (!isPlainText(field))
                continue;
            // In a list, a line break would start another entry, so these fields get a space
            // instead.
            const bool isOneLine = field.form == MetadataField::Form::FirstOfList;
            // The number of the field makes each text different, so two fields that were mixed up
            // would be noticed. The rest has letters outside of Latin and characters that mean
            // something in XML or in format strings.
            change.texts.insert(
                field.code, QString("%1 日本%2%$@&<").arg(field.code).arg(isOneLine ? ' ' : '\n'));
            // An empty text removes the value, while a field that isn't in the map stays as it is.
            removal.texts.insert(field.code, QString());
        }
        const MetadataWritten written = writeMetadata(path, change);
        ASSERT_EQ(written.error, 0) << name;
        EXPECT_TRUE(written.wroteFile);
        // The second edit finds every value in place and must not touch the file.
        EXPECT_FALSE(writeMetadata(path, change).wroteFile) << "again";
        for (const auto &[code, text] : change.texts.asKeyValueRange())
            EXPECT_EQ(Cataloged(path).text(*metadataField(code)), text) << name << " " << code;

        EXPECT_EQ(writeMetadata(path, removal).error, 0);
        for (const auto &[code, text] : change.texts.asKeyValueRange())
            EXPECT_EQ(Cataloged(path).text(*metadataField(code)), "") << name << " " << code;
    }
    // The JPEG has no sidecar, and the one of the bitmap stays after its last value is removed.
    EXPECT_THAT(files(), ElementsAre("a.jpg", "b.bmp", "b.xmp"));
}

TEST_F(MetadataWriterTest, AddsKeywordsToThoseOfTheFile)
{
    const QString path = picture("a.jpg", {"-IPTC:Keywords=old", "-IPTC:Keywords=2020", "-IPTC:City=Rome"});
    // A keyword with levels adds each level to the flat list but remains one entry in the
    // hierarchical one, as the next lines show.
    ASSERT_EQ(writeMetadata(path, {.keywords = {.add = {"new", "Places|Rome"}}, .rating = 4}).error, 0);
    const Cataloged now(path);
    EXPECT_EQ(now.iptc.texts[IptcText::Keywords], "old\r2020\rnew\rPlaces\rRome");
    EXPECT_EQ(now.iptc.hierarchicalKeywords, "old\r2020\rnew\rPlaces|Rome");
    EXPECT_EQ(now.iptc.rating, 4);
    EXPECT_EQ(ExifTool::singleton().value(path, "IPTC:Keywords"), "old\n2020\nnew\nPlaces\nRome");

    // Removing "Places|Rome" also takes "Places" and "Rome" out of the flat list. The city has the
    // same text and must stay.
    ASSERT_EQ(writeMetadata(path, {.keywords = {.remove = {"Places|Rome", "old", "new", "2020"}}}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "");
    EXPECT_EQ(Cataloged(path).iptc.hierarchicalKeywords, "");
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::City], "Rome");
}

// digiKam reads only the first of these lists, but writes its tags to all of them.
TEST_F(MetadataWriterTest, AnEditReachesEveryListOfKeywords)
{
    const QString path = picture("a.jpg",
        {"-XMP-digiKam:TagsList=Places/Rome", "-XMP-digiKam:TagsList=old",
            "-XMP-microsoft:LastKeywordXMP=Places/Rome", "-XMP-microsoft:LastKeywordXMP=old",
            "-XMP-lr:HierarchicalSubject=Places|Rome", "-XMP-lr:HierarchicalSubject=old",
            "-XMP-mediapro:CatalogSets=Places|Rome", "-XMP-mediapro:CatalogSets=old",
            "-XMP-acdsee:Categories=<Categories><Category Assigned=\"0\">Places<Category "
            "Assigned=\"1\">Rome</Category></Category><Category Assigned=\"1\">old</Category></Categories>",
            "-XMP-dc:Subject=Rome", "-XMP-dc:Subject=old", "-IPTC:Keywords=Rome", "-IPTC:Keywords=old",
            "-IFD0:XPKeywords=Rome;old"});
    ASSERT_EQ(
        writeMetadata(path, {.keywords = {.add = {"AC/DC", "Places|Lindau"}, .remove = {"old"}}}).error, 0);
    // Each list has its own way to write levels. Where a slash separates them, the one in "AC/DC"
    // becomes a backslash, or it would turn into a tag DC below AC. In the categories, 1 marks an
    // assigned tag and 0 a level that only contains others, so Lindau goes into the existing
    // "Places".
    const struct {
        const char *tag;
        const char *value;
    } table[] = {
        {"XMP-digiKam:TagsList", "Places/Rome\nAC\\DC\nPlaces/Lindau"},
        {"XMP-microsoft:LastKeywordXMP", "Places/Rome\nAC\\DC\nPlaces/Lindau"},
        {"XMP-lr:HierarchicalSubject", "Places|Rome\nAC/DC\nPlaces|Lindau"},
        {"XMP-mediapro:CatalogSets", "Places|Rome\nAC/DC\nPlaces|Lindau"},
        {"XMP-acdsee:Categories",
            "<Categories><Category Assigned=\"0\">Places<Category Assigned=\"1\">Rome</Category><Category "
            "Assigned=\"1\">Lindau</Category></Category><Category "
            "Assigned=\"1\">AC/DC</Category></Categories>"},
        {"XMP-dc:Subject", "Rome\nAC/DC\nPlaces\nLindau"},
        {"IPTC:Keywords", "Rome\nAC/DC\nPlaces\nLindau"},
        {"IFD0:XPKeywords", "Rome;AC/DC;Places;Lindau"},
    };
    for (const auto &row : table)
        EXPECT_EQ(ExifTool::singleton().value(path, row.tag), row.value) << row.tag;
    // The sets in this file are copies of keywords and must not be read as catalog sets.
    EXPECT_EQ(Cataloged(path).iptc.catalogSets, "");

    // The first keyword contains the character that replaces a slash in some lists, and the second
    // looks as if it were already escaped for XML. Each must be found again by its removal, so the
    // list ends as it was before the loop.
    for (const char *odd : {"a\\b", "a &amp; b"}) {
        ASSERT_EQ(writeMetadata(path, {.keywords = {.add = {odd}}}).error, 0) << odd;
        ASSERT_EQ(writeMetadata(path, {.keywords = {.remove = {odd}}}).error, 0) << odd;
    }
    EXPECT_EQ(
        ExifTool::singleton().value(path, "XMP-digiKam:TagsList"), "Places/Rome\nAC\\DC\nPlaces/Lindau");

    const auto numberInDigiKam = [&] { return ExifTool::singleton().value(path, "XMP-digiKam:ColorLabel"); };
    ASSERT_EQ(writeMetadata(path, {.label = "Red"}).error, 0);
    EXPECT_EQ(numberInDigiKam(), "") << "it understands the name";
    // "Gray" gets a number as well, while "Red" above was written by name alone.
    ASSERT_EQ(writeMetadata(path, {.label = "Gray"}).error, 0);
    EXPECT_EQ(numberInDigiKam(), "7");
    // Without a name, the number is what the readers go by: 2 is shown as "Orange".
    setTags(path, {"-XMP-xmp:Label=", "-XMP-digiKam:ColorLabel=2"});
    EXPECT_EQ(Cataloged(path).details.text(HelperDetail::Label), "Orange");
    // The file has a number now, so every label has to update it, even "Red" or "Blue", whose
    // names would be enough. "Azure" has no number of its own and gets 0, or the old color would
    // still be shown.
    const std::pair<const char *, const char *> labels[] = {
        {"Blue", "5"}, {"Orange", "2"}, {"Azure", "0"}, {"Gray", "7"}, {"None", "0"}};
    for (const auto &[label, number] : labels) {
        ASSERT_EQ(writeMetadata(path, {.label = label}).error, 0);
        EXPECT_EQ(numberInDigiKam(), number) << label;
    }
}

TEST_F(MetadataWriterTest, RemovesTheNestedTagsOfWindowsFromAllLists)
{
    const QString path = picture("a.jpg",
        {"-XMP-dc:Subject=Places/Rome", "-XMP-dc:Subject=sea", "-XMP-microsoft:LastKeywordXMP=Places/Rome",
            "-XMP-microsoft:LastKeywordXMP=sea"});
    // Here the slash is inside one flat keyword and doesn't stand for two entries. The removal
    // must match it as it is, in both lists.
    ASSERT_EQ(writeMetadata(path, {.keywords = {.remove = {"Places/Rome"}}}).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-dc:Subject"), "sea");
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-microsoft:LastKeywordXMP"), "sea");
}

// Starts with a picture and a sidecar that has none of its lists. An edit has to carry Ann, Rome
// and "Job=7" over into the sidecar together with the new entries, since the picture's own list of
// people is not changed.
TEST_F(MetadataWriterTest, AnEditAlsoWritesInheritedValuesToASidecar)
{
    const QString path = picture("a.jpg",
        {"-XMP-iptcExt:PersonInImage=Ann", "-XMP-dc:Subject=Rome", "-XMP-lr:HierarchicalSubject=Places|Rome",
            "-XMP-mediapro:UserFields=Job=7", "-XMP-photoshop:City=Rome",
            "-ExifIFD:DateTimeOriginal=2020:01:01 10:00:00",
            "-XMP-exif:DateTimeOriginal=2020:01:01 10:00:00"});
    // The capture date is in the sidecar three times: once exactly, once as a copy without
    // fractions, and once as a different date from 2001. Only the first two may follow the edit.
    writeFile(path + ".xmp",
        xmpPacket(
            R"(<xmp:Rating>1</xmp:Rating><exif:DateTimeOriginal>2020:01:01 10:00:00.000</exif:DateTimeOriginal>
<xmp:CreateDate>2001-01-01T10:00:00</xmp:CreateDate>
<photoshop:DateCreated>2020-01-01T10:00:00</photoshop:DateCreated>
<exif:GPSLatitude>1,0.0N</exif:GPSLatitude><exif:GPSLongitude>1,0.0E</exif:GPSLongitude>)"));
    const QDateTime date({2021, 6, 1}, {10, 20, 30}, Qt::UTC);
    const MetadataWritten written = writeMetadata(path,
        {.keywords = {.add = {"new"}},
            .people = {.add = {"Bob"}},
            .annotations = {{"Client", "x"}},
            .captureDate = date,
            .position = ExifPosition{.latitude = 48.5, .longitude = 9.25}});
    ASSERT_EQ(written.error, 0);
    const Cataloged now(path);
    EXPECT_EQ(now.iptc.persons, "Ann\rBob");
    EXPECT_EQ(now.iptc.texts[IptcText::Keywords], "Rome\rnew");
    EXPECT_EQ(now.iptc.hierarchicalKeywords, "Places|Rome\rnew");
    EXPECT_EQ(now.iptc.customFields, "Job=7\nClient=x");
    EXPECT_EQ(now.iptc.texts[IptcText::City], "Rome");
    // Asks the sidecar alone, because the readers would combine it with the picture.
    const auto inSidecar = [&](const char *tag) { return ExifTool::singleton().value(path + ".xmp", tag); };
    EXPECT_EQ(inSidecar("XMP-exif:DateTimeOriginal"), "2021:06:01 10:20:30");
    EXPECT_EQ(inSidecar("XMP-xmp:CreateDate"), "2001:01:01 10:00:00") << "it had a different value";
    EXPECT_EQ(inSidecar("XMP-photoshop:DateCreated"), "2021:06:01 10:20:30");
    EXPECT_EQ(inSidecar("XMP-exif:GPSLatitude").toDouble(), 48.5);
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-exif:DateTimeOriginal"), "2021:06:01 10:20:30");
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-iptcExt:PersonInImage"), "Ann") << "it must not change";

    // The picture now has two sidecars, "a.jpg.xmp" and "a.xmp", both with a position. Removing it
    // from only one would let the other one show through.
    writeFile(m_folder.filePath("a.xmp"),
        xmpPacket(
            "<exif:GPSLatitude>1,0.0N</exif:GPSLatitude><exif:GPSLongitude>1,0.0E</exif:GPSLongitude>"));
    ASSERT_EQ(writeMetadata(path, {.people = {.remove = {"Ann", "Bob"}}, .removesPosition = true}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.persons, "");
    EXPECT_FALSE(exifGetGPSValues(Cataloged(path).exif.encode()));
}

// digiKam and ImageMagick put it there. If there are other texts, exiftool adds a second EXIF block.
TEST_F(MetadataWriterTest, PngMayHaveItsExifInAText)
{
    // Builds the text that holds such a profile in a PNG: its name, the number of bytes and the
    // bytes in hexadecimal digits, each on a line of its own.
    const auto profile = [](const QString &name, const QByteArray &bytes) {
        return '\n' + name + '\n' + QString::number(bytes.size()) + '\n' + QString::fromLatin1(bytes.toHex())
            + '\n';
    };
    const QString photo =
        picture("a.jpg", {"-ExifIFD:DateTimeOriginal=2020:01:01 10:00:00", "-IPTC:City=Rome"});
    QImage image = quarteredPicture(16, 12);
    // The length is given because the six bytes of this header end with two zeros, where a plain C
    // string would stop.
    image.setText("Raw profile type exif",
        profile("exif", QByteArray("Exif\0\0", 6) + ExifTool::singleton().value(photo, "EXIF")));
    // The first file is saved with only the EXIF text. The IPTC text is added to the image at the
    // end of that round, so the second file has both.
    for (const char *name : {"alone.png", "twice.png"}) {
        const QString path = m_folder.filePath(name);
        ASSERT_TRUE(image.save(path));
        // The second edit must change the value that is read, even if the first one has left two
        // EXIF blocks in the file.
        for (const int day : {2, 3}) {
            const QDateTime date({2021, 6, day}, {10, 20, 30}, Qt::UTC);
            ASSERT_EQ(writeMetadata(path, {.captureDate = date}).error, 0) << name << day;
            EXPECT_EQ(ExifTool::singleton().value(path, "ExifIFD:DateTimeOriginal"),
                date.toString("yyyy:MM:dd HH:mm:ss").toLatin1());
        }
        image.setText("Raw profile type iptc", profile("iptc", ExifTool::singleton().value(photo, "IPTC")));
    }
}

// Scripts set the whole list, and other programs don't write the upper levels of a keyword.
TEST_F(MetadataWriterTest, SettingTheWholeListAddsNoLevelsForExistingKeywords)
{
    const QString path =
        picture("a.jpg", {"-XMP-dc:Subject=Rome", "-XMP-lr:HierarchicalSubject=Places|Rome"});
    // "Places|Rome" is already in the file, so its missing upper level stays missing in the flat
    // list. "Things|Boat" is new and adds both words.
    const ListChange keywords = {.replaces = true, .add = {"Places|Rome", "Things|Boat"}};
    ASSERT_EQ(writeMetadata(path, {.keywords = keywords}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "Rome\rThings\rBoat");
    EXPECT_EQ(Cataloged(path).iptc.hierarchicalKeywords, "Places|Rome\rThings|Boat");
}

TEST_F(MetadataWriterTest, UpdatesOldIptcAndKeepsTheRest)
{
    const QString path = picture("a.jpg",
        {"-charset", "iptc=Latin", "-IPTC:By-line=Zoë", "-IPTC:City=Zürich", "-IPTC:ObjectName=Old",
            "-IFD0:Artist=Zoë", "-IFD0:Copyright=Somebody else", "-XMP-dc:Rights=Mine", "-XMP-dc:Creator=Zoë",
            "-XMP-dc:Creator=Second", "-XMP-dc:Title-x-default=Old", "-XMP-dc:Title-de-DE=Alt"});
    ASSERT_EQ(writeMetadata(path,
                  {.texts = {{IptcText::Byline, "日本"}, {IptcText::ObjectName, "New"},
                       {IptcText::CopyrightNotice, "Me"}}})
                  .error,
        0);
    const auto valueOf = [&](const char *tag) {
        return QString::fromUtf8(ExifTool::singleton().value(path, tag)).toStdString();
    };
    // An old name here would contradict the new one in XMP, so the entry is removed when its
    // encoding can't hold the text.
    EXPECT_EQ(valueOf("IPTC:By-line"), "") << "it doesn't have these letters";
    EXPECT_EQ(valueOf("IPTC:ObjectName"), "New");
    // The block keeps its encoding, and the city is still readable after its neighbors have
    // changed.
    EXPECT_EQ(valueOf("IPTC:City"), "Zürich");
    EXPECT_EQ(valueOf("IFD0:Artist"), "日本");
    EXPECT_EQ(valueOf("IFD0:Copyright"), "Somebody else") << "a value of its own";
    // The edit has one line and replaces the first creator. The second one wasn't shown to anybody
    // as part of this text and stays.
    EXPECT_EQ(valueOf("XMP-dc:Creator"), "日本\nSecond");
    EXPECT_EQ(valueOf("XMP-dc:Title-de-DE"), "Alt");
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Byline], "日本");

    // Emptying the title removes only the default text. The translation remains, but the readers
    // must not offer it as the title.
    ASSERT_EQ(writeMetadata(path, {.texts = {{IptcText::ObjectName, ""}}}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::ObjectName], "");
    EXPECT_EQ(valueOf("XMP-dc:Title-de-DE"), "Alt");
}

TEST_F(MetadataWriterTest, EachLineIsACreator)
{
    // Each row has the three places before the edit, the text that is shown, the text that is
    // entered, and the three places afterwards, with '|' for a line break. In the third row only
    // "Ann" of "Ann|Bob" is shown. Entering "Cid|Dan" replaces Ann with two names, and Bob, whom
    // nobody saw, stays: "Cid|Dan|Bob". In the fourth row "Zoe" in EXIF was no copy and is kept.
    static constexpr struct {
        const char *inXmp, *inIptc, *inExif;
        const char *shown, *text;
        const char *inXmpAfterwards, *inIptcAfterwards, *inExifAfterwards;
    } table[] = {
        {"Ann Lee|Bob", "Ann Lee|Bob", "Ann Lee; Bob", "Ann Lee|Bob", "Ann Lee|Bob", "Ann Lee|Bob",
            "Ann Lee|Bob", "Ann Lee; Bob"},
        {"Ann|Bob", "Ann|Bob", "Ann; Bob", "Ann|Bob", "Lee, Cid", "Lee, Cid", "Lee, Cid", "Lee, Cid"},
        {"Ann|Bob", "", "Ann; Bob", "Ann", "Cid|Dan", "Cid|Dan|Bob", "", "Cid; Dan; Bob"},
        {"", "Ann|Bob", "Zoe", "Ann|Bob", "Cid|Bob", "Cid|Bob", "Cid|Bob", "Zoe"},
        {"", "", "Camera", "", "Ann|Bob", "Ann|Bob", "", "Camera"},
        {"Cid", "Ann|Bob", "", "Cid", "Zoe", "Zoe", "Zoe", ""},
    };
    const auto lines = [](const char *names) { return QString(names).replace('|', '\n'); };
    for (const auto &row : table) {
        QStringList tags = {QString("-IFD0:Artist=") + row.inExif};
        // An empty text splits into one empty line, so the argument is "-XMP-dc:Creator=", which
        // sets nothing.
        for (const QString &name : lines(row.inXmp).split('\n'))
            tags << "-XMP-dc:Creator=" + name;
        for (const QString &name : lines(row.inIptc).split('\n'))
            tags << "-IPTC:By-line=" + name;
        const QString path = picture("a.jpg", tags);
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Byline].replace('\r', '\n'), lines(row.shown));
        // The shown text tells the writer which creators the new lines replace. All others in the
        // file are kept.
        const MetadataChange change = {.texts = {{IptcText::Byline, lines(row.text)}},
            .seenTexts = {{IptcText::Byline, lines(row.shown)}}};
        const MetadataWritten written = writeMetadata(path, change);
        ASSERT_EQ(written.error, 0);
        // In the first row nothing was changed, so the file must not be written.
        EXPECT_EQ(written.wroteFile, QString(row.text) != row.shown);
        const auto inFile = [&](const char *tag) { return QString(ExifTool::singleton().value(path, tag)); };
        EXPECT_EQ(inFile("XMP-dc:Creator"), lines(row.inXmpAfterwards));
        EXPECT_EQ(inFile("IPTC:By-line"), lines(row.inIptcAfterwards));
        EXPECT_EQ(inFile("IFD0:Artist"), row.inExifAfterwards);
    }
}

TEST_F(MetadataWriterTest, CreatorsThatAnotherProgramHasAddedStay)
{
    const QString path = picture("a.jpg", {"-IPTC:By-line=Ann", "-IPTC:By-line=Bob"});
    // Only Ann was seen when the text was edited, though the file has Bob as well by now. Zoe
    // takes Ann's place, and the list that is new in XMP gets Bob, too.
    const MetadataChange change = {
        .texts = {{IptcText::Byline, "Zoe"}}, .seenTexts = {{IptcText::Byline, "Ann"}}};
    ASSERT_EQ(writeMetadata(path, change).error, 0);
    for (const char *tag : {"XMP-dc:Creator", "IPTC:By-line"})
        EXPECT_EQ(ExifTool::singleton().value(path, tag), "Zoe\nBob") << tag;
}

TEST_F(MetadataWriterTest, RenamingAPlaceKeepsWhatAnotherProgramHasCorrected)
{
    // With renamesTexts, the city is replaced only where the file still has the one that was seen.
    // Elsewhere it is kept, and its code is reported in keptTexts.
    const MetadataChange change = {
        .texts = {{IptcText::City, "Roma"}}, .seenTexts = {{IptcText::City, "Rome"}}, .renamesTexts = true};
    const QString renamed = picture("a.jpg", {"-XMP-photoshop:City=Rome"});
    EXPECT_THAT(writeMetadata(renamed, change).keptTexts, testing::IsEmpty());
    EXPECT_EQ(Cataloged(renamed).iptc.texts[IptcText::City], "Roma");
    const QString corrected = picture("b.jpg", {"-XMP-photoshop:City=Milan"});
    EXPECT_THAT(writeMetadata(corrected, change).keptTexts, testing::ElementsAre(int(IptcText::City)));
    EXPECT_EQ(Cataloged(corrected).iptc.texts[IptcText::City], "Milan");
    // The checksum tells that IPTC is newer than XMP.
    const QString inIptc =
        picture("c.jpg", {"-XMP-photoshop:City=Rome", "-IPTC:City=Rome", "-Photoshop:IPTCDigest=new"});
    setTags(inIptc, {"-IPTC:City=Milan"});
    EXPECT_EQ(Cataloged(inIptc).iptc.texts[IptcText::City], "Milan");
    // XMP still says "Rome", so comparing with that alone would overwrite the correction in IPTC.
    EXPECT_THAT(writeMetadata(inIptc, change).keptTexts, testing::ElementsAre(int(IptcText::City)));
}

TEST_F(MetadataWriterTest, CanEmptyValuesThatOnlyExifHas)
{
    const QString path = picture("a.jpg",
        {"-IFD0:ImageDescription=Old", "-IFD0:Artist=Old", "-IFD0:Copyright=Old", "-XMP-dc:Title=Title"});
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Caption], "Old");
    // The text in EXIF is the one that was seen, so it counts as the caption and is changed too,
    // although neither XMP nor IPTC has a copy.
    const MetadataChange change = {
        .texts = {{IptcText::Caption, "New"}}, .seenTexts = {{IptcText::Caption, "Old"}}};
    ASSERT_EQ(writeMetadata(path, change).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(path, "IFD0:ImageDescription"), "New");
    // Restores the start, with a caption in EXIF alone, for the removal below.
    setTags(path, {"-IFD0:ImageDescription=Old", "-XMP-dc:Description="});

    MetadataChange removal;
    for (const int code : {IptcText::Caption, IptcText::Byline, IptcText::CopyrightNotice})
        removal.texts.insert(code, QString());
    const MetadataWritten written = writeMetadata(path, removal);
    ASSERT_EQ(written.error, 0);
    for (const int code : removal.texts.keys()) {
        // The values come from EXIF only, yet the writer has to report them as the former texts
        // before they are gone.
        EXPECT_EQ(written.formerTexts.value(code), "Old") << code;
        EXPECT_EQ(Cataloged(path).iptc.texts[code], "") << code;
    }
}

TEST_F(MetadataWriterTest, RemovesPeopleFromAllListsAndKeepsTheirFaces)
{
    // Ann is in three places: a list of people, a contact in IPTC and a face. Bob has only a face,
    // and Cid only an entry in a list.
    const QString path = picture("a.jpg",
        {"-XMP-expressionmedia:People=Ann", "-IPTC:Contact=Ann", "-XMP-iptcExt:PersonInImage=Cid",
            "-RegionInfo={AppliedToDimensions={W=16,H=12,Unit=pixel},RegionList=["
            "{Name=Ann,Type=Face,Area={X=0.1,Y=0.1,W=0.2,H=0.2,Unit=normalized}},"
            "{Name=Bob,Type=Face,Area={X=0.5,Y=0.1,W=0.2,H=0.2,Unit=normalized}}]}"});
    // Names are compared without regard to case, so "ann" removes Ann everywhere.
    ASSERT_EQ(writeMetadata(path, {.people = {.add = {"Dan"}, .remove = {"ann"}}}).error, 0);
    EXPECT_THAT(Cataloged(path).iptc.persons.split('\r'), UnorderedElementsAre("Bob", "Cid", "Dan"));
    // Both areas are still there. Ann's face loses its name, but not its place in the picture.
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-mwg-rs:RegionAreaX"), "0.1\n0.5");

    // This changes only the case. As the comparison ignores it, the removal of "Bob" must not take
    // out the "BOB" that is added in the same edit.
    ASSERT_EQ(writeMetadata(path, {.people = {.add = {"BOB"}, .remove = {"Bob"}}}).error, 0);
    EXPECT_THAT(Cataloged(path).iptc.persons.split('\r'), UnorderedElementsAre("BOB", "Cid", "Dan"));
}

TEST_F(MetadataWriterTest, RenamedPeopleStayInPlace)
{
    const QString path = picture("a.jpg",
        {"-XMP-iptcExt:PersonInImage=Ann", "-XMP-iptcExt:PersonInImage=Bob",
            "-XMP-iptcExt:PersonInImage=Cid"});
    // Makes one renaming and returns all names in their order, with spaces between them.
    const auto rename = [&](const char *from, const char *to) {
        const ListChange people = {.add = {to}, .remove = {from}, .renames = true};
        EXPECT_EQ(writeMetadata(path, {.people = people}).error, 0);
        return Cataloged(path).iptc.persons.replace('\r', ' ');
    };
    EXPECT_EQ(rename("Ann", "ANN"), "ANN Bob Cid");
    EXPECT_EQ(rename("ANN", "Ann Lee"), "Ann Lee Bob Cid");
    // The new name is already in the list. It moves to the place of the renamed one and must not
    // be there twice.
    EXPECT_EQ(rename("Ann Lee", "Cid"), "Cid Bob");
}

TEST_F(MetadataWriterTest, RenamedKeywordsStayInPlaceInEveryList)
{
    const char *const lists[] = {"IPTC:Keywords", "XMP-dc:Subject", "XMP-digiKam:TagsList"};
    // Windows keeps its keywords in a single text with semicolons, so a renaming has to replace a
    // part of it.
    QStringList tags = {"-IFD0:XPKeywords=lake;sea;hill"};
    for (const char *list : lists) {
        for (const char *keyword : {"lake", "sea", "hill"})
            tags << QString("-%1=%2").arg(list, keyword);
    }
    const QString path = picture("a.jpg", tags);
    const auto rename = [&](const char *from, const char *to) {
        return writeMetadata(path, {.keywords = {.add = {to}, .remove = {from}, .renames = true}}).error;
    };
    const auto inFile = [&](const char *tag) { return ExifTool::singleton().value(path, tag); };
    ASSERT_EQ(rename("lake", "See"), 0);
    for (const char *list : lists)
        EXPECT_EQ(inFile(list), "See\nsea\nhill") << list;
    EXPECT_EQ(inFile("IFD0:XPKeywords"), "See;sea;hill");

    // The flat list has "sea" already, and the upper level adds no second one. The hierarchical
    // list didn't exist, so it is made with all keywords and not just the renamed one.
    ASSERT_EQ(rename("hill", "sea|hill"), 0);
    EXPECT_EQ(inFile("XMP-dc:Subject"), "See\nsea\nhill");
    EXPECT_EQ(inFile("XMP-lr:HierarchicalSubject"), "See\nsea\nsea|hill");
    EXPECT_EQ(inFile("XMP-digiKam:TagsList"), "See\nsea\nsea/hill");
}

TEST_F(MetadataWriterTest, ChangesOneAnnotation)
{
    const QString path =
        picture("a.jpg", {"-XMP-mediapro:UserFields=Client=Old", "-XMP-mediapro:UserFields=Job=7"});
    // The name is matched without regard to case and takes the new spelling. The line break
    // becomes a space, because the annotations are stored one per line and "line" would look like
    // another entry.
    ASSERT_EQ(writeMetadata(path, {.annotations = {{"client", "New\nline"}}}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.customFields, "client=New line\nJob=7");
    // An empty text removes an annotation, in either spelling of its name.
    ASSERT_EQ(writeMetadata(path, {.annotations = {{"Client", ""}, {"Job", ""}}}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.customFields, "");
}

TEST_F(MetadataWriterTest, WritesCameraValuesIntoTheFile)
{
    const QString path =
        picture("a.jpg", {"-GPS:GPSAltitude=35", "-GPS:GPSAltitudeRef=0", "-IFD0:Make=Maker"});
    const QDateTime date({2021, 6, 1}, {10, 20, 30}, Qt::UTC);
    // The artist starts with a hyphen and contains a dollar sign, which exiftool could take for an
    // option or a variable. The empty camera maker removes the one that the picture has.
    ASSERT_EQ(writeMetadata(path,
                  {.dateCreated = date,
                      .captureDate = date.addDays(1),
                      .exifTexts = {{ExifText::Artist, "-日本 $x"}, {ExifText::CameraMake, ""}},
                      .lens = "50mm",
                      .position = ExifPosition{.latitude = -33.5, .longitude = 151.25}})
                  .error,
        0);
    const Cataloged now(path);
    const auto position = exifGetGPSValues(now.exif.encode());
    ASSERT_TRUE(position);
    // EXIF stores degrees as fractions, so the result is compared with a tolerance. 0.0001 degrees
    // of latitude are about 11 meters.
    EXPECT_NEAR(position->latitude, -33.5, 1e-4);
    EXPECT_NEAR(position->longitude, 151.25, 1e-4);
    // The edit names no altitude, so the one in the file is kept.
    EXPECT_EQ(position->altitude, 35);
    EXPECT_EQ(now.iptc.dateCreated, convCFDateRefToTamblorTime(date));
    EXPECT_EQ(now.exif.exifDateTime, convCFDateRefToTamblorTime(date.addDays(1)));
    EXPECT_EQ(now.exif.exifStrings[ExifText::Artist], "-日本 $x");
    EXPECT_EQ(now.exif.exifStrings[ExifText::CameraMake], "");
    EXPECT_EQ(now.details.text(ItemDetail::LensName), "50mm");

    // An invalid date removes the value, whereas leaving dateCreated out of the change would keep
    // it.
    ASSERT_EQ(writeMetadata(path, {.dateCreated = QDateTime(), .removesPosition = true}).error, 0);
    EXPECT_FALSE(exifGetGPSValues(Cataloged(path).exif.encode()));
    EXPECT_EQ(Cataloged(path).iptc.dateCreated, 0u);
    // A bitmap has no place for camera values, and they don't go into a sidecar. The edit has to
    // report that and not drop the lens silently.
    EXPECT_EQ(writeMetadata(picture("b.bmp"), {.lens = "50mm"}).error, Result::ToolFailed);
}

// People paste texts with a space or line break at the end.
TEST_F(MetadataWriterTest, CameraValuesCanEndWithASpace)
{
    const QString path = picture("a.jpg", {"-IFD0:Copyright=Old", "-XMP-dc:Rights=Old"});
    EXPECT_EQ(writeMetadata(path, {.texts = {{IptcText::CopyrightNotice, "Museum "}}}).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(path, "IFD0:Copyright"), "Museum");
    for (const ExifText::Code code : {ExifText::CameraMake, ExifText::Software, ExifText::Artist,
             ExifText::Copyright, ExifText::UserComment}) {
        for (const char *text : {"Ann ", "Bob\t", "Two\r\nlines\n", " "}) {
            // What counts is that the edit succeeds and the words arrive. Both sides are
            // simplified, so spaces and line breaks may differ, and a text of one space equals an
            // empty one.
            EXPECT_EQ(writeMetadata(path, {.exifTexts = {{code, text}}}).error, 0) << code << text;
            EXPECT_EQ(Cataloged(path).exif.exifStrings[code].simplified(), QString(text).simplified())
                << code;
        }
    }
}

TEST_F(MetadataWriterTest, RestoresAPositionExactly)
{
    const QString photo = picture("a.jpg",
        {"-GPS:GPSLatitude=48.1234567", "-GPS:GPSLatitudeRef=N", "-GPS:GPSLongitude=139.7654321",
            "-GPS:GPSLongitudeRef=W"});
    const QString film =
        madeByFfmpeg(m_folder.filePath("b.mov"), "-f lavfi -i color=size=32x32:duration=0.2 -c:v mpeg4");
    // Returns all GPS tags with their groups as plain numbers, so that even a tag that was only
    // added or rounded makes a difference.
    const auto tagsOf = [](const QString &path) {
        return ExifTool::singleton().ask({"-n", "-G1", "-s", "-GPS*"}, path).output;
    };
    // The new film has no position yet. It gets one here, so that both files have something to
    // restore.
    ASSERT_EQ(
        writeMetadata(film, {.position = ExifPosition{.latitude = 33.5, .longitude = 151.25}}).error, 0);
    for (const QString &path : {photo, film}) {
        const QByteArray before = tagsOf(path);
        ASSERT_TRUE(before.contains("GPS"));
        ExifPosition nearby = {.latitude = 33.5005, .longitude = 151.2505, .altitude = 12.25, .azimuth = 90};
        // The result holds the position from before this edit, which is all that the restoration
        // below has to go by.
        const MetadataWritten moved = writeMetadata(path, {.position = nearby});
        ASSERT_EQ(moved.error, 0);
        nearby.latitude += 0.0005; // 50 meters
        EXPECT_TRUE(writeMetadata(path, {.position = nearby}).wroteFile);
        // With fillsGaps, a position is written only if the file has none.
        EXPECT_FALSE(writeMetadata(path, {.position = ExifPosition{1, 2}, .fillsGaps = true}).wroteFile);
        // The former position is reported even if the edit changes something else.
        EXPECT_NEAR(writeMetadata(path, {.rating = 1}).formerPosition->altitude, 12.25, 1e-5);
        // Position and removal together mean that nothing of the present one may remain. Without
        // the removal, the altitude and direction would stay, since an edit keeps what it doesn't
        // name.
        ASSERT_EQ(writeMetadata(path, {.position = moved.formerPosition, .removesPosition = true}).error, 0);
        EXPECT_EQ(tagsOf(path), before);
    }
}

TEST_F(MetadataWriterTest, NoAltitudeOfTheFormerPlaceRemainsInXmp)
{
    // The same place is in EXIF and in XMP, with the altitude of a mountain and a direction of 90
    // degrees.
    const QString path = picture("a.jpg",
        {"-GPS:GPSLatitude=47.42", "-GPS:GPSLongitude=10.98", "-GPS:GPSAltitude=2962",
            "-XMP-exif:GPSLatitude=47.42", "-XMP-exif:GPSLongitude=10.98", "-XMP-exif:GPSAltitude=2962",
            "-XMP-exif:GPSAltitudeRef=0", "-XMP-exif:GPSImgDirection=90"});
    const auto altitude = [&] { return convRationalToFloat(Cataloged(path).exif.exifGPSAltitude); };
    ExifPosition sydney = {.latitude = -33.86, .longitude = 151.21};
    ASSERT_EQ(writeMetadata(path, {.position = sydney}).error, 0);
    // The new position has no altitude, and the one in EXIF is kept, as for any value that an edit
    // leaves out.
    EXPECT_EQ(altitude(), 2962);
    sydney.altitude = 58;
    // The coordinates are the same as before and only the altitude is new. It has to reach the
    // copy in XMP as well.
    ASSERT_EQ(writeMetadata(path, {.position = sydney, .keepsPlace = true}).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-exif:GPSAltitude").toDouble(), 58);
    sydney.altitude = 0;
    // Zero is a real altitude here, and the removal clears what the position doesn't mention, so
    // the direction disappears.
    ASSERT_EQ(writeMetadata(path, {.position = sydney, .removesPosition = true}).error, 0);
    EXPECT_EQ(altitude(), 0);
    EXPECT_EQ(Cataloged(path).exif.exifGPSAzimuth, 0);
}

TEST_F(MetadataWriterTest, OnlyPeopleWhoCanReadAPhotoCanReadItsNewSidecar)
{
    // Pairs of the photo's rights and those expected of the sidecar. It gets the same rights to
    // read and write without those to execute, so 0755 becomes 0644. The owner can always write
    // it, so 0440 becomes 0640 and later edits can change it.
    constexpr std::pair<mode_t, mode_t> cases[] = {{0600, 0600}, {0640, 0640}, {0755, 0644}, {0440, 0640}};
    for (const auto &[photo, expected] : cases) {
        // A rating for a bitmap goes into a new sidecar, whose rights can then be compared.
        const QString path = picture(QString::number(photo, 8) + ".bmp");
        ASSERT_EQ(::chmod(path.toUtf8(), photo), 0);
        ASSERT_EQ(writeMetadata(path, {.rating = 3}).error, 0);
        struct stat sidecar;
        ASSERT_EQ(::stat(sidecarFilePath(path).toUtf8(), &sidecar), 0);
        EXPECT_EQ(sidecar.st_mode & 0777, expected) << path.toStdString();
    }
}

TEST_F(MetadataWriterTest, ACorrectedCaptureDateAlsoReachesItsCopies)
{
    // A copy is a date that equals the former capture date, or equals it up to the minute and has
    // no seconds. Thus 12:30:00 counts as 12:30:15 and gets the seconds, while 12:31:15 is a date
    // of its own and stays. Time zones are kept. Without a copy, none is added.
    const struct {
        QStringList tags;
        const char *date, *iptcTime;
    } table[] = {
        {{"-XMP-dc:Title=No copy"}, "", ""},
        {{"-XMP-photoshop:DateCreated=2020:05:17 12:30:15-02:00"}, "2020:05:18 12:30:15-02:00", ""},
        {{"-XMP-photoshop:DateCreated=2020:05:17 12:30:00"}, "2020:05:18 12:30:15", ""}, // rounded
        {{"-XMP-photoshop:DateCreated=2020:05:17 12:31:15"}, "2020:05:17 12:31:15", ""}, // not a copy
        {{"-IPTC:DateCreated=2020:05:17", "-IPTC:TimeCreated=12:30:15+02:00"}, "2020:05:18 12:30:15",
            "12:30:15+02:00"},
    };
    for (const auto &row : table) {
        const QString path =
            picture("a.jpg", row.tags + QStringList{"-ExifIFD:DateTimeOriginal=2020:05:17 12:30:15"});
        // Exactly one day after the date in the picture, so the time must come out the same in
        // every copy.
        const QDateTime corrected({2020, 5, 18}, {12, 30, 15}, Qt::UTC);
        ASSERT_EQ(writeMetadata(path, {.captureDate = corrected}).error, 0);
        EXPECT_EQ(ExifTool::singleton().value(path, "XMP-photoshop:DateCreated"), row.date);
        EXPECT_EQ(ExifTool::singleton().value(path, "IPTC:TimeCreated"), row.iptcTime);
    }
}

TEST_F(MetadataWriterTest, ASidecarHidesFormerCopiesOfACorrectedCaptureDate)
{
    const QStringList copies[] = {{"-XMP-dc:Title=No copy"},
        {"-XMP-photoshop:DateCreated=2020:05:17 12:30:15"},
        {"-IPTC:DateCreated=2020:05:17", "-IPTC:TimeCreated=12:30:15+00:00"}};
    for (const QStringList &tags : copies) {
        const QString path =
            picture("a.jpg", tags + QStringList{"-ExifIFD:DateTimeOriginal=2020:05:17 12:30:15"});
        // The sidecar has no dates at all. The corrected one must be what the readers show,
        // whatever the picture still contains.
        writeFile(path + ".xmp", xmpPacket("<xmp:Rating>1</xmp:Rating>"));
        const QDateTime corrected({2020, 5, 18}, {12, 30, 15}, Qt::UTC);
        ASSERT_EQ(writeMetadata(path, {.captureDate = corrected}).error, 0);
        EXPECT_EQ(Cataloged(path).iptc.dateCreated, convCFDateRefToTamblorTime(corrected))
            << tags[0].toStdString();
    }
}

TEST_F(MetadataWriterTest, ADateFromACatalogGetsTheSecondsOfTheCaptureDate)
{
    const QString path = picture("a.jpg", {"-ExifIFD:DateTimeOriginal=2020:05:17 12:30:15"});
    // The catalog gives hours and minutes only. At 12:30 the date agrees with the capture date up
    // to the minute, so it gets its 15 seconds. At 12:31 it is a different time and is written
    // with 0 seconds.
    const std::pair<QTime, const char *> table[] = {
        {{12, 31}, "2020:05:17 12:31:00"}, {{12, 30}, "2020:05:17 12:30:15"}};
    for (const auto &[time, written] : table) {
        ASSERT_EQ(writeMetadata(path, {.dateCreated = QDateTime({2020, 5, 17}, time, Qt::UTC)}).error, 0);
        EXPECT_EQ(ExifTool::singleton().value(path, "XMP-photoshop:DateCreated"), written);
    }
}

TEST_F(MetadataWriterTest, KeepsFractionsAndTimeZoneOfADate)
{
    const QString photo = picture("a.jpg", {"-XMP-photoshop:DateCreated=2020:05:17 12:30:00+02:00"});
    const QDateTime date({2020, 5, 17}, {12, 30}, Qt::UTC);
    // The date in the file differs only by its time zone, which the edit can't express. Writing it
    // would lose the zone.
    EXPECT_FALSE(writeMetadata(photo, {.dateCreated = date}).wroteFile);
    const QString dated = picture("dated.jpg",
        {"-DateTimeOriginal=2020:05:17 12:30:00", "-XMP-photoshop:DateCreated=2020:05:17 12:30:00.45+02:00",
            "-XMP-xmp:CreateDate=2020:05:17 12:30:00.45"});
    // One day is added, and the 0.45 seconds and the zone have to survive in each copy that had
    // them.
    ASSERT_EQ(writeMetadata(dated, {.captureDate = date.addDays(1)}).error, 0);
    EXPECT_EQ(
        ExifTool::singleton().value(dated, "XMP-photoshop:DateCreated"), "2020:05:18 12:30:00.45+02:00");
    EXPECT_EQ(ExifTool::singleton().value(dated, "XMP-xmp:CreateDate"), "2020:05:18 12:30:00.45");

    const QString film =
        madeByFfmpeg(m_folder.filePath("b.mov"), "-f lavfi -i color=size=32x32:duration=0.2 -c:v mpeg4");
    setTags(film, {"-Keys:CreationDate=2020:05:17 12:30:00+02:00"});
    ASSERT_EQ(writeMetadata(film, {.captureDate = date.addDays(1)}).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(film, "Keys:CreationDate"), "2020:05:18 12:30:00+02:00");

    // Corrections of a wrong clock start with the date in the file, not the one in the catalog.
    const QDateTime mended = date.addDays(1).addSecs(-3600);
    // The film says 12:30 on the 18th, while the edit was prepared with 12:30 on the 17th. An hour
    // is subtracted from the film's own date, which gives 11:30 on the 18th, and the result
    // reports that.
    EXPECT_EQ(writeMetadata(film, {.captureDate = date, .captureDateShift = -3600}).captureDate, mended);
    EXPECT_EQ(ExifTool::singleton().value(film, "Keys:CreationDate"), "2020:05:18 11:30:00+02:00");
    // This photo has no capture date to start from, so the given date is used as it is. It already
    // includes the shift.
    EXPECT_EQ(writeMetadata(photo, {.captureDate = date, .captureDateShift = -3600}).captureDate, date);

    // Most cameras write only this date.
    setTags(film, {"-Keys:CreationDate=", "-QuickTime:CreateDate=2020:05:17 10:30:15"});
    // The file has 10:30:15 in UTC, and the catalog had 12:30:00 before the shift, so the local
    // time is two hours ahead. The seconds come from the file: 12:30:15 and 61 seconds are
    // 12:31:16.
    ASSERT_EQ(writeMetadata(film, {.captureDate = date.addSecs(61), .captureDateShift = 61}).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(film, "Keys:CreationDate"), "2020:05:17 12:31:16");
}

TEST_F(MetadataWriterTest, FillingGapsKeepsAnExistingImageID)
{
    const QString path = picture("a.jpg");
    // Two different IDs of the same length, so that only fillsGaps can be the reason for keeping
    // the first one.
    const QMap<ExifText::Code, QString> first = {{ExifText::ImageId, QString(32, 'a')}},
                                        second = {{ExifText::ImageId, QString(32, 'b')}};
    ASSERT_TRUE(writeMetadata(path, {.exifTexts = first, .fillsGaps = true}).wroteFile);
    const MetadataWritten kept = writeMetadata(path, {.exifTexts = second, .fillsGaps = true});
    EXPECT_FALSE(kept.wroteFile);
    EXPECT_EQ(Cataloged(path).exif.exifStrings[ExifText::ImageId], QString(32, 'a'));
}

TEST_F(MetadataWriterTest, RotatesFromTheFilesOwnOrientation)
{
    // The corners are listed as top left, top right, bottom left and bottom right. A turn to the
    // right moves the blue corner from the bottom left to the top left and the red one to the top
    // right, so "rgbw" becomes "brwg".
    static constexpr struct {
        Turn turn;
        const char *corners; // of a picture that was "rgbw" when upright
    } table[] = {
        {Turn::Right, "brwg"},
        {Turn::Left, "gwrb"},
        {Turn::UpsideDown, "wbgr"},
        {Turn::MirrorHorizontally, "grwb"},
        {Turn::MirrorVertically, "bwrg"},
    };
    const auto cornersOf = [](const QString &path) {
        return quarterColors(ImageSource::open(path)->thumbnail(16, ImageSource::Full));
    };
    for (const auto &row : table) {
        const QString path = picture("a.jpg");
        ASSERT_EQ(writeMetadata(path, {.turn = row.turn}).error, 0);
        EXPECT_EQ(cornersOf(path), row.corners);
        // Rotating back restores each picture, even mirrored ones.
        const bool isRight = row.turn == Turn::Right, isLeft = row.turn == Turn::Left;
        // Only the quarter turns need their opposite. The other three undo themselves when
        // repeated.
        const Turn back = isRight ? Turn::Left : isLeft ? Turn::Right : row.turn;
        ASSERT_EQ(writeMetadata(path, {.turn = back}).error, 0);
        EXPECT_EQ(cornersOf(path), "rgbw");
    }
    // Four turns to the right must lead back to the start from each of the eight orientations,
    // including the mirrored ones.
    for (int orientation = 1; orientation <= 8; ++orientation) {
        int turned = orientation;
        for (int quarter = 0; quarter < 4; ++quarter)
            turned = turnedOrientation(turned, Turn::Right);
        EXPECT_EQ(turned, orientation);
    }
}

TEST_F(MetadataWriterTest, UsesTheSameSidecarAsTheReaders)
{
    const QString raw = m_folder.filePath("a.nef"), jpeg = picture("a.jpg");
    // The photo is written under a name that fits its content and renamed afterwards.
    writeRawPhoto(m_folder.filePath("a.dng"), quarteredPicture(32, 24));
    ASSERT_TRUE(QFile::rename(m_folder.filePath("a.dng"), raw));
    const QByteArray content = contentOf(raw);
    ASSERT_EQ(writeMetadata(raw, {.rating = 3}).error, 0);
    // The raw photo has just got "a.xmp". The JPEG has the same base name but must neither use nor
    // change that sidecar.
    ASSERT_EQ(writeMetadata(jpeg, {.rating = 5}).error, 0);
    EXPECT_EQ(Cataloged(raw).iptc.rating, 3);
    EXPECT_EQ(Cataloged(jpeg).iptc.rating, 5);
    EXPECT_EQ(contentOf(raw), content);
    EXPECT_THAT(files(), ElementsAre("a.jpg", "a.nef", "a.xmp"));

    const QString bitmap = picture("a.bmp"); // its sidecar's name is already in use
    ASSERT_EQ(writeMetadata(bitmap, {.rating = 2}).error, 0);
    EXPECT_EQ(Cataloged(bitmap).iptc.rating, 2);
    EXPECT_TRUE(files().contains("a.bmp.xmp"));

    const QString other = picture("b.jpg");
    writeFile(m_folder.filePath("b.xmp"), "no XMP");
    // What the sidecar contains is unknown, so it can't be updated without losing something. The
    // edit fails and leaves it alone.
    EXPECT_EQ(writeMetadata(other, {.rating = 2}).error, Result::UnreadableSidecar);
    EXPECT_EQ(contentOf(m_folder.filePath("b.xmp")), "no XMP");
}

TEST_F(MetadataWriterTest, TheContentDecidesHowAFileIsWritten)
{
    const QImage image = quarteredPicture(64, 48);
    const QString photo = m_folder.filePath("photo.heic");
    writeHeif(photo, image, heif_compression_HEVC);
    // Here the names claim another format than the content has. Only the last file contains a
    // format that needs a sidecar.
    const struct {
        const char *name;
        QByteArray content;
        bool hasSidecar = false;
    } table[] = {
        {"png.jpg", savedAs(image, "png")},
        {"webp.jpg", savedAs(image, "webp")},
        {"heic.jpg", contentOf(photo)},
        {"jpg.PNG", savedAs(image, "jpg")},
        {"jpg.heic", savedAs(image, "jpg")},
        {"bmp.jpg", savedAs(image, "bmp"), true},
    };
    for (const auto &row : table) {
        const QString path = m_folder.filePath(row.name);
        writeFile(path, row.content);
        ASSERT_EQ(writeMetadata(path, {.keywords = {.add = {"new"}}, .rating = 3}).error, 0) << row.name;
        // The second edit has to find the place that the first one chose.
        EXPECT_EQ(writeMetadata(path, {.rating = 4}).error, 0) << row.name;
        EXPECT_EQ(Cataloged(path).iptc.rating, 4) << row.name;
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "new") << row.name;
        // The file is the same as before exactly when the edit went into a sidecar.
        EXPECT_EQ(contentOf(path) == row.content, row.hasSidecar) << row.name;
        // The first bytes show that the file still has its format and wasn't converted to the one
        // in its name.
        EXPECT_EQ(contentOf(path).first(4), row.content.first(4)) << row.name;
    }
    EXPECT_EQ(files().filter(".xmp"), QStringList{"bmp.xmp"});
}

TEST_F(MetadataWriterTest, EvenSmallChangesAreWritten)
{
    // "007" and "7" are equal as numbers, and "Rome" is the beginning of "Rome East". A comparison
    // that is too loose would take such edits for no change.
    const QString path = picture(
        "a.jpg", {"-IPTC:CodedCharacterSet=UTF8", "-IPTC:City=Rome", "-IPTC:Source=007", "-IFD0:Artist=007"});
    // 20 letters of three bytes each, so 60 bytes in UTF-8.
    const QString town = QString("日本").repeated(10);
    const ExifPosition there = {.latitude = 33.5, .longitude = 151.25},
                       besides = {.latitude = 33.5, .longitude = 151.2505}; // 50 meters
    ASSERT_EQ(writeMetadata(path, {.position = there}).error, 0);
    ASSERT_EQ(writeMetadata(path,
                  {.texts = {{IptcText::City, "Rome East"}, {IptcText::Source, "7"}},
                      .exifTexts = {{ExifText::Artist, "7"}},
                      .position = besides})
                  .error,
        0);
    ExifTool &tool = ExifTool::singleton();
    EXPECT_EQ(tool.value(path, "IPTC:City"), "Rome East");
    EXPECT_EQ(tool.value(path, "IPTC:Source"), "7");
    EXPECT_EQ(tool.value(path, "IFD0:Artist"), "7");
    EXPECT_NEAR(exifGetGPSValues(Cataloged(path).exif.encode())->longitude, besides.longitude, 1e-5);
    ASSERT_EQ(writeMetadata(path, {.texts = {{IptcText::City, town}}}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::City], town);
    EXPECT_EQ(tool.value(path, "IPTC:City"), "") << "it is too long for IPTC";
    // The text is absent from IPTC on purpose. That must not look like a difference, or each
    // repetition would write the file again.
    EXPECT_FALSE(writeMetadata(path, {.texts = {{IptcText::City, town}}}).wroteFile);
}

TEST_F(MetadataWriterTest, VideosCanHavePositions)
{
    const QString path = madeByFfmpeg(m_folder.filePath("a.mp4"), "-f lavfi -i testsrc=s=64x48:d=0.2");
    const ExifPosition place = {.latitude = -33.5, .longitude = 151.25, .altitude = 12};
    ASSERT_EQ(writeMetadata(path, {.position = place}).error, 0);
    // The three numbers are latitude, longitude and altitude. The minus sign says south, as there
    // is no separate reference here.
    EXPECT_EQ(ExifTool::singleton().ask({"-s3", "-n", "-Keys:GPSCoordinates"}, path).output.trimmed(),
        "-33.5 151.25 12");
    // The position that is read back must equal the given one in spite of its storage as text.
    EXPECT_FALSE(writeMetadata(path, {.position = place}).wroteFile);
    ASSERT_EQ(writeMetadata(path, {.removesPosition = true}).error, 0);
    EXPECT_TRUE(ExifTool::singleton().value(path, "GPSCoordinates").isEmpty());
}

TEST_F(MetadataWriterTest, AviVideosCanStillBePlayed)
{
    // Lets edits go into the film itself where its format allows it. The guard in the next line
    // resets this even if an assertion ends the test early.
    Prefs::internalMovieXMP.set(1);
    const auto reset = qScopeGuard([] { Prefs::internalMovieXMP.reset(); });
    const QString small = madeByFfmpeg(m_folder.filePath("a.avi"), "-f lavfi -i testsrc=s=64x48:d=0.2");
    // A longer video has a list for which this one only reserves room.
    QByteArray content = contentOf(small);
    // The name of a list follows its four letters and the four bytes of its size, so the list
    // starts 8 bytes before "odml".
    const qsizetype list = content.indexOf("odml") - 8;
    ASSERT_EQ(content.mid(list, 4), "JUNK");
    // Both words have four letters, so no size or offset in the film changes.
    content.replace(list, 4, "LIST");
    const QString large = m_folder.filePath("b.avi");
    writeFile(large, content);
    for (const QString &film : {small, large}) {
        ASSERT_EQ(writeMetadata(film, {.rating = 4}).error, 0);
        EXPECT_EQ(ExifTool::singleton().value(film, "ImageWidth").trimmed(), "64") << qPrintable(film);
    }
    EXPECT_EQ(ExifTool::singleton().value(small, "XMP-xmp:Rating").trimmed(), "4");
    // The film with the real list stays as it was and gets a sidecar, while the small one has the
    // rating inside.
    EXPECT_EQ(contentOf(large), content);
    EXPECT_THAT(files(), ElementsAre("a.avi", "b.avi", "b.xmp"));
}

TEST_F(MetadataWriterTest, SoundsAndAviVideosKeepEverythingElse)
{
    Prefs::internalMovieXMP.set(1);
    const auto reset = qScopeGuard([] { Prefs::internalMovieXMP.reset(); });
    static constexpr struct {
        const char *name;
        const char *arguments;
        // Where the size of the whole file is stored. It usually follows the first four letters.
        // The format for large sounds has it in a chunk of its own, at byte 20.
        qsizetype sizePlace = 4;
    } table[] = {
        {"a.wav", "-f lavfi -i sine=d=0.2"},
        {"b.wav", "-f lavfi -i sine=d=0.2 -rf64 always", 20}, // the format for sounds of more than 4 GB
        {"c.avi", "-f lavfi -i testsrc=s=64x48:d=0.2"},
    };
    const QByteArray appendix = "TAG" + QByteArray(125, ' '); // players add this after a song
    for (const auto &row : table) {
        const QString path = madeByFfmpeg(m_folder.filePath(row.name),
            row.arguments + QString(" -metadata title=Title -metadata artist=Zoe"));
        // One byte replaces another, so the sizes of the chunks still fit. A program that
        // converted the text to UTF-8 and back would damage it.
        const QByteArray chunks = contentOf(path).replace("Zoe", "Zo\xEB"); // not in UTF-8
        writeFile(path, chunks + appendix);
        // The first edit adds the packet and the second one replaces it, with the same
        // expectations for both.
        for (const int rating : {4, 5}) {
            ASSERT_EQ(writeMetadata(path, {.rating = rating}).error, 0) << row.name;
            const QByteArray now = contentOf(path);
            // The stored size leaves out the first 8 bytes of the file.
            const qsizetype size = ByteReader(now.sliced(row.sizePlace)).u32() + 8;
            // The appendix of 128 bytes stays behind the end that the size describes, and the
            // packet is put before it.
            EXPECT_EQ(size + appendix.size(), now.size()) << row.name;
            EXPECT_TRUE(now.endsWith(appendix));
            const qsizetype kept = row.sizePlace + 4;
            // Everything after the size field is compared up to the former end of the chunks. Only
            // the field itself and what precedes it may differ.
            EXPECT_TRUE(now.first(chunks.size()).sliced(kept) == chunks.sliced(kept)) << row.name;
            EXPECT_EQ(now.mid(chunks.size(), 4), "_PMX");
            EXPECT_EQ(ExifTool::singleton().value(path, "XMP-xmp:Rating").toInt(), rating) << row.name;
        }
        // The sound or film has a title of its own. After the title is emptied, a second edit must
        // see it as empty and write nothing.
        for (const char *title : {"New", ""}) {
            const MetadataChange change = {.texts = {{IptcText::ObjectName, title}}};
            EXPECT_TRUE(writeMetadata(path, change).wroteFile) << row.name;
            EXPECT_FALSE(writeMetadata(path, change).wroteFile) << row.name << " has " << title;
        }
        // The new word has the same length, so the chunk is intact and only the XMP in it can't be
        // read. Replacing it would lose whatever it holds, so the edit has to fail.
        const QByteArray damaged = contentOf(path).replace("<x:xmpmeta", "<x-xmpmeta");
        writeFile(path, damaged);
        EXPECT_NE(writeMetadata(path, {.rating = 1}).error, 0) << row.name << ": what else is in the packet?";
        EXPECT_TRUE(contentOf(path) == damaged);
    }
}

TEST_F(MetadataWriterTest, ASoundFromAPipeGetsItsSize)
{
    const QString path = madeByFfmpeg(m_folder.filePath("a.wav"), "-f lavfi -i sine=d=0.2");
    // A program that writes into a pipe can't go back to fill in the sizes and leaves the largest
    // number in their place.
    const QByteArray whole = contentOf(path), unknown(4, '\xFF');
    const qsizetype sizePlace = whole.indexOf("data") + 4;
    // Both sizes are unknown, that of the whole file and that of the sound data. Without the
    // second one, nobody could tell where a chunk after the sound begins.
    writeFile(path, QByteArray(whole).replace(4, 4, unknown).replace(sizePlace, 4, unknown));
    ASSERT_EQ(writeMetadata(path, {.rating = 4}).error, 0);
    const QByteArray now = contentOf(path);
    // The comparison starts behind the first size and includes the one of the data, which must be
    // correct again.
    EXPECT_TRUE(now.first(whole.size()).sliced(8) == whole.sliced(8));
    EXPECT_EQ(ByteReader(now.sliced(4)).u32() + 8, now.size());
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-xmp:Rating"), "4");
}

TEST_F(MetadataWriterTest, ASidecarThatIsALinkToElsewhereIsNotChanged)
{
    const QTemporaryDir others;
    const QString path = picture("a.jpg"), ours = others.filePath("private.xmp");
    // The bitmap serves only to make a real sidecar, which is then moved to the other folder.
    ASSERT_EQ(writeMetadata(picture("b.bmp"), {.rating = 5}).error, 0);
    ASSERT_TRUE(QFile::rename(m_folder.filePath("b.xmp"), ours));
    const QByteArray before = contentOf(ours), photo = contentOf(path);
    // Each of these names could be a sidecar of the picture. The link is removed at the end of
    // each round, so every name is tried alone.
    for (const char *name : {"a.xmp", "a.XMP", "a.jpg.xmp", "a.jpg.phos"}) {
        ASSERT_TRUE(QFile::link(ours, m_folder.filePath(name)));
        EXPECT_EQ(writeMetadata(path, {.rating = 1}).error, Result::SidecarElsewhere) << name;
        EXPECT_EQ(contentOf(ours), before);
        EXPECT_EQ(contentOf(path), photo);
        // The rating of 5 in the other folder isn't read for this picture either.
        EXPECT_EQ(Cataloged(path).iptc.rating, 0);
        ASSERT_TRUE(QFile::remove(m_folder.filePath(name)));
    }
    // With the last link gone, the same edit succeeds, so the links were the reason for the
    // errors.
    EXPECT_EQ(writeMetadata(path, {.rating = 1}).error, 0);
}

TEST_F(MetadataWriterTest, UnreadableCategoriesAreNotChanged)
{
    // The first entry is well-formed and holds the keyword to be removed. It is followed by
    // something that can't be processed: a bare ampersand, which XML doesn't allow, or 1000 nested
    // levels.
    const QString sound = R"(<Category Assigned="1">old</Category>)", deep = R"(<Category Assigned="1">a)";
    const QString oddities[] = {"Food & Drink", deep.repeated(1000) + QString("</Category>").repeated(1000)};
    for (const QString &odd : oddities) {
        const QString categories = "<Categories>" + sound + odd + "</Categories>";
        const QString path =
            picture("a.jpg", {"-XMP-acdsee:Categories=" + categories, "-XMP-dc:Subject=old"});
        ASSERT_EQ(writeMetadata(path, {.keywords = {.remove = {"old"}}}).error, 0);
        // The edit succeeds for the other lists, but this text stays as it was, with "old" still
        // in it.
        EXPECT_EQ(ExifTool::singleton().value(path, "XMP-acdsee:Categories"), categories);
    }
}

TEST_F(MetadataWriterTest, ARotationAlsoChangesTheOrientationInTheSidecar)
{
    const QString path = picture("a.jpg", {"-XMP-tiff:Orientation#=1"}), sidecar = m_folder.filePath("a.xmp");
    // The sidecar starts with the same orientation as the picture. If it kept 1, it would
    // contradict the picture after the turn.
    writeFile(sidecar, ExifTool::singleton().value(path, "XMP"));
    ASSERT_EQ(writeMetadata(path, {.turn = Turn::Right}).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(sidecar, "XMP-tiff:Orientation#"), "6");
}

TEST_F(MetadataWriterTest, APositionIsRemovedFromTheSidecarToo)
{
    const QString path = picture("a.jpg", {"-XMP-exif:GPSLatitude=33.5", "-XMP-exif:GPSLongitude=151.25"});
    // Both have the position, so removing it from the picture alone would leave the one in the
    // sidecar visible.
    writeFile(m_folder.filePath("a.xmp"), ExifTool::singleton().value(path, "XMP"));
    ASSERT_TRUE(exifGetGPSValues(Cataloged(path).exif.encode()));
    ASSERT_EQ(writeMetadata(path, {.removesPosition = true}).error, 0);
    EXPECT_FALSE(exifGetGPSValues(Cataloged(path).exif.encode()));
}

TEST_F(MetadataWriterTest, ARawPhotoThatNoToolCanWriteGetsASidecar)
{
    const auto asBefore = qScopeGuard([] { Prefs::writeXMPintoRAW.reset(); });
    Prefs::writeXMPintoRAW.set(true);
    const QString written = m_folder.filePath("a.dng"), onlyRead = m_folder.filePath("b.dcr");
    writeRawPhoto(written, quarteredPicture(32, 24));
    // The same content under a name whose format is only read. It gets a sidecar although the
    // preference asks for XMP inside raw photos.
    ASSERT_TRUE(QFile::copy(written, onlyRead));
    for (const QString &raw : {written, onlyRead}) {
        ASSERT_EQ(writeMetadata(raw, {.rating = 3}).error, 0);
        EXPECT_EQ(Cataloged(raw).iptc.rating, 3);
    }
    EXPECT_THAT(files(), ElementsAre("a.dng", "b.dcr", "b.xmp"));
}

TEST_F(MetadataWriterTest, AWriteProtectedRawPhotoKeepsItsWritableSidecar)
{
    const QString raw = m_folder.filePath("a.dng"), jpeg = picture("b.jpg");
    writeRawPhoto(raw, quarteredPicture(32, 24));
    // The assertion returns from the function it is in, so the lambda must not return a value.
    const auto protect = [](const QString &path) { ASSERT_EQ(::chmod(path.toUtf8(), 0444), 0); };
    protect(raw);
    protect(jpeg);
    for (const char *keyword : {"sea", "boat"}) // in a new sidecar, then in the same one
        EXPECT_EQ(writeMetadata(raw, {.keywords = {.add = {keyword}}}).error, 0);
    EXPECT_EQ(Cataloged(raw).iptc.texts[IptcText::Keywords], "sea\rboat");
    EXPECT_TRUE(canWriteXmpBeside(raw));
    EXPECT_FALSE(canWriteXmpBeside(jpeg));
    // A turn has to change the photo itself and can't go into the sidecar instead.
    EXPECT_EQ(writeMetadata(raw, {.turn = Turn::Right}).error, Result::AccessDenied);
    // The sidecar is no way around the protection of a JPEG, whose metadata belongs into the file.
    EXPECT_EQ(writeMetadata(jpeg, {.rating = 3}).error, Result::AccessDenied);
    protect(m_folder.filePath("a.xmp"));
    // Now the sidecar is protected as well, and no other place is left for the rating.
    EXPECT_EQ(writeMetadata(raw, {.rating = 3}).error, Result::AccessDenied);
}

TEST_F(MetadataWriterTest, FilesThatExiftoolCannotWriteGetASidecar)
{
    Prefs::internalMovieXMP.set(1);
    const auto reset = qScopeGuard([] { Prefs::internalMovieXMP.reset(); });
    const QString film = madeByFfmpeg(m_folder.filePath("a.mp4"),
        "-f lavfi -i testsrc=s=64x48:d=0.2 -movflags frag_keyframe+empty_moov"); // like a screen recording
    const QString large = m_folder.filePath("b.tif"); // a BigTIFF with one gray pixel
    ByteWriter tiff;
    // The header takes 16 bytes, so the directory follows directly at offset 16. It begins with
    // the number of its entries, 8.
    tiff.u16(0x4949).u16(43).u16(8).u16(0).u64(16).u64(8);
    // Each entry has the type 4, a 32-bit number, and one value, which fills 8 bytes in this
    // format.
    const auto value = [&](quint16 tag, quint32 value) { tiff.u16(tag).u16(4).u64(1).u64(value); };
    value(256, 1); // width
    value(257, 1);
    value(258, 8); // bits per pixel
    value(259, 1); // not compressed
    value(262, 1);
    // The pixel needs no room of its own. It shares a byte of the header, whose value doesn't
    // matter here.
    value(273, 8); // the offset of the pixel
    value(278, 1);
    value(279, 1);
    // The zero says that no other directory follows.
    writeFile(large, tiff.u64(0).result());
    const QString unknown = m_folder.filePath("c.tga"); // exiftool can't even read it
    writeFile(unknown, QByteArray::fromHex("000002000000000000000000010001001820010203"));
    for (const QString &path : {film, large, unknown}) {
        const QByteArray content = contentOf(path);
        EXPECT_EQ(writeMetadata(path, {.rating = 3}).error, 0) << qPrintable(path);
        // The first edit makes the sidecar, and the second has to find and update it.
        EXPECT_EQ(writeMetadata(path, {.rating = 4}).error, 0) << qPrintable(path);
        EXPECT_EQ(contentOf(path), content);
    }
    EXPECT_EQ(Cataloged(large).iptc.rating, 4);
    EXPECT_THAT(files(), ElementsAre("a.mp4", "a.xmp", "b.tif", "b.xmp", "c.tga", "c.xmp"));
}

TEST_F(MetadataWriterTest, KeepsMoreKeywordsThanACatalogCanStore)
{
    const QString path = picture("a.jpg"); // its XMP then needs several segments
    ListChange many;
    // The number is padded to four characters, so each keyword has 30 bytes. Together they have
    // 75,000, more than the 64 KB that fit into one segment of a JPEG.
    for (int i = 0; i < 2500; ++i)
        many.add << QString("a keyword of thirty bytes %1").arg(i, 4);
    ASSERT_EQ(writeMetadata(path, {.keywords = many}).error, 0);
    // To add one keyword, the writer must start from the complete list in the file. If it used a
    // shortened one from the catalog, the rest would be lost.
    ASSERT_EQ(writeMetadata(path, {.keywords = {.add = {"last"}}}).error, 0);
    EXPECT_EQ(ExifTool::singleton().value(path, "XMP-dc:Subject").split('\n').size(), 2501);
    ASSERT_EQ(writeMetadata(path, {.keywords = {.remove = {"last"}}}).error, 0);
    // After the removal the list is the same as before, in the same order.
    EXPECT_EQ(QString::fromUtf8(ExifTool::singleton().value(path, "XMP-dc:Subject")).split('\n'), many.add);
}

TEST_F(MetadataWriterTest, ASidecarInAPropertyListKeepsItsOtherValues)
{
    // This picture only supplies a packet with a date and a translation, which nothing in the edit
    // below mentions.
    const QString tagged = picture("tagged.jpg",
        {"-XMP-exif:DateTimeDigitized=2005:06:09 20:09:27", "-XMP-xmp:CreateDate=2005:06:09 20:09:27",
            "-XMP-dc:Rights-x-default=Mine", "-XMP-dc:Rights-fr-FR=Les miens"});
    const QString path = picture("a.jpg"), sidecar = path + ".phos";
    const auto packet = QString::fromUtf8(ExifTool::singleton().value(tagged, "XMP"));
    // The XMP is one text inside the property list, next to a value that has nothing to do with
    // it. An edit has to replace the text and keep the other value.
    writeFile(sidecar, writePropertyList(QVariantMap{{"XMPData", packet}, {"Other", 7}}, false));
    ASSERT_EQ(writeMetadata(path, {.keywords = {.add = {"new"}}}).error, 0);
    EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "new");
    const QVariantMap values = readPropertyList(contentOf(sidecar)).toMap();
    EXPECT_EQ(values["Other"], 7);
    EXPECT_TRUE(values["XMPData"].toString().contains("DateTimeDigitized"));
    EXPECT_TRUE(values["XMPData"].toString().contains("Les miens"));
}

TEST_F(MetadataWriterTest, ANewSidecarKeepsTranslationsAndBelongsToItsPhoto)
{
    const auto asBefore = qScopeGuard([] { Prefs::alwaysWriteSidecarXMP.reset(); });
    Prefs::alwaysWriteSidecarXMP.set(true);
    // The raw file name belongs to another file and is copied along with the rest of the XMP. The
    // new sidecar must still be recognized as that of "a.jpg", so it names the extension of its
    // photo.
    const QString path = picture("a.jpg",
        {"-XMP-dc:Title-x-default=Old", "-XMP-dc:Title-de-DE=Alt", "-XMP-crs:RawFileName=IMG_1.CR2"});
    ASSERT_EQ(writeMetadata(path, {.texts = {{IptcText::ObjectName, "New"}}}).error, 0);
    const QString sidecar = m_folder.filePath("a.xmp");
    EXPECT_EQ(ExifTool::singleton().value(sidecar, "XMP-dc:Title"), "New");
    // The sidecar is new, so the translation can only come from the picture.
    EXPECT_EQ(ExifTool::singleton().value(sidecar, "XMP-dc:Title-de-DE"), "Alt");
    EXPECT_EQ(ExifTool::singleton().value(sidecar, "XMP-photoshop:SidecarForExtension"), "jpg");
    EXPECT_TRUE(xmpSidecarBelongsToMediaFile(path, sidecar));
}

TEST_F(MetadataWriterTest, AnEditOfOneFileLeavesTheValuesOfItsNamesakeAlone)
{
    const QString jpeg = picture("a.jpg"), bitmap = picture("a.bmp"), sidecar = m_folder.filePath("a.xmp");
    // The sidecar doesn't say which of the two pictures it is for, so both show its values.
    writeFile(sidecar, xmpPacket("<xmp:Rating>2</xmp:Rating><photoshop:City>Rome</photoshop:City>"));
    const QByteArray before = contentOf(sidecar);
    // The new rating is meant for the bitmap alone, so it goes into "a.bmp.xmp". The city is
    // inherited from the shared sidecar and must still be shown.
    ASSERT_EQ(writeMetadata(bitmap, {.rating = 5}).error, 0);
    EXPECT_EQ(Cataloged(bitmap).iptc.rating, 5);
    EXPECT_EQ(Cataloged(bitmap).iptc.texts[IptcText::City], "Rome");
    EXPECT_EQ(Cataloged(jpeg).iptc.rating, 2);
    EXPECT_EQ(contentOf(sidecar), before);

    writeFile(m_folder.filePath("a.nef"), "raw"); // now the sidecar is for this one
    // The JPEG no longer uses the sidecar, so its rating is written inside and the values for the
    // raw photo stay as they are.
    ASSERT_EQ(writeMetadata(jpeg, {.rating = 4}).error, 0);
    EXPECT_EQ(Cataloged(jpeg).iptc.rating, 4);
    EXPECT_EQ(ExifTool::singleton().value(jpeg, "XMP-xmp:Rating"), "4");
    EXPECT_EQ(contentOf(sidecar), before);
    EXPECT_THAT(files(), ElementsAre("a.bmp", "a.bmp.xmp", "a.jpg", "a.nef", "a.xmp"));
}

TEST_F(MetadataWriterTest, AcceptsAnyNameAndDoesNotChangeADamagedFile)
{
    // The names contain what exiftool could take for an option, a format code or the end of an
    // argument. The second one is in a folder whose name is such a code itself.
    for (const char *name : {"-a %f $b\n日本.jpg", "%d/#c.jpg"}) {
        QDir(m_folder.path()).mkdir("%d");
        const QString path = picture(name);
        // The keyword looks like an option, too, and must arrive as plain text.
        EXPECT_EQ(writeMetadata(path, {.keywords = {.add = {"-x=1"}}, .rating = 3}).error, 0) << name;
        EXPECT_EQ(Cataloged(path).iptc.texts[IptcText::Keywords], "-x=1") << name;
    }
    const QString damaged = m_folder.filePath("damaged.jpg");
    // The file ends in the middle of its first segment, so it can't be written again without
    // guessing.
    writeFile(damaged, QByteArray("\xFF\xD8\xFF\xE1\x7F", 5) + "Exif");
    EXPECT_NE(writeMetadata(damaged, {.rating = 3}).error, 0);
    EXPECT_EQ(contentOf(damaged), QByteArray("\xFF\xD8\xFF\xE1\x7F", 5) + "Exif");
    // The failed edit must have removed its copy as well.
    EXPECT_FALSE(files().filter(".tavrolind").size());
}

TEST_F(MetadataWriterTest, SimultaneousChangesAllReachTheFile)
{
    // These stand for four ways to store an edit: in the picture, in an existing sidecar, in a
    // property list, and in a sidecar that the first writer has to create.
    const QString inside = picture("a.jpg"), beside = picture("b.jpg", {"-XMP-dc:Title=Title"}),
                  phocus = picture("c.jpg"), newBeside = m_folder.filePath("d.dng");
    const QByteArray packet = ExifTool::singleton().value(beside, "XMP");
    writeFile(m_folder.filePath("b.xmp"), packet);
    writeFile(
        phocus + ".phos", writePropertyList(QVariantMap{{"XMPData", QString::fromUtf8(packet)}}, false));
    writeRawPhoto(newBeside, quarteredPicture(32, 24));
    for (const QString &path : {inside, beside, phocus, newBeside}) {
        constexpr size_t writers = 6;
        // Each writer adds its own number. If two of them read the same state and wrote one after
        // the other, the second would erase the first one's keyword, and a number would be absent
        // below. Their order is left open.
        runInParallel(writers, [&](size_t writer) {
            EXPECT_EQ(writeMetadata(path, {.keywords = {.add = {QString::number(writer)}}}).error, 0)
                << qPrintable(path) << writer;
        });
        EXPECT_THAT(Cataloged(path).iptc.texts[IptcText::Keywords].split('\r'),
            UnorderedElementsAre("0", "1", "2", "3", "4", "5"))
            << qPrintable(path);
    }
    EXPECT_TRUE(files().contains("d.xmp"));
}

TEST_F(MetadataWriterTest, CopiesMetadataAndWritesAnXmpPacketUnchanged)
{
    // In names of output files, exiftool replaces codes such as %d and %f. Here they are ordinary
    // parts of a name.
    const QString from = picture("100%d.jpg", {"-IFD0:Make=Maker", "-XMP-dc:Title=Title"}),
                  to = picture("b.jpg");
    UnseenProgress progress;
    ASSERT_EQ(exifToolCopyMetaData(from, to, progress), 0);
    EXPECT_EQ(ExifTool::singleton().value(to, "IFD0:Make"), "Maker");
    writeFile(m_folder.filePath("50%f.xmp"), ExifTool::singleton().value(from, "XMP"));
    const QString other = picture("c.jpg");
    ASSERT_EQ(injectXMPDataToFile(m_folder.filePath("50%f.xmp"), other), 0);
    EXPECT_EQ(Cataloged(other).iptc.texts[IptcText::ObjectName], "Title");

    // The copy is cancelled before it starts. It has to return at once with this result and leave
    // no temporary file of exiftool behind.
    progress.cancel();
    EXPECT_EQ(exifToolCopyMetaData(from, other, progress), Result::Cancelled);
    EXPECT_FALSE(files().filter("_exiftool_tmp").size());
}
