/*
 * Edits the metadata of freshly made media files and of a catalog of their folder, then checks
 * what undo, redo and later updates leave in both places. A typical test writes files with the
 * workbench, sets tags with ExifTool, makes the catalog, applies an ItemChange through the fixture
 * and compares the items with the files. Edits with ExifTool between these steps stand for other
 * programs: an untouched file can get its former contents back, but after such an edit the undo
 * has to take back single values. Other tests start from a catalog that deliberately differs from
 * its files, as after an import or a change made only in the catalog. Undo steps collect in one
 * UndoManager for the whole process, so the order of changes, updates and undos matters.
 */
#include "catalog/changes/itemchange.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/knowntexts.h"
#include "catalog/records/metadatafields.h"
#include "cataloging/modelservices.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/undo.h"
#include "core/text/common.texts.h"
#include "metadata/tags/exiftool.h"
#include "metadata/writing/metadatawriter.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QCryptographicHash>
#include <QDir>

// Undoes changes to real files in a real catalog.
namespace {
// A test first writes its files, then assigns catalog, and only then calls items(), change() or
// makeImported(), since these three go through that member.
class Undoing : public testing::Test {
protected:
    // The undo manager is a singleton and outlives the test. Without this, steps that refer to
    // this test's files and catalog would still be on the stack when the next test calls undo().
    ~Undoing() override { UndoManager::singleton().removeAllActions(qApp); }

    // Everything in the files and the catalog, except the dates of changes.
    QStringList everything() const
    {
        // Flattens the state into one list of strings so that a single comparison covers it and a
        // failure prints the entries. The order of files and items counts too.
        QStringList all;
        // Hidden files are included, so a stray file that an undo leaves behind also makes the
        // lists differ.
        for (const QString &name : QDir(bench.path()).entryList(QDir::Files | QDir::Hidden))
            all << name + ' '
                    + QCryptographicHash::hash(contentOf(bench.path(name)), QCryptographicHash::Md5).toHex();
        for (const ItemRef &item : items()) {
            // The fixed words such as "keywords" and "paths" separate lists of varying length.
            // Without them, a word that moved from the end of one list to the start of the next
            // would give the same result.
            all << item->name() << QString::number(item->rating())
                << QString::number(item->currentLabelIndex()) << item->comment()
                << item->iptcStringForType(IptcText::Caption) << item->iptcStringForType(IptcText::City)
                << "keywords" << item->iptcKeywords() << "paths" << item->xmpHierarchicalKeywordList()
                << "people" << item->xmpPersonsArray() << "tags" << item->finderTags()
                << item->EXIFCrDate().toString() << item->iptcDate().toString() << item->GPSValueString()
                << QString::number(item->size().value_or(0)) << QString::number(item->mediaWidth())
                << item->exifTag(ExifText::UserComment);
        }
        return all;
    }
    // Looks the items up again on each call, because an update can replace them and their IDs.
    // Callers that hold an item across an update would look at the former one.
    ItemList items() const { return VextalItem::itemWithCatalog(catalog->id())->allFiles(); }
    // Applies the same change to each item in the catalog, as one step for undo(). Tests that want
    // to edit a single photo call changeItem() instead.
    bool change(const ItemChange &change, ChangeWhere where = ChangeWhere::FileAndCatalog) const
    {
        return changeItems(
            items(), {Text::Rating, Text::Rating, where}, [&](const VextalItem &) { return change; });
    }
    // As if the catalog had been made from the list of another program.
    void makeImported() const
    {
        // Clears the two traces of an earlier update, the version in the block and the stored
        // settings, but leaves the items alone. Returns 0 because editFields() is expected to pass
        // on success as 0.
        const auto forgetUpdate = [](dbmemCatBlock &block, CatalogFields &fields) {
            block.mLastUpdatedVersionInfo = 0;
            fields.remove(CatalogField::Settings);
            return 0;
        };
        EXPECT_EQ(catalog->editFields(forgetUpdate), 0);
    }
    void undo() const { UndoManager::singleton().undo(); }
    void redo() const { UndoManager::singleton().redo(); }

    // Members are destroyed in reverse order, so the catalog reference goes first, then the
    // services, and the workbench with its folder last.
    Workbench bench;
    const ModelServices services;
    CatalogRef catalog;
};

// Lets a table of cases set just the fields it needs, including nested ones such as
// change.tags.add, and leaves the others at their defaults.
ItemChange with(const std::function<void(ItemChange &)> &set)
{
    ItemChange change;
    set(change);
    return change;
}
}

