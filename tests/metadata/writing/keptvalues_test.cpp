// Editing one field must not change anything else in the file.
#include "cataloged.h"
#include "core/base/parallel.h"
#include "metadata/readers/readers.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/metadatawriter.h"
#include "metadata/xmpsamples.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QPainter>
#include <QPdfWriter>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {
// One change together with the tags it may touch. Any other tag that differs afterwards is an
// unwanted change.
struct Edit {
    // For the fields this is the preset, which is also the key in shownValues().
    // OfDocumentsAndVideos uses that to find the value an edit should change, and drops edits
    // whose name is no such key.
    const char *name;
    MetadataChange change;
    QStringList tags; // exiftool's names for all places where programs keep this value
};

// A new keyword may appear in these lists as well, so the edits of keywords have to allow for
// them.
const QStringList copiesOfKeywords = {"XMP-lr:HierarchicalSubject", "XMP-digiKam:TagsList",
    "XMP-microsoft:LastKeywordXMP", "XMP-mediapro:CatalogSets", "XMP-acdsee:Categories", "IFD0:XPKeywords"};

// Makes at least one edit for each form of field handled below, then adds the values that are not
// in metadataFields(). Fields with a twin in IPTC get a second text in Japanese, because an old
// IPTC block may use an encoding without these letters.
std::vector<Edit> editsOfAllFields()
{
    using Form = MetadataField::Form;
    const QDateTime date({2021, 6, 1}, {10, 20, 30}, Qt::UTC);
    std::vector<Edit> edits;
    for (const MetadataField &field : metadataFields()) {
        // A field without a twin adds an empty string here, which matches no tag. The character
        // set is listed because new letters may require IPTC to declare another encoding.
        const QStringList tags = {
            field.exifToolTag, field.iptcTwin, field.exifTwin, "IPTC:CodedCharacterSet"};
        const bool isText =
            field.form == Form::Text || field.form == Form::LocalizedText || field.form == Form::FirstOfList;
        if (isText) {
            edits.push_back({field.preset, {.texts = {{field.code, "New text"}}}, tags});
            if (field.iptcTwin)
                edits.push_back({field.preset, {.texts = {{field.code, "新しい"}}}, tags});
        } else if (field.form == Form::Keywords) {
            edits.push_back({field.preset, {.keywords = {.add = {"word"}}}, tags + copiesOfKeywords});
            edits.push_back({field.preset, {.keywords = {.add = {"日本"}}}, tags + copiesOfKeywords});
        } else if (field.form == Form::People) {
            edits.push_back({field.preset, {.people = {.add = {"Bob"}}}, tags});
        } else if (field.form == Form::Annotations) {
            edits.push_back({field.preset, {.annotations = {{"Job", "7"}}}, tags});
        } else if (field.form == Form::Date) {
            edits.push_back({field.preset, {.dateCreated = date}, tags + QStringList{"IPTC:TimeCreated"}});
        }
    }
    edits.push_back({"rating", {.rating = 4}, {"XMP-xmp:Rating"}});
    edits.push_back({"label", {.label = "Red"}, {"XMP-xmp:Label", "XMP-digiKam:ColorLabel"}});
    edits.push_back({"albums", {.albums = {.add = {"Trips|Rome"}}}, {"XMP-expressionmedia:CatalogSets"}});
    // A keyword with levels also puts its single words into the flat lists, so these are allowed
    // to change in addition to the copies.
    edits.push_back({"levels", {.keywords = {.add = {"Places|Rome"}}},
        QStringList{"XMP-dc:Subject", "IPTC:Keywords"} + copiesOfKeywords});
    // Other dates may be copies of the capture date and then follow it, so all their tags are
    // allowed to change.
    edits.push_back({"capture date", {.captureDate = date},
        {"ExifIFD:DateTimeOriginal", "IFD0:DateTimeOriginal", "XMP-exif:DateTimeOriginal",
            "XMP-exif:DateTimeDigitized", "XMP-xmp:CreateDate", "XMP-photoshop:DateCreated",
            "IPTC:DateCreated", "IPTC:TimeCreated"}});
    edits.push_back({"software", {.exifTexts = {{ExifText::Software, "Ours"}}}, {"IFD0:Software"}});
    edits.push_back({"lens", {.lens = "50mm"}, {"ExifIFD:LensModel"}});
    edits.push_back({"position", {.position = ExifPosition{.latitude = 1, .longitude = 2}},
        {"GPS:GPSLatitude", "GPS:GPSLatitudeRef", "GPS:GPSLongitude", "GPS:GPSLongitudeRef",
            "XMP-exif:GPSLatitude", "XMP-exif:GPSLongitude"}});
    return edits;
}

