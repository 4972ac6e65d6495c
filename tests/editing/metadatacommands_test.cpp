/*
 * Looks up item commands by name, asks for their state and runs them on the files of a sample
 * volume. The installed metadata tool notes each write, and AnsweredAlerts keeps the messages and
 * answers the questions, so a test compares three things: the catalog's values, the noted writes
 * and the alerts. Commands that open a dialog block until it closes, so the code that fills it in
 * must be queued with acceptNext before the command runs. The clipboard, the preferences and the
 * undo history belong to the whole process and carry over unless a test resets them.
 */
#include "editing/commands/metadatacommands.h"

#include "catalog/changes/itemchange.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/cataloglist.h"
#include "controls/dialogs/locationdialog.h"
#include "core/base/undo.h"
#include "core/files/fileengine.h"
#include "editing/commands/clipboardvalues.h"
#include "editing/commands/refreshcommands.h"
#include "editing/panels/pastemetadatadialog.h"
#include "search/found/founditems.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QLineEdit>
#include <QTimer>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
class MetadataCommands : public testing::Test {
protected:
    static CommandState state(const char *command, const ItemList &items, int tag = 0)
    {
        return itemCommandNamed(command)->state({items, {}, tag});
    }
    static void run(const char *command, const ItemList &items, int tag = 0)
    {
        // A disabled command counts as a failure. The assertion leaves only this function, so the
        // test continues without the command having run.
        ASSERT_TRUE(state(command, items, tag).enabled) << command;
        itemCommandNamed(command)->run({items, {}, tag});
    }
    // Looks at the next dialog and presses its first button.
    template <typename Dialog>
    static void acceptNext(const std::function<void(Dialog &)> &change = {})
    {
        // The timer fires in the event loop of the modal dialog that the next command opens. If no
        // dialog or one of another type is active, the cast gives null and the assertion fails.
        QTimer::singleShot(0, qApp, [change] {
            auto *dialog = dynamic_cast<Dialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            if (change)
                change(*dialog);
            dialog->accept();
        });
    }

    SampleLibrary library;
    // Members are built in the order of their declaration: the volume needs the library, and the
    // items below are taken from the volume.
    SampleVolume disk{library, {{"a.jpg"}, {"b.jpg"}, {"c.nef"}, {"notes.txt"}, {"film.mp4"}}};
    const Installed<NotedWrites> tool;
    const ItemCommandRows rows{metadataCommands()};
    const ItemRef first = disk.at("a.jpg"), second = disk.at("b.jpg"), text = disk.at("notes.txt");
    AnsweredAlerts people;
};
}

TEST_F(MetadataCommands, AreGrayedOutWhereTheyCannotApply)
{
    // A text file alone can't take any of these, but one photo in the selection is enough to
    // enable a command, as the mixed list below shows.
    for (const char *command :
        {"setStarRating", "rotateLeft", "addImageID", "deleteGeotag", "copyAnnotations"})
        EXPECT_FALSE(state(command, {text}).enabled) << command;
    EXPECT_TRUE(state("setStarRating", {text, first}).enabled);
    // The photo could hold a geotag but has none to delete.
    EXPECT_FALSE(state("deleteGeotag", {first}).enabled);
    // Earlier tests may have left something that could be pasted.
    QApplication::clipboard()->clear();
    for (const char *command :
        {"pasteMetadata", "pasteAnnotations", "pasteEXIFDate", "pasteGPSGeotag", "pasteXMPLocation"})
        EXPECT_FALSE(state(command, {first}).enabled) << command;
    Prefs::forbidChanges.set(true);
    EXPECT_FALSE(state("setStarRating", {first}).enabled);
    Prefs::forbidChanges.reset();
}

TEST_F(MetadataCommands, AreTheSameForSearchResults)
{
    initFoundItemsEngine();
    ASSERT_EQ(fdNewFound(disk.id(), first->itemSubID()), 0);
    // The hit leads to the same file as first but comes from the search results, so each command
    // has to give the same answer for both.
    const ItemRef hit = VextalItem::itemWithFoundItem(0, dbGetAllFoundItems().front());
    for (const ItemCommand &command : metadataCommands())
        EXPECT_EQ(state(command.name, {hit}).enabled, state(command.name, {first}).enabled) << command.name;
    EXPECT_TRUE(state("addImageID", {hit}).enabled);
    disposeFoundItemsEngine();
}