// Runs each case as change, two updates, undo, redo and undo, and compares complete states each
// time. The cases share one catalog, so each has to end in the state in which it began.
TEST_F(Undoing, RestoresFilesAndCatalogCompletelyEvenAfterAnUpdate)
{
    // One photo starts without tags and the other with many, so an undo has to remove values from
    // the first and bring former values back to the second in the same step.
    bench.write("plain.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    bench.write("rich.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    // Writes similar facts into EXIF, IPTC and XMP, because a change may touch several of these
    // blocks and the checksum of the file reveals if one of them isn't restored.
    ASSERT_EQ(
        ExifTool::singleton()
            .ask({"-overwrite_original", "-IPTC:Keywords=old", "-XMP-dc:Subject=old", "-XMP-dc:Subject=Rome",
                     "-IPTC:Caption-Abstract=Old", "-XMP-lr:HierarchicalSubject=Italy|Rome",
                     "-XMP-xmp:Rating=2", "-IFD0:ImageDescription=Old", "-GPS:GPSLatitude=48.5",
                     "-GPS:GPSLatitudeRef=N", "-GPS:GPSLongitude=11", "-GPS:GPSLongitudeRef=E",
                     "-GPS:GPSDateStamp=2020:01:02", "-ExifIFD:DateTimeOriginal=2020:01:02 03:04:05",
                     "-IFD0:Orientation#=6", "-XMP-iptcExt:PersonInImage=Bo", "-ExifIFD:UserComment=Old"},
                bench.path("rich.jpg"))
            .status,
        0);
    catalog = bench.catalog();
    const struct {
        const char *name;
        ItemChange change;
        ChangeWhere where = ChangeWhere::FileAndCatalog;
    } cases[] = {
        {"Rating", with([](ItemChange &change) { change.rating = 5; })},
        {"Caption", with([](ItemChange &change) {
             change.texts = {{IptcText::Caption, "Neu 日本"}};
         })},
        {"Keywords", with([](ItemChange &change) {
             // "Rome" is new to plain.jpg but already in the XMP keywords of rich.jpg, and "old"
             // is only in rich.jpg. So the undo differs per photo: it takes "Rome" from one and
             // leaves it in the other.
             change.keywords = {.add = {"Places|Oslo", "Rome"}, .remove = {"old"}};
         })},
        {"People", with([](ItemChange &change) { change.people = {.replaces = true, .add = {"Ann"}}; })},
        {"Tags", with([](ItemChange &change) { change.tags.add = {"red"}; })},
        {"Comment", with([](ItemChange &change) { change.comment = "Mine"; })},
        {"Label", with([](ItemChange &change) { change.labelIndex = 3; })},
        {"Rotation", with([](ItemChange &change) { change.turn = Turn::Left; })},
        {"GPS Position", with([](ItemChange &change) {
             change.position = ExifPosition{41.5, -12.25};
         })},
        {"GPS Position", with([](ItemChange &change) { change.removesPosition = true; })},
        {"Capture Date",
            with([](ItemChange &change) { change.captureDate = civilDateTime(2021, 2, 3, 4, 5, 6); })},
        {"Metadata", changeOfPreset("<xmpCity>Bergen</xmpCity><xmpKeywords>sea, ice</xmpKeywords>")},
        {"Keywords", with([](ItemChange &change) { change.keywords.remove = {"old"}; }),
            ChangeWhere::CatalogOnly},
    };
    for (const auto &test : cases) {
        const QStringList before = everything();
        // Stops at the first case that can't be applied, as the later ones would start from an
        // unknown state.
        ASSERT_TRUE(change(test.change, test.where)) << test.name;
        const QStringList changed = everything();
        // Guards against a change without effect, for which the comparisons after undo and redo
        // would prove nothing.
        ASSERT_NE(changed, before) << test.name;
        // Only the start is compared, so the undo name may go on after the kind of change.
        EXPECT_TRUE(UndoManager::singleton().undoName().startsWith(test.name))
            << UndoManager::singleton().undoName().toStdString();
        bench.write("a new one.txt"); // so that the update changes the IDs
        ASSERT_EQ(bench.update(catalog).result, 0);
        // The extra file has to go again before the comparison, as everything() lists files and
        // items. The second update then drops its item, but the photos keep the IDs they were
        // given in between.
        QFile::remove(bench.path("a new one.txt"));
        ASSERT_EQ(bench.update(catalog).result, 0);
        undo();
        EXPECT_EQ(everything(), before) << test.name;
        // An undo that restored the state but lost its counterpart would pass the comparison
        // above, so this is checked on its own.
        EXPECT_TRUE(UndoManager::singleton().canRedo()) << test.name;
        redo();
        EXPECT_EQ(everything(), changed) << test.name;
        // Checks that an undo also works after a redo, and hands the original state to the next
        // case.
        undo();
        EXPECT_EQ(everything(), before) << test.name;
    }
    // An alert would mean that some step skipped a photo or failed, even if the states happened to
    // match.
    EXPECT_TRUE(bench.alerts.isEmpty());
}

// While reading a photo with XMP, the toolkit takes the capture date for a missing date created.
TEST_F(Undoing, ACorrectedCaptureDateRestoresTheDateCreatedToo)
{
    // The files get 12:30:15, but the dates expected from iptcDate() are at 12:30:00, so the
    // comparisons are exact to the minute. The corrected date is 12:30 on the 18th.
    const QDateTime taken = civilDateTime(2020, 5, 17, 12, 30), corrected = taken.addDays(1);
    // The first photo has XMP but no date created, so its date in the catalog comes from EXIF. The
    // second already has the date that the correction will set, so a correct undo changes nothing
    // there.
    const struct {
        const char *name, *tag;
        QDateTime before;
    } photos[] = {
        {"from EXIF.jpg", "-XMP-dc:Title=x", taken},
        {"was right.jpg", "-XMP-photoshop:DateCreated=2020:05:18 12:30:00", corrected},
    };
    for (const auto &[name, tag, before] : photos) {
        bench.write(name, savedAs(quarteredPicture(32, 24), "jpg"));
        const QStringList tags = {
            "-overwrite_original", "-ExifIFD:DateTimeOriginal=2020:05:17 12:30:15", tag};
        ASSERT_EQ(ExifTool::singleton().ask(tags, bench.path(name)).status, 0);
    }
    catalog = bench.catalog();
    const auto expectDates = [&](bool isCorrected) {
        for (const ItemRef &item : items()) {
            // Finds the expected date by name, so the order of the items doesn't matter.
            const QDateTime before = item->name() == photos[0].name ? photos[0].before : photos[1].before;
            EXPECT_EQ(item->iptcDate(), isCorrected ? corrected : before) << item->name().toStdString();
        }
    };
    expectDates(false);
    // The seconds match those of the files: 12:30:15 on the 17th becomes 12:30:15 on the 18th.
    // Afterwards both photos show the same date created, so the undo has to know the former one of
    // each photo.
    ASSERT_TRUE(change(with([&](ItemChange &change) { change.captureDate = corrected.addSecs(15); })));
    expectDates(true);
    undo();
    expectDates(false);
    redo();
    expectDates(true);
    const QString fromExif = bench.path(photos[0].name), wasRight = bench.path(photos[1].name);
    for (const QString &photo : {fromExif, wasRight}) // after this edit, Undo can't restore the whole file
        ASSERT_EQ(ExifTool::singleton().ask({"-overwrite_original", "-XMP-dc:Title=y"}, photo).status, 0);
    undo();
    expectDates(false);
    EXPECT_EQ(ExifTool::singleton().value(fromExif, "ExifIFD:DateTimeOriginal"), "2020:05:17 12:30:15");
    // The date created has to be absent again, not set to the 17th. The catalog can't reveal the
    // difference, because it would show the 17th in both cases.
    EXPECT_EQ(ExifTool::singleton().value(fromExif, "XMP-photoshop:DateCreated"), "");
    EXPECT_EQ(ExifTool::singleton().value(wasRight, "XMP-photoshop:DateCreated"), "2020:05:18 12:30:00");
}

// Face regions are stored apart from the list of people, in two different formats, and a rename
// has to reach both and be reversible in both.
TEST_F(Undoing, FacesFollowTheNamesOfPeople)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    // A fatal assertion only works in a function that returns void, and it ends only this lambda,
    // not the test.
    const auto edit = [&](const QStringList &tags) {
        ASSERT_EQ(ExifTool::singleton().ask(QStringList("-overwrite_original") + tags, photo).status, 0);
    };
    const char *const lists[] = {"XMP-mwg-rs:RegionName", "XMP-MP:RegionPersonDisplayName"};
    // Assigning to a list tag several times in one command adds one entry each, which gives the
    // faces Bo, Ann and Bo. The repeated name shows whether a rename reaches each matching face.
    for (const QString tag : lists)
        edit({'-' + tag + "=Bo", '-' + tag + "=Ann", '-' + tag + "=Bo"});
    catalog = bench.catalog();
    const auto expectFaces = [&](const char *names) {
        for (const char *tag : lists)
            EXPECT_EQ(ExifTool::singleton().value(photo, tag), names) << tag;
    };
    const auto rename = [&](const QString &from, const QString &to) {
        ASSERT_TRUE(change({{.people = {.add = {to}, .remove = {from}, .renames = true}}}));
    };
    // Both faces named Bo change and Ann between them stays, so the positions are kept.
    rename("Bo", "Bo Lee");
    expectFaces("Bo Lee\nAnn\nBo Lee");
    edit({"-XMP-photoshop:City=Oslo"}); // so that Undo can't restore the whole file
    undo();
    expectFaces("Bo\nAnn\nBo");
    // Merges two people. The result has Ann three times, so the names alone no longer tell that
    // the first and third face were Bo. This time no other program edits the file before the undo.
    rename("Bo", "Ann");
    expectFaces("Ann\nAnn\nAnn");
    undo();
    expectFaces("Bo\nAnn\nBo");
}