// Every value that exiftool finds in a file and its sidecar, by group and tag. Some JPEG files have more IPTC
// or EXIF after the picture, where exiftool changes the same tags.
using Values = QMap<QString, QStringList>;

// Collects the values of the file and its sidecar under the same keys, so a value that disappears
// from one of them is noticed even if the other still has it. Without a sidecar the answer holds
// no JSON object, and the loop over its tags adds nothing.
Values valuesIn(const QString &path)
{
    // Removes the numbers that exiftool gives to repeated tags and blocks: "XMP-dc:Copy1:Subject"
    // becomes "XMP-dc:Subject", and "IPTC2:City" becomes "IPTC:City". Otherwise a value that only
    // moved to another block would count as a change.
    static const QRegularExpression numbering(":Copy\\d+|(?<=^IPTC)\\d+");
    Values values;
    for (const QString &file : {path, path + ".xmp"}) {
        // This charset is for IPTC that doesn't declare one.
        const QStringList question = {"-j", "-a", "-u", "-G1:4", "-b", "-charset", "iptc=UTF8"};
        const QByteArray json = ExifTool::singleton().ask(question, file).output;
        const QJsonObject tags = QJsonDocument::fromJson(json).array().at(0).toObject();
        for (auto tag = tags.begin(); tag != tags.end(); ++tag) {
            // The array around the value lets toJson() write any type, and keeps the number 5
            // distinct from the text "5".
            const auto value = QString::fromUtf8(QJsonDocument(QJsonArray{*tag}).toJson());
            values[tag.key().remove(numbering)].append(value);
        }
    }
    // An edit may change the order in which repeated tags are found. Sorting hides that, and
    // otherChanges() needs sorted lists for std::ranges::includes().
    for (QStringList &list : values)
        list.sort();
    return values;
}

// Tags from the file system, computed tags, and positions in the file.
bool mayChange(const QString &tag)
{
    // The endings cover tags such as "IFD1:ThumbnailOffset", which move whenever something before
    // them grows. "ExifIFD:OffsetTime" is a time zone and is still compared, since the word must
    // come last.
    static const QRegularExpression names(
        "^(SourceFile|System:.*|ExifTool:.*|Composite:.*|.*(Offset|Offsets|Start|Pointer|IPTCDigest))$");
    return names.match(tag).hasMatch();
}

// People replace a text in EXIF only if it is a copy of the one in the field.
QStringList placesOf(const Edit &edit, const Values &before)
{
    const auto isInExif = [](const QString &tag) { return tag.startsWith("IFD0:"); };
    // Looks for the value outside of IFD0. If a file has an artist in EXIF and none of the edit's
    // other tags, the artist is no copy, so its tag is taken off the list and must stay as it was.
    const bool isCopy = std::ranges::any_of(
        edit.tags, [&](const QString &tag) { return !isInExif(tag) && before.contains(tag); });
    QStringList places = edit.tags;
    if (!edit.change.texts.isEmpty() && !isCopy)
        places.removeIf(isInExif);
    return places;
}