TEST_F(MetadataCommands, AreNotOfferedForFilesInCloudStores)
{
    // The volume differs from disk by one catalog field, and that is enough for its items to count
    // as stored in the cloud.
    const SampleVolume bucket{library, {{"a.jpg"}},
        [](NewCatalog &catalog) { catalog.fields.insert(CatalogField::BackblazeId, "bucket"); }};
    ASSERT_TRUE(bucket.at("a.jpg")->isOnBackblaze());
    const ItemRequest request{{bucket.at("a.jpg")}, {}};
    for (const ItemCommand &command : metadataCommands())
        EXPECT_FALSE(command.applies(request)) << command.name;
}

TEST_F(MetadataCommands, RateAndRotateWhereThatIsPossible)
{
    run("setStarRating", {first, text, second}, 4);
    // The two photos get 4 each and the text file stays at 0, which makes 8.
    EXPECT_EQ(first->rating() + second->rating() + text->rating(), 8);
    EXPECT_TRUE(state("setStarRating", {first}, 4).checked);
    EXPECT_FALSE(state("setStarRating", {first}, 3).checked);
    // Forgets the writes of the ratings, so that the size below counts only the rotation.
    tool->writes.clear();
    run("rotateRight", {disk.at("c.nef"), text});
    ASSERT_EQ(tool->writes.size(), 1);
    EXPECT_EQ(tool->writes[0].second.turn, Turn::Right);
    // The text file was skipped without a message in both commands.
    EXPECT_TRUE(people.shown.isEmpty());
}

TEST_F(MetadataCommands, DuringAnUpdateOnlyRatingsArePossible)
{
    // Keeps the catalog marked as being updated until the end of the test.
    const CatalogInUse updating(CatalogList::singleton().find(disk.id()), CatalogUse::Update);
    run("setStarRating", {first}, 4);
    EXPECT_EQ(first->rating(), 4);
    EXPECT_TRUE(people.shown.isEmpty());
    tool->writes.clear();
    run("rotateRight", {first});
    // The command is still enabled, as run asserts, and refuses only when it is carried out.
    EXPECT_TRUE(tool->writes.isEmpty());
    ASSERT_EQ(people.shown.size(), 1);
    EXPECT_TRUE(people.shown[0].message.contains("is being updated"));
}

TEST_F(MetadataCommands, NameThePhotosAndVideosThatTheyLeaveOut)
{
    const SampleVolume other{library, {{"a.jpg"}, {"b.png"}, {"c.mp4"}, {"d.txt"}, {"e.exr"}, {"f.mp3"}}};
    const ItemList all = {other.at("a.jpg"), other.at("b.png"), other.at("c.mp4"), other.at("d.txt"),
        other.at("e.exr"), other.at("f.mp3")};
    run("rotateLeft", all);
    ASSERT_EQ(tool->writes.size(), 1);
    ASSERT_EQ(people.shown.size(), 1);
    // Of the six files a.jpg is rotated and three are named. The text and the sound file aren't
    // photos or videos and are passed over in silence.
    EXPECT_EQ(people.shown[0].message, "3 files were not rotated.");
    EXPECT_TRUE(people.shown[0].information.endsWith("\n\nb.png\nc.mp4\ne.exr"))
        << qPrintable(people.shown[0].information);
    run("setStarRating", all, 3);
    ASSERT_EQ(people.shown.size(), 2);
    // A rating fits into more kinds of files: b.png and c.mp4 are no longer named, while f.mp3 now
    // is. The text file is still left out silently.
    EXPECT_EQ(people.shown[1].message, "2 files were not changed.");
    EXPECT_TRUE(people.shown[1].information.endsWith("\n\ne.exr\nf.mp3"));
}