// Calls writeMetadata() directly, without catalog or undo manager, and passes the remembered files
// of one call to the next to undo and redo.
TEST_F(Undoing, RestoresEveryKindOfFileAndRemovesANewSidecar)
{
    // The suffix of each name also chooses the format of the picture, for example "tif" for a.tif.
    for (const char *name : {"a.tif", "b.png", "c.webp", "d.bmp"})
        bench.write(name, savedAs(quarteredPicture(200, 150), qPrintable(QFileInfo(name).suffix())));
    madeByFfmpeg(bench.path("e.mp4"), "-f lavfi -i testsrc=size=64x48:duration=1");
    madeByFfmpeg(bench.path("f.wav"), "-f lavfi -i sine=duration=1");
    // Maps names to contents, so a new sidecar shows up as an extra key and a changed file as a
    // different value.
    const auto files = [&] {
        QMap<QString, QByteArray> files;
        for (const QString &name : QDir(bench.path()).entryList(QDir::Files | QDir::Hidden))
            files.insert(name, contentOf(bench.path(name)));
        return files;
    };
    // Taken once for all rounds, so each round has to leave the whole folder as it found it.
    const QMap<QString, QByteArray> before = files();
    for (const QString &name : before.keys()) {
        // isRemembered goes with the use of formerFiles below: what this call returns there is
        // what the undo needs.
        const MetadataChange change = {
            .texts = {{IptcText::Caption, "New"}}, .rating = 3, .isRemembered = true};
        const MetadataWritten written = writeMetadata(bench.path(name), change);
        ASSERT_EQ(written.error, 0) << name.toStdString();
        const QMap<QString, QByteArray> changed = files();
        EXPECT_NE(changed, before) << name.toStdString();

        // Pairs the change with the files as they were before it. The undo needs both, the files
        // to restore and the change to know what it takes back.
        TakenBack taken = {std::make_shared<MetadataChange>(change), written.formerFiles};
        // This change is remembered as well, because the files it replaces are needed for the redo
        // below.
        MetadataChange back = {.rating = 0, .isRemembered = true};
        back.takesBack = std::make_shared<TakenBack>(taken);
        const MetadataWritten undone = writeMetadata(bench.path(name), back);
        EXPECT_EQ(undone.error, 0) << name.toStdString();
        EXPECT_EQ(files(), before) << name.toStdString();
        // The redo is the same call with other files: those the undo has just replaced, which are
        // the changed ones. Although the change still says rating 0, the result has to equal the
        // state with rating 3, so the remembered files decide.
        taken.files = undone.formerFiles;
        back.takesBack = std::make_shared<TakenBack>(taken);
        EXPECT_EQ(writeMetadata(bench.path(name), back).error, 0) << name.toStdString();
        EXPECT_EQ(files(), changed) << name.toStdString();
        taken.files = written.formerFiles;
        // The redo left the folder changed, so this puts it back for the next round: files that
        // existed before get their old contents, new ones such as a sidecar are deleted. The cast
        // to void gives both branches of the conditional the same type.
        for (const QString &changedName : changed.keys())
            if (changed[changedName] != before.value(changedName))
                before.contains(changedName) ? writeFile(bench.path(changedName), before[changedName])
                                             : (void)QFile::remove(bench.path(changedName));
    }
}