// Valid EXIF needs these.
bool belongsToNewExif(const QString &tag)
{
    static const QStringList tags = {"File:ExifByteOrder", "IFD0:XResolution", "IFD0:YResolution",
        "IFD0:ResolutionUnit", "IFD0:YCbCrPositioning", "ExifIFD:ExifVersion",
        "ExifIFD:ComponentsConfiguration", "ExifIFD:FlashpixVersion", "ExifIFD:ColorSpace",
        "GPS:GPSVersionID"};
    return tags.contains(tag);
}

// Returns a readable line for each tag that differs without permission. An empty result means that
// the edit kept everything else.
std::vector<std::string> otherChanges(const Values &before, const Values &after, const QStringList &edited)
{
    std::vector<std::string> changes;
    const QStringList all = before.keys() + after.keys();
    // The set visits each tag once, including those that exist only before or only after the edit.
    for (const QString &tag : QSet<QString>(all.begin(), all.end())) {
        // A new EXIF block may add these values but not replace any: from nothing to 72 is
        // accepted, from 72 to 300 is reported.
        const bool isNewInExif = belongsToNewExif(tag) && std::ranges::includes(after[tag], before[tag]);
        if (before[tag] != after[tag] && !edited.contains(tag) && !mayChange(tag) && !isNewInExif)
            changes.push_back(
                (tag + ": " + before[tag].join(' ').left(80) + " -> " + after[tag].join(' ').left(80))
                    .toStdString());
    }
    return changes;
}

// Only where most programs look for IPTC, which "-fast2" does, too.
bool hasOtherTextInIptc(const QString &path, const MetadataField &field, const QString &text)
{
    const QStringList question = {"-b", "-fast2", '-' + QString(field.iptcTwin)};
    const QByteArray inIptc =
        field.iptcTwin ? ExifTool::singleton().ask(question, path).output : QByteArray();
    // No IPTC at all is fine, because a text that doesn't fit there is left out. A different text
    // is not, as other programs would go on showing it. Only the first line counts, which is the
    // first entry of a list.
    return !inIptc.isEmpty() && inIptc.split('\n').first() != text.toUtf8();
}

class KeptValuesTest : public testing::Test {
protected:
    // Applies the edits one after the other to a copy and compares the result with the values of
    // the original. The original never changes, so its values are read once and serve for all
    // rounds.
    void expectNothingElseChanges(const QString &file, const Values &before, const std::vector<Edit> &edits)
    {
        // Several threads come here at once. The atomic counter gives each copy a name of its own,
        // and the suffix stays the same as that of the original.
        const QString copy = m_folder.filePath(QString("%1.").arg(++m_copies) + QFileInfo(file).suffix());
        writeFile(copy, contentOf(file));
        // This fails without consequences if the original has no sidecar.
        QFile::copy(file + ".xmp", copy + ".xmp");
        QStringList tags;
        for (const Edit &edit : edits) {
            EXPECT_EQ(writeMetadata(copy, edit.change).error, 0) << qPrintable(file) << ": " << edit.name;
            tags += placesOf(edit, before);
        }
        EXPECT_THAT(otherChanges(before, valuesIn(copy), tags), testing::IsEmpty())
            << qPrintable(file) << ": " << edits.front().name;
        // Only the last edit is read back, because it is the one that no later edit of the round
        // can have changed.
        for (const auto &[code, text] : edits.back().change.texts.asKeyValueRange()) {
            const MetadataField &field = *metadataField(code);
            EXPECT_EQ(Cataloged(copy).text(field), text) << qPrintable(file) << ": " << edits.back().name;
            // With a sidecar, the IPTC in the picture may stay behind, so it is compared only if
            // there is none.
            EXPECT_FALSE(!QFile::exists(copy + ".xmp") && hasOtherTextInIptc(copy, field, text))
                << qPrintable(file) << ": " << edits.back().name;
        }
        QFile::remove(copy);
    }
    // Sets each field separately, then ten of them in a row.
    void editAll(const QStringList &files)
    {
        std::vector<std::vector<Edit>> rounds;
        for (const Edit &edit : editsOfAllFields())
            rounds.push_back({edit});
        std::vector<Edit> ten;
        // Picks ten edits at even distances. With 40 of them these would be numbers 0, 4, 8 and so
        // on up to 36. The round of ten is added only after the loop, so it doesn't count in
        // rounds.size().
        for (size_t i = 0; i < 10; ++i)
            ten.push_back(rounds[i * rounds.size() / 10].front());
        rounds.push_back(ten);
        std::vector<Values> before(size_t(files.size()));
        // Each thread fills its own element, so no lock is needed.
        runInParallel(before.size(), [&](size_t i) { before[i] = valuesIn(files[qsizetype(i)]); });
        std::atomic<size_t> next = 0;
        runInParallel(std::thread::hardware_concurrency(), [&](size_t) {
            // One number stands for a file and a round. With 41 rounds, 85 is round 3 of file 2,
            // since 85 = 2 * 41 + 3. Taking the next number from the shared counter keeps all
            // threads busy even if some files take longer.
            for (size_t i = next++; i < rounds.size() * before.size(); i = next++) {
                const size_t file = i / rounds.size();
                expectNothingElseChanges(files[qsizetype(file)], before[file], rounds[i % rounds.size()]);
            }
        });
    }