TEST_F(MetadataCommands, SayWhyASingleFileCannotBeChanged)
{
    // Made from the token of first, so that it stands for the same catalog entry and first shows
    // whether the catalog was changed.
    struct WriteProtected : VextalItem {
        using VextalItem::VextalItem;
        bool isWriteProtected() const override { return true; }
    };
    // Lets every write fail. The rating must then stay at 0 in the catalog as well, or the catalog
    // would differ from the file.
    tool->answer.error = Result::AccessDenied;
    run("setStarRating", {std::make_shared<WriteProtected>(first->token())}, 4);
    EXPECT_EQ(people.shown.size(), 1);
    EXPECT_EQ(first->rating(), 0);
}

TEST_F(MetadataCommands, PasteTheChosenValues)
{
    ItemChange change =
        changeOfPreset("<xmpCaption>A dome</xmpCaption><xmpCity>Rome</xmpCity>"
                       "<xmpCopyright>Ann</xmpCopyright><xmpCopyrightURL>a.example</xmpCopyrightURL>");
    change.rating = 3;
    ASSERT_EQ(changeItem(*first, change), 0);
    run("copyMetadata", {first});
    acceptNext<PasteMetadataDialog>([](PasteMetadataDialog &dialog) {
        QMap<QString, QCheckBox *> boxes;
        // The labels can contain an ampersand for the keyboard shortcut, which is removed to get
        // plain names as keys.
        for (QCheckBox *box : dialog.findChildren<QCheckBox *>())
            boxes.insert(box->text().remove('&'), box);
        EXPECT_TRUE(boxes["Caption"]->isEnabled());
        EXPECT_FALSE(boxes["Headline"]->isEnabled()); // no headline was copied
        // The boxes start out checked, so a click leaves a value out. Caption and rating stay
        // chosen and are pasted.
        boxes["City"]->click();
        boxes["Copyright"]->click();
    });
    run("pasteMetadata", {second, text});
    EXPECT_EQ(second->iptcStringForType(IptcText::Caption), "A dome");
    EXPECT_EQ(second->rating(), 3);
    EXPECT_TRUE(second->iptcStringForType(IptcText::City).isEmpty());
    EXPECT_TRUE(second->stringForType(StringType::CopyrightUrl).isEmpty());
}

TEST_F(MetadataCommands, CopyPlacesAndPositions)
{
    QApplication::clipboard()->setText("41.5, -12.25");
    {
        // Answers with Cancel for as long as it exists; after the block, people receives the
        // alerts again.
        const AnsweredAlerts refusing("Cancel");
        run("pasteGPSGeotag", {first});
        EXPECT_FALSE(first->hasGeotag());
    }
    ItemChange summit;
    // An altitude and a direction are set first, to show that a pasted position replaces the whole
    // geotag. The clipboard has only two numbers, so both become 0 and don't stay at 2962 and 90.
    summit.position = ExifPosition{.latitude = 47.42, .longitude = 10.98, .altitude = 2962, .azimuth = 90};
    ASSERT_EQ(changeItem(*first, summit), 0);
    run("pasteGPSGeotag", {first});
    EXPECT_EQ(first->geotag()->longitude, -12.25);
    EXPECT_EQ(first->geotag()->altitude, 0);
    EXPECT_EQ(first->geotag()->azimuth, 0);
    run("pasteGPSGeotag", {disk.at("film.mp4")});
    EXPECT_TRUE(people.shown.last().information.contains("'Read XMP data inside MP4 and AVI videos' is on"));

    ItemChange rome;
    rome.texts = {{IptcText::City, "Rome"}, {IptcText::Country, "Italy"}};
    ASSERT_EQ(changeItem(*first, rome), 0);
    // Replaces the whole map, so second gets only the state and neither city nor country.
    rome.texts = {{IptcText::State, "Lazio"}};
    ASSERT_EQ(changeItem(*second, rome), 0);
    run("copyXMPLocation", {first});
    acceptNext<LocationDialog>(
        [](LocationDialog &dialog) { dialog.findChildren<QLineEdit *>().at(1)->setText("Roma"); });
    run("pasteXMPLocation", {second});
    // The city was typed into the dialog, the country was copied from first, and the state was
    // already there and is kept.
    EXPECT_EQ(second->iptcStringForType(IptcText::Location), "Roma, Lazio, Italy");
    // second had no position before, so this latitude was copied from first along with the place.
    EXPECT_EQ(second->geotag()->latitude, 41.5);
}