// From the file's date, each undo step can tell that the file hasn't changed since, even much later.
TEST_F(Undoing, RestoresDatesSoThatEarlierEditsCanBeUndoneToo)
{
    bench.write("photo.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    bench.write("with a sidecar.bmp", savedAs(quarteredPicture(32, 24), "bmp"));
    catalog = bench.catalog();
    // Includes the modification time to the millisecond, so equal contents with a new date don't
    // count as restored.
    const auto files = [&] {
        QStringList files;
        for (const QFileInfo &file : QDir(bench.path()).entryInfoList(QDir::Files | QDir::Hidden))
            files << file.fileName() + file.lastModified().toString(" HH:mm:ss.zzz ")
                    + contentOf(file.filePath()).toHex();
        return files;
    };
    const QStringList before = files();
    // Two edits are stacked, from the start to rated and on to described. The first undo has to
    // bring back the exact dates of the rated state, or the second one would take its files for
    // foreign ones.
    ASSERT_TRUE(change(with([](ItemChange &change) { change.rating = 5; })));
    const QStringList rated = files();
    ASSERT_TRUE(change(with([](ItemChange &change) { change.keywords.add = {"sea"}; })));
    const QStringList described = files();
    ASSERT_NE(described, rated);
    undo();
    EXPECT_EQ(files(), rated);
    undo();
    EXPECT_EQ(files(), before);
    // The same holds in the other direction: the second redo starts from files that the first one
    // has restored.
    redo();
    EXPECT_EQ(files(), rated);
    redo();
    EXPECT_EQ(files(), described);
}

TEST_F(Undoing, LeavesARatingThatAnotherComputerWroteAMomentLater)
{
    for (const char *name : {"theirs.jpg", "on a memory card.jpg"})
        bench.write(name, savedAs(quarteredPicture(32, 24), "jpg"));
    catalog = bench.catalog();
    const QByteArray before = contentOf(bench.path("on a memory card.jpg"));
    ASSERT_TRUE(change(with([](ItemChange &change) { change.rating = 3; })));
    const QString theirs = bench.path("theirs.jpg"), rounded = bench.path("on a memory card.jpg");
    // Ratings 3 and 5 both take one character, so the size of the file stays the same and can't
    // reveal that somebody else wrote it. The assertion after the next write makes sure that the
    // test really covers this.
    const qint64 size = QFileInfo(theirs).size();
    // Writes behind the back of the catalog and the undo manager, as another computer would.
    ASSERT_EQ(writeMetadata(theirs, {.rating = 5}).error, 0);
    ASSERT_EQ(QFileInfo(theirs).size(), size);
    platform::FileId file;
    ASSERT_EQ(platform::fileId(rounded.toUtf8(), &file), 0);
    // Rounds the date down to a multiple of 2'000'000'000, for example from 5'300'000'000 to
    // 4'000'000'000, while the contents stay as they were. The undo has to accept such a date as
    // its own file's.
    ASSERT_EQ(
        platform::setModificationDate(rounded.toUtf8(), file.modified - file.modified % 2'000'000'000), 0);
    undo();
    // The two photos need opposite decisions: the foreign rating stays, but the photo whose date
    // was merely rounded gets its former contents back, byte for byte.
    EXPECT_EQ(ExifTool::singleton().value(theirs, "XMP-xmp:Rating"), "5");
    EXPECT_EQ(contentOf(rounded), before);
}

// Each of the four photos gets the same caption and then a different fate, so a single undo has to
// decide separately for each.
TEST_F(Undoing, SkipsDeletedAndChangedFilesAndKeepsValuesFromOtherPrograms)
{
    for (const char *name : {"changed.jpg", "gone.jpg", "more.jpg", "same.jpg"})
        bench.write(name, savedAs(quarteredPicture(32, 24), "jpg"));
    catalog = bench.catalog();
    ASSERT_TRUE(change(with([](ItemChange &change) { change.texts = {{IptcText::Caption, "Mine"}}; })));
    const auto caption = [&](const char *name) {
        return ExifTool::singleton().value(bench.path(name), "XMP-dc:Description").toStdString();
    };
    const auto edit = [&](const char *name, const QString &value) {
        ASSERT_EQ(ExifTool::singleton().ask({"-overwrite_original", value}, bench.path(name)).status, 0);
    };
    // Here the changed value itself was overwritten, so the undo must leave it. In more.jpg the
    // edit concerns another field, so the caption can be taken back while the city stays.
    edit("changed.jpg", "-XMP-dc:Description=Theirs");
    edit("more.jpg", "-XMP-photoshop:City=Oslo");
    ASSERT_TRUE(QFile::remove(bench.path("gone.jpg")));
    ASSERT_EQ(bench.update(catalog).result, 0);
    undo();
    // Lets pending events run before the alerts are counted.
    QCoreApplication::processEvents();
    EXPECT_EQ(caption("changed.jpg"), "Theirs");
    EXPECT_EQ(caption("more.jpg"), "");
    EXPECT_EQ(ExifTool::singleton().value(bench.path("more.jpg"), "XMP-photoshop:City"), "Oslo");
    EXPECT_EQ(caption("same.jpg"), "");
    EXPECT_FALSE(QFile::exists(bench.path("gone.jpg")));
    // One alert covers the whole undo and gives the number of photos left out: changed.jpg and
    // gone.jpg make 2, as more.jpg and same.jpg were undone.
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts.first().message.contains('2')) << bench.alerts.first().message.toStdString();
}

// Follows three lists, keywords, people and custom fields, through additions from both sides and
// requires that the catalog and the file agree after each step.
TEST_F(Undoing, AndRedoingShowEntriesThatOtherProgramsHaveAdded)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    const auto addFromOutside = [&](const QString &word) {
        const QStringList tags = {"-overwrite_original", "-XMP-dc:Subject+=" + word,
            "-XMP-iptcExt:PersonInImage+=" + word, "-XMP-expressionmedia:UserFields+=" + word + "=x"};
        ASSERT_EQ(ExifTool::singleton().ask(tags, photo).status, 0);
    };
    const auto expectEntries = [&](const QString &words) {
        const ItemRef item = items().first();
        EXPECT_EQ(item->iptcKeywords().join(", "), words);
        EXPECT_EQ(item->xmpPersonsArray().join(", "), words);
        // Derives the custom fields from the same words: "first, second" becomes "first=x\nsecond"
        // by the replacement and "first=x\nsecond=x" with the suffix. The copy is needed because
        // replace() works in place.
        EXPECT_EQ(
            item->iptcStringForType(IptcText::CustomFields), QString(words).replace(", ", "=x\n") + "=x");
        EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject").replace('\n', ", "), words);
    };
    addFromOutside("first");
    catalog = bench.catalog();
    // Comes after the catalog was made and without an update, so the catalog doesn't know this
    // word when the change begins. The change has to take it over from the file.
    addFromOutside("second");
    ASSERT_TRUE(change(with([](ItemChange &change) {
        change.keywords.add = change.people.add = {"mine"};
        // Has the value "x", like the entries from outside, so that expectEntries() can build all
        // custom fields alike.
        change.annotations = {{"mine", "x"}};
    })));
    expectEntries("first, second, mine");
    undo();
    expectEntries("first, second");
    redo();
    expectEntries("first, second, mine");
    addFromOutside("third");
    undo();
    // No update has run since "third" was added, so the undo itself has to read the file, drop
    // "mine" and show the new word.
    expectEntries("first, second, third");
    ASSERT_EQ(bench.update(catalog).result, 0);
    redo();
    // The redo puts "mine" back where it was, before "third", and not at the end.
    expectEntries("first, second, mine, third");
    ASSERT_EQ(bench.update(catalog).result, 0);
    expectEntries("first, second, mine, third");
}

// Each case changes the lists, lets another program edit the file and then compares both the
// catalog and the file after the undo. Words from the other program have to stay, and only the
// effect of the change may go.
TEST_F(Undoing, ReversesOnlyWhatWasDoneToListsIfAnotherProgramHasChangedTheFile)
{
    const QString start = "Subject=lake, shore; HierarchicalSubject=lake, lake|shore; PersonInImage=Ann";
    const QString plain = "Subject=lake, sea; HierarchicalSubject=; PersonInImage=Ann";
    // The states are strings of the form "Tag=a, b; Tag=c", which serve both as input for ExifTool
    // and as expected results.
    const struct {
        QString before;
        ItemChange change;
        QString added; // by another program, after the change
        QString after;
        ChangeWhere where = ChangeWhere::FileAndCatalog;
        // Defaults to the result in the catalog, which works because "after" is declared earlier.
        // Only the last case gives its own value: its change never reached the file, where Ann
        // keeps her place before "wind", while in the catalog she returns after it.
        QString inFile = after; // perhaps in another order
    } cases[] = {
        {start, {{.keywords = {.remove = {"lake"}}}}, "wind",
            "Subject=lake, shore, wind; HierarchicalSubject=lake, wind, lake|shore; PersonInImage=Ann, wind"},
        {start,
            {{.keywords = {.add = {"see", "see|shore"}, .remove = {"lake", "lake|shore"}, .renames = true}}},
            "", start},
        {start, {{.keywords = {true, {"new|one"}}, .people = {true, {"Bo"}}}}, "wind",
            "Subject=lake, shore, wind; HierarchicalSubject=lake, wind, lake|shore; PersonInImage=wind, Ann"},
        {start, {{.keywords = {.add = {"lake"}}, .people = {.add = {"ann", "Bo"}}}}, "", start},
        // The first keyword with levels has brought the others along. They must stay beside "wind".
        {plain, {{.keywords = {.add = {"lake|isle"}}}}, "wind",
            "Subject=lake, sea, wind; HierarchicalSubject=lake, sea, wind; PersonInImage=Ann, wind"},
        {start, {{.keywords = {.remove = {"shore"}}, .people = {.remove = {"Ann"}}}}, "wind",
            "Subject=lake, shore, wind; HierarchicalSubject=lake, lake|shore, wind; PersonInImage=wind, Ann",
            ChangeWhere::CatalogOnly,
            "Subject=lake, shore, wind; HierarchicalSubject=lake, lake|shore, wind; PersonInImage=Ann, wind"},
    };
    const QString photo = bench.path("a.jpg");
    const auto edit = [&](const QStringList &tags) {
        ASSERT_EQ(ExifTool::singleton().ask(QStringList("-overwrite_original") + tags, photo).status, 0);
    };
    for (const auto &test : cases) {
        bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
        // The separator makes ExifTool split "lake, shore" into two entries instead of storing one
        // word with a comma.
        QStringList tags = {"-sep", ", "};
        for (const QString &list : test.before.split("; "))
            tags << "-XMP:" + list;
        edit(tags);
        catalog = bench.catalog();
        ASSERT_TRUE(change(test.change, test.where));
        // Also done when no word is added, so that no case can pass just by getting the former
        // file back.
        edit({"-XMP-photoshop:City=Oslo"});
        // The word goes to the end of each list. Where Ann was replaced by Bo, the people are then
        // "Bo, wind", and the undo makes them "wind, Ann".
        if (!test.added.isEmpty())
            edit({"-XMP:Subject+=" + test.added, "-XMP:HierarchicalSubject+=" + test.added,
                "-XMP:PersonInImage+=" + test.added});
        ASSERT_EQ(bench.update(catalog).result, 0);
        // May remove only what the change really added. Where "lake" was added to a list that
        // already had it, it must stay, while Bo, who was new, goes.
        undo();
        const ItemRef item = items().first();
        const QString inCatalog = "Subject=" + item->iptcKeywords().join(", ")
            + "; HierarchicalSubject=" + item->xmpHierarchicalKeywordList().join(", ")
            + "; PersonInImage=" + item->xmpPersonsArray().join(", ");
        EXPECT_EQ(inCatalog, test.after);
        QStringList inFile;
        for (const QString tag : {"Subject", "HierarchicalSubject", "PersonInImage"})
            inFile << tag + '=' + ExifTool::singleton().value(photo, "XMP:" + tag).replace('\n', ", ");
        EXPECT_EQ(inFile.join("; "), test.inFile);
    }
    EXPECT_TRUE(bench.alerts.isEmpty());
}

// Photos can have the same kind of words in many tags with different contents. An undo must give
// each tag its own former list instead of writing one common list into all of them.
TEST_F(Undoing, GivesEachListOfWordsBackEvenIfAnotherProgramHasChangedTheFile)
{
    // No two of the keyword tags agree in words, order and notation, so a list that is restored
    // from the wrong tag shows up.
    const QStringList different = {"-XMP-dc:Subject=sea, lake", "-XMP-lr:HierarchicalSubject=sea, lake",
        "-IPTC:Keywords=wind, lake, shore", "-IFD0:XPKeywords=shore;sea",
        "-XMP-digiKam:TagsList=Places/wind, lake, sea", "-XMP-microsoft:LastKeywordXMP=shore, sea",
        "-XMP-mediapro:CatalogSets=Album, wind", "-IPTC:Contact=Bo, Ann", "-XMP-iptcExt:PersonInImage=Bo",
        "-XMP-MP:RegionPersonDisplayName=Ann"};
    // Here the tags agree, so it would be easy to miss that each still has to be restored,
    // including the one that wraps its word in XML.
    const QStringList equal = {"-XMP-dc:Subject=lake", "-IPTC:Keywords=lake", "-IFD0:XPKeywords=lake",
        "-XMP-digiKam:TagsList=lake",
        "-XMP-acdsee:Categories=<Categories><Category Assigned=\"1\">lake"
        "</Category></Categories>"};
    // With the last keyword removed from its only tag, the undo has to recreate that tag, and no
    // XMP keywords may appear beside it.
    const QStringList onlyIptc = {"-IPTC:Keywords=lake"};
    const struct {
        QStringList before;
        ItemChange change;
    } cases[] = {
        {different, {{.keywords = {.add = {"wind", "shore"}}}}},
        {different, {{.keywords = {.remove = {"sea", "lake"}}}}},
        {different, {{.keywords = {.add = {"wind"}, .remove = {"lake"}, .renames = true}}}},
        {different, {{.people = {.add = {"Ann"}}}}},
        {equal, {{.keywords = {.add = {"sea"}}}}},
        {equal, {{.keywords = {.remove = {"lake"}}}}},
        {onlyIptc, {{.keywords = {.remove = {"lake"}}}}},
    };
    const QString photo = bench.path("a.jpg");
    const auto ask = [&](const QStringList &options) {
        // Returns the output, and fatal assertions aren't possible in a lambda with a result, so a
        // failure is only recorded here.
        const ExifTool::Answer answer = ExifTool::singleton().ask(options, photo);
        EXPECT_EQ(answer.status, 0);
        return answer.output.toStdString();
    };
    // Prints the tags with their groups, so a word that moved from one tag to another changes the
    // text. The city isn't among them, so the edits from elsewhere don't disturb the comparison.
    const auto lists = [&] {
        return ask({"-a", "-G1", "-s", "-sep", ", ", "-XMP-dc:all", "-XMP-lr:all", "-IPTC:Keywords",
            "-IPTC:Contact", "-IFD0:XPKeywords", "-XMP-digiKam:all", "-XMP-microsoft:all",
            "-XMP-mediapro:all", "-XMP-acdsee:all", "-XMP-iptcExt:all", "-XMP-MP:all"});
    };
    // Takes a different city each time, so that the file really changes again with each call.
    const auto editElsewhere = [&](const char *city) {
        ask({"-overwrite_original", QString("-XMP-photoshop:City=") + city});
    };
    for (const auto &test : cases) {
        bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
        ask(QStringList{"-overwrite_original", "-sep", ", "} + test.before);
        catalog = bench.catalog();
        const std::string before = lists();
        ASSERT_TRUE(change(test.change));
        const std::string changed = lists();
        ASSERT_NE(changed, before);
        // From here on, undo and redo each have to cope with a foreign edit right before them, and
        // also with following each other directly. The lists have to be exactly the same each
        // time, however they were restored.
        editElsewhere("Oslo");
        undo();
        EXPECT_EQ(lists(), before);
        redo();
        EXPECT_EQ(lists(), changed);
        undo();
        redo();
        // This edit hits a file that a redo has written, the one with "Bern" a file that an undo
        // has written.
        editElsewhere("Rome");
        undo();
        EXPECT_EQ(lists(), before);
        editElsewhere("Bern");
        redo();
        EXPECT_EQ(lists(), changed);
    }
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST_F(Undoing, AlsoChangesHierarchicalKeywordsThatAnotherProgramHasAddedSince)
{
    // One change adds a word and the other removes one, since the undo has to remove from the new
    // list in the first case and add to it in the second.
    const ListChange changes[] = {{.add = {"sea"}}, {.remove = {"lake"}}};
    const QString photo = bench.path("a.jpg");
    for (const ListChange &words : changes) {
        bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
        const auto edit = [&](const QStringList &tags) {
            ASSERT_EQ(ExifTool::singleton().ask(QStringList("-overwrite_original") + tags, photo).status, 0);
        };
        edit({"-XMP-dc:Subject=lake", "-XMP-dc:Subject=shore"});
        catalog = bench.catalog();
        ASSERT_TRUE(change({{.keywords = words}}));
        // Copies the flat keywords into a hierarchical list that didn't exist when the change was
        // made. It thus holds "sea" as well, or lacks "lake", and the undo has to correct both
        // lists.
        edit({"-XMP-lr:HierarchicalSubject<XMP-dc:Subject"});
        undo();
        for (const char *tag : {"XMP-dc:Subject", "XMP-lr:HierarchicalSubject"}) {
            QStringList keywords = QString(ExifTool::singleton().value(photo, tag)).split('\n');
            // Only the set of words matters here, as a word that returns may come last.
            keywords.sort();
            EXPECT_EQ(keywords.join(' '), "lake shore") << tag;
        }
    }
}

TEST_F(Undoing, ARenameIsOnlyForFilesThatStillHaveTheOldName)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    // Replaces each list by this single word, so the former name is gone from the file and from
    // its tags.
    const auto edit = [&](const QString &word) {
        const QStringList tags = {"-overwrite_original", "-XMP-iptcExt:PersonInImage=" + word,
            "-XMP-dc:Subject=" + word, "-XMP-lr:HierarchicalSubject=" + word};
        ASSERT_EQ(ExifTool::singleton().ask(tags, photo).status, 0);
        ASSERT_EQ(KVFileManager::writeFinderTags({word}, photo), 0);
    };
    const auto expectEverywhere = [&](const char *word) {
        const ItemRef item = items().first();
        EXPECT_EQ(item->xmpPersonsArray(), QStringList(word));
        EXPECT_EQ(item->xmpMixedKeywordsForDisplay(), QStringList(word));
        EXPECT_EQ(item->finderTags(), QStringList(word));
        EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-iptcExt:PersonInImage"), word);
        EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject"), word);
        EXPECT_EQ(feCopyItemTags(photo, false), word);
    };
    const ListChange rename = {.add = {"Konrad"}, .remove = {"Kurt"}, .renames = true};
    // The same rename applies to keywords and people, and, as the second element, to the tags.
    const ItemChange everywhere = {{.keywords = rename, .people = rename}, rename};
    edit("Kurt");
    catalog = bench.catalog();
    // The catalog still has "Kurt", but the file now has a longer name that merely begins with it.
    // The rename has to go by the file and compare whole words.
    edit("Kurt Weil");
    ASSERT_TRUE(change(everywhere));
    // "Konrad" wasn't added either, although a rename consists of a removal and an addition. The
    // catalog shows the name in the file even without an update.
    expectEverywhere("Kurt Weil");
    undo();
    // Since the rename did nothing to this photo, its undo must not bring "Kurt" back.
    expectEverywhere("Kurt Weil");

    edit("Kurt");
    // Makes the catalog show "Kurt" again, so that this time catalog and file agree and the rename
    // applies.
    ASSERT_EQ(bench.update(catalog).result, 0);
    ASSERT_TRUE(change(everywhere));
    expectEverywhere("Konrad");
    undo();
    expectEverywhere("Kurt");
    EXPECT_TRUE(bench.alerts.isEmpty());
}

// The catalogs of other programs can have keywords that were never written into the photos.
TEST_F(Undoing, PhotosFromImportedCatalogsKeepTheirKeywords)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    catalog = bench.catalog();
    makeImported();
    // Goes only into the catalog, so the file has none of these words when the first real edit
    // comes.
    const ItemChange imported = {
        {.texts = {{IptcText::City, "Rome"}}, .keywords = {.add = {"Invoice", "2020", "Heating"}}}};
    ASSERT_TRUE(change(imported, ChangeWhere::CatalogOnly));
    const auto words = [&] { return items().first()->iptcKeywords().join(' ').toStdString(); };
    const auto inFile = [&] {
        return ExifTool::singleton().value(photo, "XMP-dc:Subject").replace('\n', ' ');
    };
    ASSERT_TRUE(change({{.keywords = {.add = {"paid"}}}}));
    EXPECT_EQ(words(), "Invoice 2020 Heating paid");
    // The first edit of the file also writes the words that only the catalog had, in their order
    // and before the new one.
    EXPECT_EQ(inFile(), "Invoice 2020 Heating paid");
    undo();
    // The undo takes the keywords out of the file's history, but the words from the import aren't
    // part of the edit and have to stay in the catalog.
    EXPECT_EQ(words(), "Invoice 2020 Heating");
    // An edit that has nothing to do with texts must not replace the catalog's words by the empty
    // ones of the file.
    ASSERT_TRUE(change(with([](ItemChange &change) { change.turn = Turn::Left; })));
    EXPECT_EQ(words(), "Invoice 2020 Heating");
    EXPECT_EQ(items().first()->iptcStringForType(IptcText::City), "Rome");

    ASSERT_EQ(ExifTool::singleton().ask({"-overwrite_original", "-XMP-dc:Subject=theirs"}, photo).status, 0);
    ASSERT_TRUE(change({{.keywords = {.add = {"paid"}}}}));
    // The words are joined in a fixed order: those of the catalog, then "theirs" from the file,
    // then the new one.
    EXPECT_EQ(words(), "Invoice 2020 Heating theirs paid");
    ASSERT_TRUE(change({{.keywords = {.remove = {"Invoice", "2020", "Heating", "theirs", "paid"}}}}));
    // Once people have removed the words themselves, an update must not bring them back from the
    // import.
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(words(), "");
}