    std::atomic<int> m_copies = 0;
    QTemporaryDir m_folder;
};
}

// Photos with the values that other programs write: faces, keyword hierarchies, develop settings,
// translations, and IPTC without a declared encoding.
TEST_F(KeptValuesTest, OfSyntheticFiles)
{
    // Ann appears as a creator and in two kinds of face regions, and the place Rome in several
    // keyword lists. An edit that rebuilds one of them from another would lose details such as the
    // rotation or the rectangle.
    const QByteArray packet = xmpPacket(R"(
<dc:description><rdf:Alt><rdf:li xml:lang="x-default">Caption</rdf:li><rdf:li xml:lang="de-DE">Text</rdf:li></rdf:Alt>
</dc:description><dc:creator><rdf:Seq><rdf:li>Ann</rdf:li><rdf:li>Zoe</rdf:li></rdf:Seq></dc:creator>)"
        + xmpList("dc:subject", {"Rome", "Places"})
        + R"(<lr:hierarchicalSubject xmlns:lr="http://ns.adobe.com/lightroom/1.0/"><rdf:Bag>
<rdf:li>Places|Rome</rdf:li></rdf:Bag></lr:hierarchicalSubject>
<faces:Regions rdf:parseType="Resource"><faces:RegionList><rdf:Bag><rdf:li rdf:parseType="Resource">
<faces:Name>Ann</faces:Name><faces:Type>Face</faces:Type><faces:Rotation>0</faces:Rotation></rdf:li></rdf:Bag>
</faces:RegionList></faces:Regions>
<MP:RegionInfo xmlns:MP="http://ns.microsoft.com/photo/1.2/" xmlns:MPRI="http://ns.microsoft.com/photo/1.2/t/RegionInfo#"
 xmlns:MPReg="http://ns.microsoft.com/photo/1.2/t/Region#" rdf:parseType="Resource"><MPRI:Regions><rdf:Bag>
<rdf:li MPReg:PersonDisplayName="Ann" MPReg:Rectangle="0.25, 0.25, 0.5, 0.5"/></rdf:Bag></MPRI:Regions></MP:RegionInfo>
<digiKam:TagsList xmlns:digiKam="http://www.digikam.org/ns/1.0/"><rdf:Seq><rdf:li>Places/Rome</rdf:li></rdf:Seq>
</digiKam:TagsList>
<darktable:history xmlns:darktable="http://darktable.sf.net/"><rdf:Seq><rdf:li darktable:num="0"
 darktable:operation="flip" darktable:params="gz48eJxjZBgFowABWAbaAaNgwAEAEDgABg=="/></rdf:Seq></darktable:history>
<darktable:masks_history xmlns:darktable="http://darktable.sf.net/"><rdf:Seq/></darktable:masks_history>
<crs:Exposure2012>+0.50</crs:Exposure2012><crs:ToneCurve><rdf:Seq><rdf:li>0, 0</rdf:li></rdf:Seq></crs:ToneCurve>
<own:Field xmlns:own="http://example.com/own/">of a program that nobody knows</own:Field>)");
    writeFile(m_folder.filePath("packet.xmp"), packet);
    QStringList files;
    for (const char *name : {"a.jpg", "b.png", "c.tif", "d.webp", "e.jpg"}) {
        const QString path = m_folder.filePath(name);
        // The names consist of one letter, a dot and the format, so skipping two characters leaves
        // "jpg" or "png".
        writeFile(path, savedAs(quarteredPicture(16, 12), name + 2));
        setTags(path,
            {"-XMP<=" + m_folder.filePath("packet.xmp"), "-charset", "iptc=Cyrillic", "-IPTC:City=Москва",
                "-IPTC:Caption-Abstract=" + QString("Бабушка, Москва 1961. ").repeated(200),
                "-IPTC:Keywords=Москва", "-IPTC:Contact=Agency, tel 123", "-IPTC:Headline=Old",
                "-IFD0:Artist=Ann", "-IFD0:ImageDescription=Camera"});
        setTags(path, {"-IPTC:ApplicationRecordVersion="}); // some programs don't write it
        // The list is empty and belongs to another program. If exiftool had dropped it while
        // making the sample, the test could not notice that an edit drops it.
        EXPECT_TRUE(valuesIn(path).contains("XMP-darktable:Masks_history")) << name;
        files.append(path);
    }
    // Only e.jpg gets a sidecar, under the name that valuesIn() and the copies expect: the whole
    // file name with ".xmp" after it.
    writeFile(files.last() + ".xmp", packet);
    editAll(files);
}