TEST_F(MetadataCommands, AddIDsToPhotosWithoutOne)
{
    const AnsweredAlerts agreeing("Add");
    run("addImageID", {first});
    const QString id = first->exifTag(ExifText::ImageId);
    EXPECT_THAT(id.toStdString(), testing::MatchesRegex("[0-9a-f]{32}"));
    // first already has an ID and must keep it, even when it is selected together with a photo
    // that needs one.
    run("addImageID", {first, second});
    EXPECT_EQ(first->exifTag(ExifText::ImageId), id);
    EXPECT_EQ(second->exifTag(ExifText::ImageId).size(), 32);
}

// An item's comment would be written into a different file, and that file's values into the catalog.
TEST_F(MetadataCommands, DoNotUseAVolumeThatOnlyLooksTheSame)
{
    struct Reader : NotedWrites {
        std::function<Result()> readAgain(quint32, quint32, const QString &, bool) override
        {
            // Counts when the tool is asked for the reading, not when the returned function runs.
            // The counter is atomic because the question can come from another thread.
            ++timesRead;
            return [] { return Result::Ok; };
        }
        std::atomic<int> timesRead = 0;
    };
    const Installed<Reader> reader;
    const ItemCommandRows refreshing(refreshCommands());
    // Makes the volume one that can't be told apart from a similar one. The command stays enabled,
    // but the tool must not be asked; the second run shows that the counter works.
    disk.isCertain = false;
    run("updateMetadata", {first});
    EXPECT_EQ(reader->timesRead, 0);
    disk.isCertain = true;
    run("updateMetadata", {first});
    EXPECT_EQ(reader->timesRead, 1);
}

TEST_F(MetadataCommands, UndoBringsTheFormerCreationDatesBack)
{
    const ItemCommandRows refreshing(refreshCommands());
    UndoManager &history = UndoManager::singleton();
    const QDateTime taken(QDate(2015, 3, 4), QTime(5, 6), Qt::UTC);
    ItemChange change;
    change.captureDate = taken;
    for (const ItemRef &item : {first, second}) {
        ASSERT_EQ(changeItem(*item, change), 0);
        // Takes the file's own dates into the catalog, so that there is a former date to return
        // to.
        ASSERT_EQ(dbUpdateDatesAndSizesForItem(disk.id(), item->itemSubID()), 0);
    }
    const QDateTime before = first->creationDate();
    run("setCRDateFromEXIF", {first, second});
    // Where the creation date can't be changed, the command has no effect and there is nothing
    // left to undo.
    if (first->creationDate() == before)
        GTEST_SKIP() << "no attributes here";
    EXPECT_EQ(first->creationDate(), taken);
    history.undo();
    EXPECT_EQ(first->creationDate(), before);
    EXPECT_EQ(second->creationDate(), before);
    history.redo();
    EXPECT_EQ(second->creationDate(), taken);

    const QDateTime later(QDate(2020, 1, 1), QTime(12, 0));
    ASSERT_EQ(feSetFileCreationDate(disk.path("a.jpg"), later), 0); // somebody else has changed it since
    // The file of first no longer has the date that the command gave it, so undo leaves it alone
    // and restores only second.
    history.undo();
    // Asks the file itself, as the catalog might not know the later date.
    EXPECT_EQ(feGetFileCreationDate(disk.path("a.jpg")), convCFDateRefToMacTime(later));
    EXPECT_EQ(second->creationDate(), before);
    // The message about the item left alone appears only from the event loop.
    QCoreApplication::processEvents();
    EXPECT_EQ(people.shown.size(), 1); // one item was left alone
}