// Such a catalog was never compared with the files, which may have words of their own.
TEST_F(Undoing, ImportedCatalogsKeepTheirWordsUntilAndAfterTheFirstUpdate)
{
    const QString photo = bench.path("a.jpg"), other = bench.path("b.jpg");
    for (const QString &file : {photo, other}) {
        writeFile(file, savedAs(quarteredPicture(32, 24), "jpg"));
        setTags(file, {"-XMP-dc:Subject=Heating", "-XMP-dc:Description=Cellar"});
    }
    catalog = bench.catalog();
    makeImported();
    const auto itemOf = [&](int file) { // updates may change their order
        const ItemList all = items();
        // Works for exactly two items. If a.jpg comes first, file 0 gives index 0 and file 1 gives
        // 1; if b.jpg comes first, both comparisons turn around.
        return all[(all[0]->name() == "a.jpg") == (file == 0) ? 0 : 1];
    };
    const auto shown = [&](int item) {
        const ItemRef file = itemOf(item);
        // The parts are joined with spaces even if they are empty, which is why the expected text
        // ends with a space for a photo without a city.
        return (file->iptcKeywords() + file->xmpPersonsArray()
            + QStringList{file->iptcStringForType(IptcText::Caption),
                file->iptcStringForType(IptcText::City)})
            .join(' ')
            .toStdString();
    };
    const ItemChange rename = {{.keywords = {.add = {"Heizung"}, .remove = {"Heating"}, .renames = true}}};
    ASSERT_TRUE(change(rename, ChangeWhere::CatalogOnly));
    // Edits only a.jpg. The rename made in the catalog reaches its file together with the new
    // word, while b.jpg still has "Heating".
    ASSERT_EQ(changeItem(*itemOf(0), {{.keywords = {.add = {"paid"}}}}), 0);
    EXPECT_EQ(shown(0), "Heizung paid Cellar ");
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject"), "Heizung\npaid");

    const ItemChange imported = {{.texts = {{IptcText::City, "Rome"}}, .people = {.add = {"Ann"}}}};
    ASSERT_EQ(changeItem(*itemOf(1), imported, ChangeWhere::CatalogOnly), 0);
    // The file of b.jpg loses the old word and gets another one and another caption before the
    // first comparison with the catalog.
    setTags(other, {"-XMP-dc:Subject=theirs", "-XMP-dc:Description=Boiler"});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(0), "Heizung paid Cellar ");
    // Keywords of both sides are kept, Ann and Rome from the catalog stay, and the caption is the
    // one in the file.
    EXPECT_EQ(shown(1), "Heizung theirs Ann Boiler Rome");

    // Later, another program changes something else.
    for (const QString &file : {photo, other})
        setTags(file, {"-XMP-photoshop:Credit=x"});
    ASSERT_EQ(changeItem(*itemOf(1), {{.texts = {{IptcText::City, "Bern"}}}}), 0);
    // Must bring back "Rome", which was only in the catalog when the city was changed. The file
    // has no such value that could be read again.
    undo();
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(1), "Heizung theirs Ann Boiler Rome");
    ASSERT_EQ(changeItem(*itemOf(1), {{.texts = {{IptcText::City, "Bern"}}}}), 0);
    undo();
    setTags(other, {"-XMP-dc:Subject=", "-XMP-photoshop:Credit=y"});
    ASSERT_EQ(changeItem(*itemOf(1), {{.people = {.add = {"Bo"}}}}), 0);
    // The word is gone from the file, but no update has run yet, and an edit of people alone
    // doesn't drop it from the catalog.
    EXPECT_EQ(shown(1), "Heizung theirs Ann Bo Boiler Rome");
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(0), "Heizung paid Cellar ");
    // Now "theirs" goes, because it came from the file and the file has lost it. "Heizung" came
    // from the catalog and stays.
    EXPECT_EQ(shown(1), "Heizung Ann Bo Boiler Rome") << "the other program has removed a word";
}