// As cameras and older programs write them.
TEST_F(KeptValuesTest, OfFilesWithoutXmp)
{
    const QStringList exif = {"-IFD0:ImageDescription=Camera", "-IFD0:Artist=Ann", "-IFD0:Copyright=Mine"};
    // The last letter takes one byte in Latin and two in UTF-8, so a mistaken encoding changes the
    // value.
    const QString name = "Zoë";
    QStringList files;
    const auto add = [&](const QString &file, const QStringList &tags) {
        files << m_folder.filePath(file);
        writeFile(files.last(), savedAs(quarteredPicture(16, 12), QFileInfo(file).suffix().toLatin1()));
        setTags(files.last(), tags);
    };
    for (const char *file : {"exif.jpg", "exif.png", "exif.tif"})
        add(file, exif);
    for (const QString encoding : {"UTF8", "Latin"}) {
        QStringList tags = {"-charset", "iptc=" + encoding};
        for (const MetadataField &field : metadataFields()) {
            // A date field would not accept a name.
            if (field.iptcTwin && field.form != MetadataField::Form::Date)
                tags << '-' + QString(field.iptcTwin) + '=' + name;
        }
        add(encoding + ".jpg", tags);
    }
    editAll(files);
}

// What people see, by the presets of the fields.
static QMap<QString, QString> shownValues(const QString &path)
{
    const MetadataRecords found = readMetadata(path);
    QMap<QString, QString> values;
    for (const MetadataField &field : metadataFields()) {
        // A field is kept either among the details or in the IPTC record, never in both. The
        // record separates its entries with '\r', which becomes a line break for the comparisons
        // below.
        QString text = field.detail ? found.details.text(*field.detail) : QString();
        if (!field.detail)
            iptcGetText(found.iptc, IptcText::Code(field.code), &text);
        values.insert(field.preset, text.replace('\r', '\n'));
    }
    return values;
}