TEST_F(MetadataCommands, WriteTheCatalogsValuesBackToTheFile)
{
    ItemChange change;
    change.texts = {{IptcText::City, "Rome"}};
    change.keywords.add = {"dome"};
    ASSERT_EQ(dbUpdateDatesAndSizesForItem(disk.id(), first->itemSubID()), 0); // as after cataloging
    // Changes the catalog without a write, so that the single noted write below comes from the
    // command.
    ASSERT_EQ(changeItem(*first, change, ChangeWhere::CatalogOnly), 0);
    run("writeMetadataBackToFile", {first});
    ASSERT_EQ(tool->writes.size(), 1);
    const MetadataChange written = tool->writes[0].second;
    EXPECT_EQ(written.texts, change.texts);
    EXPECT_THAT(written.keywords.add, ElementsAre("dome"));
    // The keywords are added to those in the file, which may have others that the catalog doesn't
    // know.
    EXPECT_FALSE(written.keywords.replaces);

    // The catalog has only the beginning of longer texts.
    ItemChange longTexts;
    // The caption has 40,000 characters, and with 10,000 keywords both are too long for the
    // catalog. Writing back the shortened values would destroy the full ones in the file, so the
    // command has to omit them and write only the city.
    longTexts.texts = {{IptcText::Caption, QString("日本").repeated(20'000)}};
    for (int i = 0; i < 10'000; ++i)
        longTexts.keywords.add << QString("word %1").arg(i);
    ASSERT_EQ(changeItem(*first, longTexts, ChangeWhere::CatalogOnly), 0);
    run("writeMetadataBackToFile", {first});
    EXPECT_EQ(tool->writes.back().second.texts, change.texts);
    EXPECT_TRUE(tool->writes.back().second.keywords.isEmpty());
}

TEST_F(MetadataCommands, AskBeforeTheyReplaceValuesFromOtherPrograms)
{
    // Lets each write really change a file, as a true tool would. The catalog has to remember the
    // new state after its own writes, or it would take them for those of another program.
    struct ChangedFiles : NotedWrites {
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            // For a raw photo the sidecar changes and not the photo: c.nef loses its last four
            // characters and becomes c.xmp. Appending creates the file if it doesn't exist yet.
            append(path.endsWith(".nef") ? path.chopped(4) + ".xmp" : path);
            return NotedWrites::write(path, change);
        }
        static void append(const QString &path)
        {
            QFile file(path);
            EXPECT_TRUE(file.open(QFile::Append));
            file.write("newer");
        }
    };
    const Installed<ChangedFiles> files;
    const ItemRef raw = disk.at("c.nef");
    const auto writeBack = [&] { run("writeMetadataBackToFile", {first, second, raw}); };
    ItemChange label, city;
    label.labelIndex = 2;
    city.texts = {{IptcText::City, "Rome"}};
    for (const ItemRef &item : {first, second, raw}) {
        // The catalog must know the state of the files before the first write, as it compares with
        // that later.
        ASSERT_EQ(dbUpdateDatesAndSizesForItem(disk.id(), item->itemSubID()), 0);
        ASSERT_EQ(changeItem(*item, city), 0);
    }
    Prefs::readColorLabels.set(true);
    ASSERT_EQ(changeItem(*first, label), 0);
    Prefs::readColorLabels.reset();
    writeBack();
    // The second time follows writes that have made the files longer. As these were the tool's
    // own, no question may appear.
    writeBack();
    EXPECT_TRUE(people.shown.isEmpty());

    ChangedFiles::append(disk.path("a.jpg"));
    // A change to the sidecar counts as a change to the raw photo, which makes two files together
    // with a.jpg.
    ChangedFiles::append(disk.path("c.xmp"));
    city.texts = {{IptcText::City, "Oslo"}};
    ASSERT_EQ(changeItem(*first, city), 0); // doesn't hide the other program's change
    files->writes.clear();
    writeBack();
    ASSERT_EQ(people.shown.size(), 1);
    EXPECT_THAT(people.shown[0].message.toStdString(), testing::StartsWith("2 files have changed"));
    // Nothing is written before the question is answered, not even second, which hasn't changed.
    EXPECT_TRUE(files->writes.isEmpty());
    people.button = "Leave Them Out";
    writeBack();
    // Only second is written, as the other two are left out.
    EXPECT_EQ(files->writes.size(), 1);
    people.button = "Write";
    writeBack();
    // The list wasn't cleared, so the three files add to the one from before.
    EXPECT_EQ(files->writes.size(), 4);
}