TEST_F(Undoing, AWordThatWasRenamedOnlyInTheCatalogOutlastsChangesByAnotherProgram)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    setTags(photo, {"-XMP-dc:Subject=Heating"});
    catalog = bench.catalog();
    const ItemChange rename = {{.keywords = {.add = {"Heizung"}, .remove = {"Heating"}, .renames = true}}};
    ASSERT_TRUE(change(rename, ChangeWhere::CatalogOnly));
    // Writes the renamed word into the file for a moment, so that the undo has something to take
    // back there.
    ASSERT_TRUE(change({{.keywords = {.add = {"draft"}}}}));
    undo(); // now the file has the old word again
    setTags(photo, {"-XMP-dc:Subject+=theirs"});
    ASSERT_EQ(bench.update(catalog).result, 0);
    // The file now has "Heating" and "theirs". The update must recognize the old name of "Heizung"
    // and not show both, but take over the new word.
    EXPECT_EQ(items().first()->iptcKeywords().join(' '), "Heizung theirs");
    ASSERT_TRUE(change({{.keywords = {.add = {"paid"}}}}));
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject"), "Heizung\ntheirs\npaid");
    // The previous edit has written "Heizung" into the file, so its disappearance from there now
    // counts as a removal by the other program.
    setTags(photo, {"-XMP-dc:Subject-=Heizung"});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(items().first()->iptcKeywords().join(' '), "theirs paid");
}