// Their own properties have the values that people see first, but edits go into a sidecar.
TEST_F(KeptValuesTest, OfDocumentsAndVideos)
{
    const QString pdf = m_folder.filePath("a.pdf");
    {
        // The PDF is complete only when the writer is destroyed, so that must happen before
        // exiftool opens it.
        QPdfWriter writer(pdf);
        QPainter(&writer).drawText(100, 100, "Invoice");
    }
    // Newer versions of Qt also write XMP, with an empty title.
    setTags(pdf, {"-XMP:all="});
    // With "^=" exiftool writes an empty title instead of deleting it. The empty title in XMP must
    // not hide "Bill".
    setTags(pdf,
        {"-XMP-dc:Title^=", "-PDF:Keywords=Invoice, 2020, Heating", "-PDF:Title=Bill", "-PDF:Author=Ann"});
    const QString film =
        madeByFfmpeg(m_folder.filePath("b.mov"), "-f lavfi -i color=size=32x32:duration=0.2 -c:v mpeg4");
    setTags(film, {"-Keys:Keywords=Invoice,2020,Heating", "-Keys:Title=Bill", "-Keys:Author=Ann"});
    const QString keywords = metadataField(IptcText::Keywords)->preset;
    for (const QString &file : {pdf, film}) {
        const QMap<QString, QString> before = shownValues(file);
        // The document has one text with commas, but people see three keywords. The edits below
        // start from these three.
        ASSERT_EQ(before[keywords], "Invoice\n2020\nHeating") << qPrintable(file);
        std::vector<Edit> edits = editsOfAllFields();
        // Leaves only the edits whose effect can be looked up by name in shownValues().
        std::erase_if(edits, [&](const Edit &edit) { return !before.contains(edit.name); });
        runInParallel(edits.size(), [&](size_t i) {
            const QString copy = m_folder.filePath(QString("%1.").arg(++m_copies) + QFileInfo(file).suffix());
            writeFile(copy, contentOf(file));
            ASSERT_EQ(writeMetadata(copy, edits[i].change).error, 0) << edits[i].name;
            QMap<QString, QString> now = shownValues(copy);
            EXPECT_NE(now[edits[i].name], before[edits[i].name]) << qPrintable(file) << ": " << edits[i].name;
            if (edits[i].name == keywords) {
                // The document's own keywords have to be carried over in their order, with the new
                // one after them.
                EXPECT_TRUE(now[keywords].startsWith(before[keywords] + '\n')) << qPrintable(now[keywords]);
            }
            // With the edited value put back, one comparison covers all other fields.
            now[edits[i].name] = before[edits[i].name];
            EXPECT_EQ(now, before) << qPrintable(file) << ": " << edits[i].name;
        });
        const ListChange rename = {.add = {"Heizung"}, .remove = {"Heating"}, .renames = true};
        ASSERT_EQ(writeMetadata(file, {.keywords = rename}).error, 0);
        EXPECT_EQ(shownValues(file)[keywords], "Invoice\n2020\nHeizung") << qPrintable(file);
        // An empty list that replaces everything removes all keywords. Those in the document's own
        // properties must not show up again.
        ASSERT_EQ(writeMetadata(file, {.keywords = {.replaces = true}}).error, 0);
        EXPECT_EQ(shownValues(file)[keywords], "") << qPrintable(file);
    }
}

TEST_F(KeptValuesTest, OfRealFiles)
{
    const QDir folder(qEnvironmentVariable("TAVROLIND_SAMPLES"));
    // Without the variable, QDir would stand for the current folder, which exists, so both
    // conditions are needed.
    if (!qEnvironmentVariableIsSet("TAVROLIND_SAMPLES") || !folder.exists())
        GTEST_SKIP() << "TAVROLIND_SAMPLES names no folder";
    QStringList files;
    for (const QFileInfo &file :
        folder.entryInfoList({"*.jpg", "*.jps", "*.tif", "*.psd", "*.png", "*.webp"}))
        files.append(file.filePath());
    editAll(files);
}