// Many lists have captions, but no keywords.
TEST_F(Undoing, AKeywordForAnImportedPhotoIsAddedToThoseThatOnlyItsFileHas)
{
    // The result has to be the same whether or not an update has compared the catalog with the
    // files before the first edit.
    for (const bool isUpdatedFirst : {false, true}) {
        const QString photo = bench.path("a.jpg");
        bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
        setTags(photo, {"-XMP-dc:Subject=Heating"});
        catalog = bench.catalog();
        // Holds a city and no keywords. Storing it replaces the texts read from the photo, so only
        // the file still knows "Heating".
        iptcFullData listed;
        listed.texts[IptcText::City] = "Rome";
        ASSERT_EQ(editItem(catalog->id(), items().first()->realToken().catItemID,
                      [&](ItemEditor &editor) {
                          const int error = editor.setField(ItemField::MediaInfo, {});
                          return error ? error : editor.setField(ItemField::Iptc, listed.encode());
                      }),
            0);
        makeImported();
        if (isUpdatedFirst) {
            ASSERT_EQ(bench.update(catalog).result, 0);
        }
        ASSERT_TRUE(change({{.keywords = {.add = {"paid"}}}}));
        EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject"), "Heating\npaid");
        EXPECT_EQ(items().first()->iptcKeywords().join(' '), "Heating paid");
        EXPECT_EQ(items().first()->iptcStringForType(IptcText::City), "Rome");
    }
}

TEST_F(Undoing, AWordThatWasRemovedOnlyInTheCatalogStaysAway)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    setTags(photo, {"-XMP-dc:Subject=Heating"});
    catalog = bench.catalog();
    // Unlike a photo from an imported list, this one was cataloged with "Heating", so its absence
    // from the catalog is a decision and the next edit must not take the word from the file again.
    ASSERT_TRUE(change({{.keywords = {.remove = {"Heating"}}}}, ChangeWhere::CatalogOnly));
    ASSERT_TRUE(change({{.keywords = {.add = {"paid"}}}}));
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject"), "paid");
}

TEST_F(Undoing, APhotoWithAReusedNameDoesNotGetTheTextsOfTheFormerOne)
{
    const QString photo = bench.path("a.jpg");
    // Writes the same picture under the same name each time, so only the tags distinguish the two
    // photos.
    const auto take = [&](const QStringList &tags) {
        bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
        setTags(photo, tags);
    };
    take({"-XMP-dc:Description=Lake", "-XMP-dc:Subject=sea", "-DateTimeOriginal=2020:01:02 03:04:05"});
    catalog = bench.catalog();
    take({"-DateTimeOriginal=2021:06:07 08:09:10"});
    // With another capture date, the empty texts belong to another photo and aren't a loss that
    // the catalog should make up for.
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(items().first()->iptcStringForType(IptcText::Caption), "");
    EXPECT_EQ(items().first()->iptcKeywords(), QStringList());
}

// The list may have the capture date, but not the size of the picture. People have already chosen settings.
TEST_F(Undoing, TheFirstUpdateOfAnImportedCatalogRecognizesPhotosByTheirDate)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    setTags(photo, {"-DateTimeOriginal=2020:01:02 03:04:05"});
    catalog = bench.catalog();
    const ItemChange listed = {{.texts = {{IptcText::Caption, "Lake"}}, .keywords = {.add = {"sea"}}}};
    ASSERT_TRUE(change(listed, ChangeWhere::CatalogOnly));
    // Empties what the catalog knows about the picture and its details, but leaves the texts with
    // the caption and keyword in place.
    ASSERT_EQ(editItem(catalog->id(), items().first()->realToken().catItemID,
                  [&](ItemEditor &editor) {
                      const int error = editor.setField(ItemField::MediaInfo, {});
                      return error ? error : editor.setField(ItemField::Details, {});
                  }),
        0);
    makeImported();
    // Has to come after makeImported(), which removes the settings. The catalog then has settings,
    // but still no version of a former update.
    ASSERT_EQ(dbStoreCatExtras(catalog->id(), CatalogField::Settings, bench.request().encode()), 0);
    // Makes the file differ from what was cataloged without giving it any texts, so the update has
    // to decide whether the catalog's words still belong to it.
    setTags(photo, {"-Make=Other"});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(items().first()->iptcStringForType(IptcText::Caption), "Lake");
    EXPECT_EQ(items().first()->iptcKeywords(), QStringList("sea"));
}

TEST_F(Undoing, AKeywordForAPhotoWhoseMetadataWasNotCatalogedIsAddedToThoseInTheFile)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    setTags(photo, {"-XMP-dc:Subject=Heating"});
    catSettingsBlock request = bench.request();
    // The catalog is made without reading the metadata, so it can't know that the file has a
    // keyword.
    request.photoMeta = false;
    catalog = bench.catalog(request);
    ASSERT_TRUE(change({{.keywords = {.add = {"mine"}}}}, ChangeWhere::CatalogOnly));
    ASSERT_TRUE(change({{.keywords = {.add = {"paid"}}}}));
    // The word added only in the catalog comes first, then the file's own, then the new one. None
    // may be lost, although the catalog never showed "Heating" before.
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Subject"), "mine\nHeating\npaid");
    EXPECT_EQ(items().first()->iptcKeywords().join(' '), "mine Heating paid");
}

// Some programs remove all texts when they save a photo.
TEST_F(Undoing, AnUpdateKeepsTheLastCopyOfACaptionAndKeywords)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    const auto edit = [&](const QStringList &tags) {
        ASSERT_EQ(ExifTool::singleton().ask(QStringList("-overwrite_original") + tags, photo).status, 0);
    };
    // Puts caption, keywords and rating into one string such as "Lake sea 4". With an empty
    // caption it starts with a space.
    const auto shown = [&] {
        const ItemRef item = items().first();
        return (item->iptcStringForType(IptcText::Caption) + ' ' + item->iptcKeywords().join(',') + ' '
            + QString::number(item->rating()))
            .toStdString();
    };
    edit({"-XMP-dc:Description=Lake", "-XMP-dc:Subject=sea", "-XMP-xmp:Rating=4"});
    catalog = bench.catalog();
    edit({"-all="});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(), "Lake sea 4");
    // A second update of the unchanged file must not drop the kept texts either.
    ASSERT_EQ(bench.update(catalog).result, 0);
    // This edit writes the kept texts into the file along with the new word. The edit by ExifTool
    // below then makes the update read them from there.
    ASSERT_TRUE(change(with([](ItemChange &change) { change.keywords.add = {"wind"}; })));
    edit({"-XMP-photoshop:City=Rome"});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(), "Lake sea,wind 4") << "the file has all of them again";

    edit({"-all="}); // this time, people edit it before the next update
    ASSERT_TRUE(change(with([](ItemChange &change) { change.rating = 5; })));
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(), "Lake sea,wind 5");
    // Even an edit of the rating alone writes the kept caption back into the file, so the catalog
    // is no longer the only place that has it.
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-dc:Description"), "Lake");

    // Here only the caption disappears while the keywords stay, so it counts as a deliberate
    // removal and not as the loss of all texts.
    edit({"-XMP-dc:Description="});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(shown(), " sea,wind 5") << "people have removed it";
}

// They only marked photos whose texts were gone from the file.
TEST_F(Undoing, PhotosThatHadLostTheirTextsInOlderCatalogsKeepThem)
{
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    catalog = bench.catalog();
    // These texts are put only into the catalog. The file never had them, which is the same as
    // having lost them.
    iptcFullData last;
    last.texts[IptcText::Caption] = "Lake";
    last.texts[IptcText::Keywords] = "sea";
    const auto mark = [](ItemDetails &details) { return details.setData(fileHasLostTexts, "1"); };
    // Stores the texts and the mark in one edit of the item. If the first step fails, its error is
    // returned and the mark isn't set.
    ASSERT_EQ(editItem(catalog->id(), items().first()->realToken().catItemID,
                  [&](ItemEditor &editor) {
                      const int error = editor.setField(ItemField::Iptc, last.encode());
                      return error ? error : editor.editDetails(mark);
                  }),
        0);
    // The edit has to bring the marked texts along into the file, so that the update after the
    // next foreign edit still finds them.
    ASSERT_TRUE(change({{.keywords = {.add = {"wind"}}}}));
    setTags(bench.path("a.jpg"), {"-XMP-photoshop:City=Rome"});
    ASSERT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(items().first()->iptcStringForType(IptcText::Caption), "Lake");
    EXPECT_EQ(items().first()->iptcKeywords().join(' '), "sea wind");
}

// Their readers didn't know people, annotations and hierarchical keywords yet.
TEST_F(Undoing, PhotosFromOlderCatalogsKeepWhatOnlyTheFileHas)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    // In the last tag, the first equals sign ends the name of the tag, so its value is "Job=7".
    const QStringList tags = {"-overwrite_original", "-XMP-dc:Subject=Places", "-XMP-dc:Subject=Lindau",
        "-XMP-lr:HierarchicalSubject=Places|Lindau", "-XMP-iptcExt:PersonInImage=Ann",
        "-XMP-expressionmedia:UserFields=Job=7"};
    ASSERT_EQ(ExifTool::singleton().ask(tags, photo).status, 0);
    catalog = bench.catalog();
    // Holds only the flat keywords, separated by "\r". Storing it removes the people, annotations
    // and levels that the new catalog had read, while the file keeps them.
    iptcFullData old;
    old.texts[IptcText::Keywords] = "Places\rLindau";
    ASSERT_EQ(editItem(catalog->id(), items().first()->realToken().catItemID,
                  [&](ItemEditor &editor) { return editor.setField(ItemField::Iptc, old.encode()); }),
        0);
    // Adds to three lists of which the catalog knows less than the file. Writing the catalog's
    // lists as they are would lose Ann, the job and the path.
    ASSERT_TRUE(change(
        {{.keywords = {.add = {"sea"}}, .people = {.add = {"Bo"}}, .annotations = {{"Client", "X"}}}}));
    const auto inFile = [&](const char *tag) {
        return ExifTool::singleton().value(photo, tag).replace('\n', ' ');
    };
    EXPECT_EQ(inFile("XMP-lr:HierarchicalSubject"), "Places|Lindau sea");
    EXPECT_EQ(inFile("XMP-iptcExt:PersonInImage"), "Ann Bo");
    EXPECT_EQ(inFile("XMP-expressionmedia:UserFields"), "Job=7 Client=X");
}

TEST_F(Undoing, AWordThatWasRenamedOnlyInTheCatalogReachesTheFileWithTheNextEdit)
{
    const QString photo = bench.path("a.jpg");
    bench.write("a.jpg", savedAs(quarteredPicture(32, 24), "jpg"));
    const QStringList tags = {"-overwrite_original", "-XMP-dc:Subject=Heating", "-IPTC:Keywords=Heating",
        "-XMP-iptcExt:PersonInImage=Ann", "-XMP-mwg-rs:RegionName=Ann"};
    ASSERT_EQ(ExifTool::singleton().ask(tags, photo).status, 0);
    catalog = bench.catalog();
    const ItemChange rename = {{.keywords = {.add = {"Heizung"}, .remove = {"Heating"}, .renames = true},
        .people = {.add = {"Anna"}, .remove = {"Ann"}, .renames = true}}};
    ASSERT_TRUE(change(rename, ChangeWhere::CatalogOnly));
    // Names neither of the renamed words, but writes the lists they belong to, so the renames have
    // to go into the file as well.
    ASSERT_TRUE(change({{.keywords = {.add = {"paid"}}, .people = {.add = {"Bo"}}}}));
    EXPECT_EQ(items().first()->iptcKeywords().join(' '), "Heizung paid");
    EXPECT_EQ(items().first()->xmpPersonsArray().join(' '), "Anna Bo");
    for (const char *list : {"XMP-dc:Subject", "IPTC:Keywords"})
        EXPECT_EQ(ExifTool::singleton().value(photo, list), "Heizung\npaid") << list;
    // The face takes over the new name, and Bo, who was only added to the people, gets no face.
    EXPECT_EQ(ExifTool::singleton().value(photo, "XMP-mwg-rs:RegionName"), "Anna");
}

TEST_F(Undoing, KeepsTagsThatAnotherProgramHasAdded)
{
    // The contents needn't be a picture, as this test only deals with tags that are kept outside
    // the contents of the file.
    bench.write("a.jpg", "x");
    const QString photo = bench.path("a.jpg");
    ASSERT_EQ(KVFileManager::writeFinderTags({"old", "mine"}, photo), 0);
    catalog = bench.catalog();
    ASSERT_TRUE(change({.tags = {.remove = {"old"}}}));
    // Writes the complete list as another program would, with one more tag than the change has
    // left.
    ASSERT_EQ(KVFileManager::writeFinderTags({"mine", "theirs"}, photo), 0);
    undo();
    // Only the removal of "old" is reversed. A list saved before the change and written back as it
    // was would have lost "theirs".
    EXPECT_EQ(feCopyItemTags(photo, false), "old\rtheirs\rmine");
}
