/*
 * Sends changes of cataloged items through changeItem() and changeItems() and then compares what
 * the metadata tool was asked to write, what the catalog holds and what was announced. A change
 * normally goes into the file first and into the catalog only once the file has taken it; an undo
 * step remembers how to take it back. Tests that need a slow, failing or interrupted write install
 * their own subclass of NotedWrites, whose write() lets something happen in the middle of a
 * change. The undo manager is shared between tests, so many of them clear it at their end.
 */
#include "catalog/changes/itemchange.h"

#include "catalog/changes/itemsetters.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/knownfile.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/hooks/albums.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/items.texts.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/exifvalues.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"

#include <QFile>
#include <QThread>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
// Gives each test a volume of five small files, a tool that notes writes, and the texts of five
// notifications in the order they were heard. The order of the members matters: disk needs
// library, photo needs disk, and m_observer, declared last, is destroyed before the list that its
// observers append to.
class ItemChanges : public testing::Test {
protected:
    ItemChanges()
    {
        // The lambda copies the name, since the reference points into a list that ends with the
        // loop.
        for (const NotificationName &name :
            std::initializer_list<NotificationName>{Notify::KeywordsChanged, Notify::MetadataChanged,
                Notify::CaptureDateChanged, Notify::RatingChanged, Notify::LabelChanged})
            Notifications::center().observe({name}, &m_observer, [=, this] { heard << name.text; });
    }
    static ItemChange rated(int stars)
    {
        ItemChange change;
        change.rating = stars;
        return change;
    }
    static ItemChange withText(int code, const QString &text)
    {
        ItemChange change;
        change.texts = {{code, text}};
        return change;
    }

    SampleLibrary library;
    SampleVolume disk{
        library, {{"a.jpg", 10}, {"b.jpg", 10}, {"a.jpeg", 10}, {"notes.txt", 10}, {"scan.exr", 10}}};
    Installed<NotedWrites> tool;
    const ItemRef photo = disk.at("a.jpg");
    QStringList heard;

private:
    QObject m_observer;
};
}

TEST_F(ItemChanges, GoIntoTheFileAndThenTheCatalogAndAreAnnounced)
{
    iptcFullData inFile{.rating = 4, .hierarchicalKeywords = "Italy|Rome"};
    inFile.texts[IptcText::Keywords] = "from elsewhere\rItaly\rRome";
    inFile.texts[IptcText::City] = "Rome";
    tool->found.iptc = inFile.encode();
    // Rating and city equal what the file has, but the catalog knows neither yet, so they must
    // still arrive there.
    ItemChange change = rated(4);
    change.texts = {{IptcText::City, "Rome"}, {StringType::ContactCity, "Oslo"}};
    change.keywords.add = {"Italy|Rome"};
    change.tags.add = {"red"};
    change.captureDate = civilDateTime(2020, 1, 2, 3, 4, 5);
    ASSERT_EQ(changeItem(*photo, change), 0);
    ASSERT_EQ(tool->writes.size(), 1);
    EXPECT_EQ(tool->writes[0].first, disk.path("a.jpg"));
    EXPECT_EQ(photo->rating(), 4);
    EXPECT_EQ(itemText(*photo, u"XMPContactCity") + photo->iptcStringForType(IptcText::City), "OsloRome");
    // Italy and Rome are levels of the path Italy|Rome and so don't appear on their own. The
    // keyword from elsewhere stays: adding one merges with the file's list instead of replacing
    // it.
    EXPECT_THAT(photo->xmpMixedKeywordsForDisplay(), ElementsAre("Italy|Rome", "from elsewhere"));
    EXPECT_THAT(photo->finderTags(), ElementsAre("red"));
    EXPECT_EQ(feCopyItemTags(disk.path("a.jpg"), false), "red");
    EXPECT_EQ(photo->EXIFCrDate(), change.captureDate);
    const QStringList told = std::exchange(heard, {});
    EXPECT_THAT(told, ElementsAre("9a", "12c", "11exifdate", "13r"));

    // The same city again, and an empty headline where there is none, change nothing: no second
    // write and no notification.
    EXPECT_EQ(changeItem(*photo, withText(IptcText::City, "Rome")), 0);
    EXPECT_EQ(changeItem(*photo, withText(IptcText::Headline, "")), 0);
    EXPECT_EQ(tool->writes.size(), 1);
    EXPECT_TRUE(heard.isEmpty());
}

TEST_F(ItemChanges, ThatTheFileRefusesAreNotInTheCatalog)
{
    tool->answer.error = Result::DiskFull;
    EXPECT_EQ(changeItem(*photo, rated(3)), Result::DiskFull);
    EXPECT_EQ(photo->rating(), 0);
    EXPECT_TRUE(heard.isEmpty());
    // The tool would still answer with an error, so CatalogOnly can't have depended on it.
    // FileOnly is the reverse: the file is given 5 and the catalog stays at 3.
    EXPECT_EQ(changeItem(*photo, rated(3), ChangeWhere::CatalogOnly), 0);
    EXPECT_EQ(photo->rating(), 3);
    tool->answer.error = 0;
    EXPECT_EQ(changeItem(*photo, rated(5), ChangeWhere::FileOnly), 0);
    EXPECT_EQ(photo->rating(), 3);
}

TEST_F(ItemChanges, InTheCatalogOnlyDoNotHideWhatOtherProgramsHaveWrittenIntoTheFile)
{
    const pmrToken real = photo->realToken();
    const QString path = disk.path("a.jpg");
    dbUpdateDatesAndSizesForItem(real.catID, real.catItemID).ignore("checked below");
    ASSERT_TRUE(isFileAsKnown(real.catID, real.catItemID, path));
    // The file grows after the catalog has noted its size. If the rating took over the new size as
    // well, the file would count as known and what another program wrote would go unnoticed.
    ASSERT_TRUE(QFile::resize(path, 20));
    EXPECT_EQ(changeItem(*photo, rated(3), ChangeWhere::CatalogOnly), 0);
    EXPECT_FALSE(isFileAsKnown(real.catID, real.catItemID, path));
}

// For example, most USB sticks can't store any.
TEST_F(ItemChanges, AreMadeEvenIfTheFileRefusesTheTags)
{
    ItemChange change = rated(4);
    // A comma isn't allowed in a tag. Its error is returned although the rating has been made and
    // can be undone, so a result other than 0 doesn't mean that nothing has changed.
    change.tags.add = {"a comma, here"};
    EXPECT_EQ(changeItem(*photo, change), Result::CommaInTag);
    EXPECT_EQ(photo->rating(), 4);
    EXPECT_EQ(photo->finderTags(), QStringList());
    UndoManager::singleton().undo();
    EXPECT_EQ(photo->rating(), 0);
}

TEST_F(ItemChanges, AreRefusedBeforeAnythingIsTouched)
{
    ItemChange position, turn, tagged, badId, tooEarly;
    position.position = ExifPosition{41.9, 12.5};
    turn.turn = Turn::Left;
    tagged.tags.add = {"red"};
    badId.exifTexts = {{ExifText::ImageId, "short"}};
    tooEarly.dateCreated = civilDateTime(1903, 5, 6);
    const struct {
        const char *file;
        ItemChange change;
        int result;
    } cases[] = {
        {"notes.txt", withText(IptcText::Caption, "x"), Result::Failed},
        {"notes.txt", rated(3), Result::Ok}, // skipped
        {"notes.txt", position, Result::Failed},
        {"notes.txt", turn, Result::Failed},
        {"scan.exr", withText(IptcText::Caption, "x"), Result::Failed},
        {"a.jpg", badId, Result::BadParameter},
        {"a.jpg", tooEarly, Result::DateOutOfRange},
    };
    // A mere rating of notes.txt is skipped with Ok, whereas a caption, position or turn fails.
    // The empty lists at the end of the test confirm that the skipped one was neither written nor
    // announced.
    for (const auto &test : cases)
        EXPECT_EQ(changeItem(*disk.at(test.file), test.change), test.result) << test.file;
    EXPECT_EQ(changeItem(*disk.catalog, tagged), Result::Failed);

    // The preference stops changeItem() and the item's own setters alike, even for a label, which
    // needs no file. The catalog isn't an item, so its comment can still be set.
    Prefs::forbidChanges.set(true);
    EXPECT_EQ(changeItem(*photo, rated(3)), Result::ChangesForbidden);
    EXPECT_EQ(changeItem(*photo, tagged), Result::ChangesForbidden);
    EXPECT_EQ(photo->setLabelIndex(2), Result::ChangesForbidden);
    EXPECT_EQ(photo->setComment("x"), Result::ChangesForbidden);
    EXPECT_EQ(photo->setContentString("x"), Result::ChangesForbidden);
    EXPECT_EQ(photo->renameTo("c.jpg", false), Result::ChangesForbidden);
    EXPECT_EQ(photo->renameTo("c.jpg", true), Result::ChangesForbidden);
    EXPECT_EQ(photo->pleaseDelete(), Result::ChangesForbidden);
    EXPECT_FALSE(photo->isEditable());
    EXPECT_EQ(disk.catalog->setComment("x"), 0) << "not an item";
    // Has to be reset first, or the cases below would give ChangesForbidden instead of
    // FileNotFound. b.jpg still exists; only its volume is gone.
    Prefs::forbidChanges.reset();
    ASSERT_TRUE(QFile::remove(disk.path("a.jpg")));
    EXPECT_EQ(changeItem(*photo, rated(3)), Result::FileNotFound);
    disk.isMounted = false;
    EXPECT_EQ(changeItem(*disk.at("b.jpg"), rated(3)), Result::FileNotFound);
    EXPECT_TRUE(tool->writes.isEmpty());
    EXPECT_TRUE(photo->finderTags().isEmpty());
    EXPECT_TRUE(heard.isEmpty());
}

TEST_F(ItemChanges, NeverReachADifferentPhotoThatReplacedTheCatalogedOne)
{
    struct ReadPhotos : NotedWrites {
        PhotoFacts photoFacts(const QString &) override
        {
            ++reads;
            return facts;
        }
        PhotoFacts facts;
        int reads = 0;
    };
    const Installed<ReadPhotos> onDisk;
    ASSERT_EQ(dbUpdateDatesAndSizesForItem(disk.id(), disk.id("a.jpg")), 0);
    const QDateTime date = civilDateTime(2020, 1, 2, 3, 4, 5);
    ItemChange taken;
    taken.captureDate = date;
    // 60 goes into the upper 16 bits and 40 into the lower ones, which matches the size {40, 60}
    // in the facts below.
    storeField(photo, ItemField::MediaInfo, tmMediaInfo{MediaType::Jpeg, 1, 60 << 16 | 40}.encode());
    ASSERT_EQ(changeItem(*photo, taken), 0);
    ASSERT_EQ(changeItem(*photo, rated(1)), 0);
    EXPECT_EQ(onDisk->reads, 0) << "the catalog knows its size and date";

    // The added byte makes the file differ from the size the catalog knows, so that its facts have
    // to be read and compared. A failed assertion leaves only this lambda, not the test.
    const auto edit = [&] {
        QFile file(disk.path("a.jpg"));
        ASSERT_TRUE(file.open(QFile::Append) && file.write("x") == 1);
    };
    const PhotoFacts same = {convCFDateRefToTamblorTime(date), convNSDateToTMLongDateTime(date), {40, 60}};
    // Against 40 by 60, a photo of 30 by 40 passes as a crop of the same one, while 50 by 50 is
    // refused: it is wider and has 2500 pixels instead of 2400. Empty facts pass too. A date one
    // second later is refused although the minute agrees.
    const PhotoFacts cropped = {same.minute, same.exactDate, {30, 40}};
    const PhotoFacts larger = {same.minute, same.exactDate, {50, 50}};
    const PhotoFacts ofNextSecond = {same.minute, convNSDateToTMLongDateTime(date.addSecs(1)), same.size};
    const struct {
        PhotoFacts facts;
        int result;
    } cases[] = {{same, Result::Ok}, {cropped, Result::Ok}, {{}, Result::Ok},
        {ofNextSecond, Result::AnotherFile}, {larger, Result::AnotherFile}};
    for (int stars = 2; const auto &test : cases) {
        edit();
        onDisk->facts = test.facts;
        EXPECT_EQ(changeItem(*photo, rated(stars++)), test.result) << stars;
    }
    // The capture date, the first rating and the three accepted cases make five; the two refused
    // ones never got as far as the tool.
    EXPECT_EQ(onDisk->writes.size(), 5);
    EXPECT_EQ(photo->setComment("of the old one"), Result::AnotherFile);
    EXPECT_EQ(photo->comment(), QString());
    EXPECT_EQ(photo->renameTo("c.jpg", true), Result::AnotherFile);
    EXPECT_EQ(photo->setLabelIndex(2), 0) << "only the catalog has it";
}

TEST_F(ItemChanges, AreNotWrittenToAPhotoThatGetsTheNameMeanwhile)
{
    // Appends a byte at each write and answers the first with ChangedMeanwhile, as if another
    // program had been quicker. changeItem() must then look at the photo again: the same one gets
    // a second write, a different one ends in AnotherFile after the first.
    struct ChangedWhileWriting : NotedWrites {
        PhotoFacts photoFacts(const QString &) override { return now; }
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            const MetadataWritten written = NotedWrites::write(path, change);
            QFile file(path);
            EXPECT_TRUE(file.open(QFile::Append) && file.write("x") == 1);
            return writes.size() == 1 ? MetadataWritten{.error = Result::ChangedMeanwhile} : written;
        }
        PhotoFacts now;
    };
    const QDateTime date = civilDateTime(2020, 1, 2, 3, 4, 5);
    ItemChange taken;
    taken.captureDate = date;
    ASSERT_EQ(changeItem(*photo, taken), 0);
    const PhotoFacts same = {convCFDateRefToTamblorTime(date), convNSDateToTMLongDateTime(date)};
    const PhotoFacts another = {same.minute, convNSDateToTMLongDateTime(date.addSecs(1))};
    ItemChange undo = rated(3);
    // A change that takes another one back has to pass the same check as a new one.
    undo.takesBack = std::make_shared<TakenBack>(TakenBack{std::make_shared<MetadataChange>()});
    const struct {
        ItemChange change;
        PhotoFacts now;
        int result;
        qsizetype writes;
    } cases[] = {{rated(3), another, Result::AnotherFile, 1}, {rated(3), same, Result::Ok, 2},
        {undo, another, Result::AnotherFile, 1}, {undo, same, Result::Ok, 2}};
    for (const auto &test : cases) {
        // Makes the file known again before each case, as the one before has lengthened it. The
        // new tool also starts with an empty list of writes, on which its first answer depends.
        ASSERT_EQ(dbUpdateDatesAndSizesForItem(disk.id(), disk.id("a.jpg")), 0);
        const Installed<ChangedWhileWriting> onDisk;
        onDisk->now = test.now;
        const std::optional<quint64> knownSize = photo->size();
        EXPECT_EQ(changeItem(*photo, test.change), test.result);
        EXPECT_EQ(onDisk->writes.size(), test.writes);
        EXPECT_EQ(photo->size(), knownSize) << "so the next update reads the file again";
    }
}

TEST_F(ItemChanges, OfALabelNeedNoFileButCanWriteItsNameThere)
{
    EXPECT_EQ(photo->setLabelIndex(2), 0);
    EXPECT_TRUE(tool->writes.isEmpty());
    // With this preference a label also goes into the file by name, label 0 as "None". The file
    // comes second here: neither a full disk nor an absent volume keeps the label out of the
    // catalog, and all five calls are announced.
    Prefs::readColorLabels.set(true);
    EXPECT_EQ(photo->setLabelIndex(3), 0);
    EXPECT_EQ(photo->setLabelIndex(0), 0);
    ASSERT_EQ(tool->writes.size(), 2);
    EXPECT_EQ(tool->writes[0].second.label, prefGetLabelName(3));
    EXPECT_EQ(tool->writes[1].second.label, "None");
    tool->answer.error = Result::DiskFull;
    EXPECT_EQ(photo->setLabelIndex(4), 0);
    disk.isMounted = false;
    EXPECT_EQ(photo->setLabelIndex(5), 0);
    Prefs::readColorLabels.reset();
    EXPECT_EQ(photo->currentLabelIndex(), 5);
    EXPECT_EQ(heard.size(), 5);
}

TEST_F(ItemChanges, APresetCarriesValuesToAnotherItem)
{
    // Notes the albums instead of changing real ones. QMap sorts its keys, so Best comes before
    // Trips|North although the preset names it second.
    struct NotedAlbums : Albums {
        void addToAlbums(const QMap<QString, ItemList> &items) override { added = items.keys(); }
        QStringList added;
    };
    const Installed<NotedAlbums> albums;
    // The rating 7 is lowered to 5, as the text below shows. A person ends with a line break, so
    // the comma in "Doe, Jane" belongs to the name, whereas commas separate keywords.
    ItemChange change =
        changeOfPreset("<xmpContactCity>Oslo</xmpContactCity><xmpRating>7</xmpRating>"
                       "<xmpKeywords>sea, ice</xmpKeywords><xmpPersons>Doe, Jane\n</xmpPersons>"
                       "<xmpCity>Bergen</xmpCity><xmpAltText>Round</xmpAltText>"
                       "<xmpCatalogSet>Trips|North\nBest</xmpCatalogSet>"
                       "<xmpAllAnnotations>Film=Agfa</xmpAllAnnotations>");
    change.comment = "Früh";
    change.tags.add = {"red"};
    change.labelIndex = 2;
    change.captureDate = change.dateCreated = civilDateTime(2020, 1, 2, 3, 4, 5);
    change.position = ExifPosition{.latitude = -41.5, .longitude = 12.25, .azimuth = 90};
    ASSERT_EQ(changeItem(*photo, change), 0);
    EXPECT_THAT(albums->added, ElementsAre("Best", "Trips|North"));
    // Comment, tags, albums and position were set above but aren't part of a preset that is kept.
    // The day isn't padded, hence 2020-01-2.
    EXPECT_EQ(presetOfItem(*photo, PresetFor::KeepingAsPreset).toStdString(),
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<XMPPreset>\n<xmpCity>Bergen</xmpCity>\n"
        "<xmpKeywords>sea, ice</xmpKeywords>\n<xmpDate>2020-01-2 03:04:05</xmpDate>\n<xmpPersons>Doe, "
        "Jane\n</xmpPersons>\n<xmpRating>5</xmpRating>\n"
        "<xmpLabelName>"
            + prefGetLabelName(2).toStdString()
            + "</xmpLabelName>\n<xmpAllAnnotations>Film=Agfa</xmpAllAnnotations>\n"
              "<xmpContactCity>Oslo</xmpContactCity>\n<xmpAltText>Round</xmpAltText>\n</XMPPreset>\n");

    // Without KeepingAsPreset the text also carries the position, which is how b.jpg gets its
    // latitude of -41.5.
    const QString copied = presetOfItem(*photo);
    const ItemRef other = disk.at("b.jpg");
    ASSERT_EQ(changeItem(*other, changeOfPreset(copied)), 0);
    EXPECT_EQ(presetOfItem(*other), copied);
    EXPECT_EQ(other->geotag()->latitude, -41.5);
    EXPECT_TRUE(presetOfItem(*disk.at("notes.txt")).isNull());
}

TEST_F(ItemChanges, OfManyItemsAreWrittenInParallelButOnlyOncePerFile)
{
    struct SlowWrites : NotedWrites {
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            mostAtOnce = std::max(mostAtOnce.load(), ++atOnce);
            // Long enough for writes on different threads to overlap; otherwise mostAtOnce could
            // stay at 1 although they run in parallel.
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            --atOnce;
            return NotedWrites::write(path, change);
        }
        std::atomic<int> atOnce = 0, mostAtOnce = 0;
    };
    const Installed<SlowWrites> slow;
    int told = 0;
    QObject observer;
    Notifications::center().observe(Notify::ItemsMetadataChanged, &observer, [&] { ++told; });
    ItemChange turn;
    turn.turn = Turn::Left;
    const ItemList items{photo, disk.at("b.jpg"), disk.at("a.jpg"), disk.at("a.jpeg"), disk.at("notes.txt")};
    // a.jpg is in the list twice. A second write would turn it once more, so three items must give
    // two writes, one for each file. A single notification covers the whole job.
    EXPECT_TRUE(changeItems({items[0], items[1], items[2]}, {Text::Rating, Text::ToWriteGeotag},
        [&](const VextalItem &) { return turn; }));
    EXPECT_EQ(slow->writes.size(), 2);
    EXPECT_EQ(slow->mostAtOnce, std::min(2, 2 * QThread::idealThreadCount()));
    EXPECT_EQ(told, 1);
    // These two may share a sidecar.
    slow->mostAtOnce = 0;
    EXPECT_TRUE(changeItems({items[0], items[3]}, {Text::Rating, Text::ToWriteGeotag},
        [](const VextalItem &) { return rated(3); }));
    EXPECT_EQ(slow->mostAtOnce, 1);
    EXPECT_EQ(items[3]->rating(), 3);
}

TEST_F(ItemChanges, EndCleanlyIfTheDiskDisappearsBetweenFilesThatMayShareASidecar)
{
    struct DiskGoesAway : NotedWrites {
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            // The disk goes away during the first write, which still ends well and reaches the
            // catalog. Both files may share a sidecar and are written in turn, so the second one
            // finds no disk, and a single alert reports it.
            RunLoop::onMain([this] { *isMounted = false; }, true);
            return NotedWrites::write(path, change);
        }
        bool *isMounted = nullptr;
    };
    const Installed<DiskGoesAway> tool;
    tool->isMounted = &disk.isMounted;
    const AnsweredAlerts people;
    EXPECT_FALSE(changeItems({photo, disk.at("a.jpeg")}, {Text::Rating, Text::ToWriteGeotag},
        [](const VextalItem &) { return rated(3); }));
    EXPECT_EQ(photo->rating(), 3);
    EXPECT_EQ(people.shown.size(), 1);
}

TEST_F(ItemChanges, OfManyItemsCauseOneQuestionIfTheirDiskIsExchanged)
{
    int asked = 0;
    disk.isCertain = false;
    // The second answer is no, given only after the loop has run for a moment in which other
    // threads could ask too. A count of 2 shows that they accept this answer instead of asking
    // again, and no file is written.
    disk.whenAsked = [&] {
        if (++asked == 1) // before the first file
            return true;
        RunLoop::runFor(0.1); // the other threads want to go on
        return false;
    };
    EXPECT_FALSE(changeItems({photo, disk.at("b.jpg")}, {Text::Rating, Text::ToWriteGeotag},
        [](const VextalItem &) { return rated(3); }));
    EXPECT_EQ(asked, 2);
    EXPECT_TRUE(tool->writes.isEmpty());
}

TEST_F(ItemChanges, OfManyItemsReportFailuresOnce)
{
    const AnsweredAlerts people;
    // Two of the three can't take a caption. They share one alert and don't keep the photo from
    // getting its text.
    EXPECT_FALSE(
        changeItems({photo, disk.at("notes.txt"), disk.at("scan.exr")}, {Text::Rating, Text::ToWriteGeotag},
            [](const VextalItem &) { return withText(IptcText::Caption, "x"); }));
    EXPECT_EQ(people.shown.size(), 1);
    EXPECT_EQ(photo->iptcStringForType(IptcText::Caption), "x");
}

TEST_F(ItemChanges, StopAtAnUpdateSoThatNoValueReachesTheWrongItem)
{
    struct UpdateMeanwhile : NotedWrites {
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            // During the write the entry gets another name and the catalog announces an update.
            // From then on its number may stand for a different file, so the rating must not be
            // stored: it stays 0, and one alert tells that the job has stopped.
            const auto update = [this] {
                storeField(photo, ItemField::Name, "another.jpg");
                Notifications::center().post(Notify::CatalogUpdated, dbGetCatalogToken(photo->itemID()));
            };
            RunLoop::onMain(update, true);
            return NotedWrites::write(path, change);
        }
        ItemRef photo;
    };
    const Installed<UpdateMeanwhile> update;
    update->photo = photo;
    const AnsweredAlerts people;
    EXPECT_FALSE(changeItems(
        {photo}, {Text::Rating, Text::ToWriteGeotag}, [](const VextalItem &) { return rated(3); }));
    EXPECT_EQ(people.shown.size(), 1);
    EXPECT_EQ(photo->rating(), 0);
}

TEST_F(ItemChanges, InProgressAreInTheCatalogWhenTheProgramQuits)
{
    struct QuitMeanwhile : NotedWrites {
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            // Must not wait for the main thread, because that one, while it handles Quitting, has
            // to wait for this write and store its value; each would block the other. The pause
            // lets quit() begin before the write is done.
            RunLoop::onMain([this] { quit(); }, false);
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            return NotedWrites::write(path, change);
        }
        std::function<void()> quit;
    };
    const Installed<QuitMeanwhile> quitting;
    int ratingAtTheEnd = 0;
    quitting->quit = [&] {
        Notifications::center().post(Notify::Quitting);
        // Read directly after post() returns: the value must be in the catalog by then, as a
        // program that quits does nothing more for it.
        ratingAtTheEnd = photo->rating();
    };
    EXPECT_FALSE(changeItems({photo, disk.at("a.jpeg")}, {Text::Rating, Text::ToWriteGeotag},
        [](const VextalItem &) { return rated(3); }));
    EXPECT_EQ(ratingAtTheEnd, 3);
}

TEST_F(ItemChanges, OfAPositionCanBeUndoneInOneStep)
{
    const ItemRef other = disk.at("b.jpg");
    ItemChange change;
    change.position = ExifPosition{10, 20};
    ASSERT_EQ(changeItem(*photo, change), 0);
    change.position = ExifPosition{30, 40};
    ASSERT_TRUE(changeItems({photo, other}, {Text::WritingPositions, Text::ToWriteGeotag},
        [&](const VextalItem &) { return change; }));
    // One undo takes back the whole job, yet each item returns to its own former state: a.jpg to
    // latitude 10, b.jpg to no position at all.
    UndoManager::singleton().undo();
    EXPECT_EQ(photo->geotag()->latitude, 10);
    EXPECT_FALSE(other->hasGeotag());
    // The first change made one write and the job two, so those of the undo are numbers 3 and 4,
    // counted from 0. The order of the two files isn't fixed, so the removal can be either of
    // them.
    EXPECT_TRUE(tool->writes.last().second.removesPosition || tool->writes.at(3).second.removesPosition);
    UndoManager::singleton().redo();
    EXPECT_EQ(other->geotag()->latitude, 30);
    // The manager outlives the test, so steps that refer to its items have to go.
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(ItemChanges, LeaveNothingBehindWhenUndone)
{
    ItemChange described, placed, taken;
    described.exifTexts = {{ExifText::Software, "x"}};
    placed.position = ExifPosition{10, 20};
    taken.captureDate = civilDateTime(2020, 1, 2, 3, 4, 5);
    // A date that is known to the minute only. The seconds of a later change must not linger after
    // its undo.
    const QByteArray dateInMinutes = exifDataRecord{.exifVersion = 1, .exifDateTime = 100'000}.encode();
    for (const QByteArray &exif : {QByteArray(), dateInMinutes}) {
        ASSERT_EQ(editItem(disk.id(), disk.id("a.jpg"),
                      [&](ItemEditor &editor) { return editor.setField(ItemField::Exif, exif); }),
            0);
        for (const ItemChange &change : {described, placed, taken, rated(3)}) {
            ASSERT_EQ(changeItem(*photo, change), 0);
            EXPECT_TRUE(photo->hasEXIF() || photo->hasIPTC());
            UndoManager::singleton().undo();
            // Compares the bytes: a record that the change had to create must disappear again and
            // not stay behind without values.
            EXPECT_EQ(photo->getEXIFDataPtr(), exif);
            EXPECT_FALSE(photo->hasIPTC());
            EXPECT_EQ(photo->EXIFCaptureDateSecondsString(), QString()) << "the catalog didn't know them";
        }
    }
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(ItemChanges, NameTheirUndoStepAndScriptsAddNone)
{
    UndoManager &history = UndoManager::singleton();
    const ItemList items = {photo, disk.at("b.jpg")};
    const ItemChangeJob job = {Text::Rating, Text::ToWriteGeotag, ChangeWhere::CatalogOnly};
    const auto rate = [&](int stars) {
        return changeItems(items, job, [=](const VextalItem &) { return rated(stars); });
    };
    {
        // Changes add no step while this scope exists. The block ends it, so that the ratings
        // below can add theirs.
        const UndoScope script(UndoScope::Of::Script);
        ASSERT_TRUE(rate(1));
        EXPECT_EQ(photo->setComment("of a script"), 0);
    }
    EXPECT_FALSE(history.canUndo());
    ASSERT_TRUE(rate(1)); // the rating they already have
    EXPECT_FALSE(history.canUndo());
    ASSERT_TRUE(rate(4));
    // A job is named after its text and the number of its items, a single change after its field,
    // as "Caption Writer" below.
    EXPECT_EQ(history.undoName(), "Rating of 2 Items");
    history.undo();
    EXPECT_EQ(photo->rating(), 1);
    history.removeAllActions(qApp);
    EXPECT_EQ(changeItem(*photo, withText(IptcText::CaptionWriter, "Ann")), 0);
    EXPECT_EQ(history.undoName(), "Caption Writer");
    history.removeAllActions(qApp);
}

TEST_F(ItemChanges, CannotBeUndoneWhileChangesAreForbidden)
{
    const AnsweredAlerts people;
    ItemChange change;
    change.position = ExifPosition{10, 20};
    ASSERT_EQ(changeItem(*photo, change), 0);
    Prefs::forbidChanges.set(true);
    // The undo meets the same preference as a new change would: the position stays, nothing more
    // is written, and the alert has to give the reason.
    UndoManager::singleton().undo();
    Prefs::forbidChanges.reset();
    EXPECT_TRUE(photo->hasGeotag());
    EXPECT_EQ(tool->writes.size(), 1);
    ASSERT_EQ(people.shown.size(), 1);
    EXPECT_TRUE(people.shown[0].information.contains(resultText(Result::ChangesForbidden)));
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(ItemChanges, StayInTheStepWhileTheirDiskIsFull)
{
    struct OneDiskIsFull : NotedWrites {
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            const MetadataWritten written = NotedWrites::write(path, change);
            return isFull && path.endsWith("b.jpg") ? MetadataWritten{.error = Result::DiskFull} : written;
        }
        std::atomic<bool> isFull = false;
    };
    const Installed<OneDiskIsFull> tool;
    const AnsweredAlerts people;
    const ItemRef other = disk.at("b.jpg");
    ASSERT_TRUE(changeItems({photo, other}, {Text::Rating, Text::ToWriteGeotag},
        [](const VextalItem &) { return withText(IptcText::Caption, "replaced"); }));
    tool->isFull = true;
    UndoManager &history = UndoManager::singleton();
    // Each undo restores what it can. a.jpg is done at the first press, while b.jpg keeps the step
    // alive and causes one more alert per press, until there is room again and the step is used
    // up.
    for (int press = 1; press <= 3; ++press) {
        history.undo();
        EXPECT_EQ(people.shown.size(), press);
        EXPECT_EQ(photo->iptcStringForType(IptcText::Caption), "");
        EXPECT_EQ(other->iptcStringForType(IptcText::Caption), "replaced");
    }
    tool->isFull = false;
    history.undo();
    EXPECT_EQ(other->iptcStringForType(IptcText::Caption), "");
    EXPECT_FALSE(history.canUndo());
    history.removeAllActions(qApp);
}

TEST_F(ItemChanges, UseValuesThatOnlyTheFileHad)
{
    const QString id(32, 'a');
    const ExifPosition exact = {.latitude = 48.123456789, .longitude = 11.5, .altitude = 519.5};
    // The catalog knows no position for a.jpg, but the write reports the one it replaced in the
    // file. Undo has to write back exactly that, with all its decimals, instead of removing the
    // position.
    tool->answer.formerPosition = exact;
    ItemChange change;
    change.position = ExifPosition{10, 20};
    ASSERT_EQ(changeItem(*photo, change), 0);
    UndoManager::singleton().undo();
    EXPECT_EQ(tool->writes.last().second.position->latitude, exact.latitude);
    UndoManager::singleton().removeAllActions(qApp);

    exifDataRecord inFile{.exifVersion = 1};
    inFile.exifStrings[ExifText::ImageId] = id;
    inFile.exifGPSVersion = 1;
    exifSetPosition(inFile, exact.latitude, exact.longitude);
    tool->found.exif = inFile.encode();
    change.exifTexts = {{ExifText::ImageId, QString(32, 'b')}};
    // With fillsGaps a value that the file already has wins: the ID stays 32 times a, and the one
    // made of b is dropped. The position comes along from the file's record, compared with a small
    // tolerance.
    change.fillsGaps = true;
    const ItemRef other = disk.at("b.jpg");
    ASSERT_EQ(changeItem(*other, change), 0);
    EXPECT_EQ(other->exifTag(ExifText::ImageId), id);
    EXPECT_NEAR(other->geotag()->latitude, exact.latitude, 1e-5);
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(ItemChanges, TellWhichTextsOfOtherProgramsTheyReplaced)
{
    QStringList told;
    QObject window;
    Notifications::center().observe(
        Notify::UnseenTextsReplaced, &window, [&](const QString &texts) { told << texts; });
    ASSERT_EQ(dbUpdateDatesAndSizesForItem(disk.id(), disk.id("a.jpg")), 0);
    ASSERT_EQ(changeItem(*photo, withText(IptcText::Caption, "Class")), 0);
    // A report is due only if the file was otherwise changed and a text is really lost. It isn't
    // lost if it is empty, equals the catalog's text apart from white space at its ends, or lives
    // on within the typed one.
    const struct {
        const char *inFile, *typed;
        bool isOtherwiseChanged, isUnseen;
    } cases[] = {{"Class of 1910", "School", true, true}, {"Class of 1910", "School", false, false},
        {" Class\n", "School", true, false}, {"", "School", true, false},
        {"Class of 1910", "Class of 1910, Anna", true, false}};
    for (const auto &test : cases) {
        tool->answer.formerTexts = {{IptcText::Caption, test.inFile}};
        tool->answer.hasOtherChanges = test.isOtherwiseChanged;
        ASSERT_EQ(changeItem(*photo, withText(IptcText::Caption, test.typed)), 0);
        const QStringList expected = test.isUnseen ? QStringList{"a.jpg: Class of 1910"} : QStringList();
        EXPECT_EQ(std::exchange(told, {}), expected) << test.inFile << ", " << test.typed;
        tool->answer = {.wroteFile = true};
        UndoManager::singleton().undo();
        // Where the replaced text was unseen, undo brings back what the file had and not "Class",
        // which the catalog had before the change.
        EXPECT_EQ(
            photo->iptcStringForType(IptcText::Caption), QString(test.isUnseen ? test.inFile : "Class"));
        ASSERT_EQ(changeItem(*photo, withText(IptcText::Caption, "Class")), 0);
    }
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(ItemChanges, AlsoTellOfTextsThatReachTheCatalogWhileTheFileIsBeingWritten)
{
    struct SlowTool : NotedWrites {
        MetadataWritten write(const QString &, const MetadataChange &) override
        {
            // This inner change is for the catalog alone, so it doesn't come back to write(). It
            // puts "theirs" there while the outer change is still under way.
            EXPECT_EQ(changeItem(*photo, withText(IptcText::Caption, "theirs"), ChangeWhere::CatalogOnly), 0);
            return {.wroteFile = true,
                .hasOtherChanges = hasOtherChanges,
                .formerTexts = {{IptcText::Caption, "theirs"}}};
        }
        ItemRef photo;
        bool hasOtherChanges = true; // false if the catalog has heard of them just before
    };
    Installed<SlowTool> slow;
    slow->photo = photo;
    QStringList told;
    QObject window;
    Notifications::center().observe(
        Notify::UnseenTextsReplaced, &window, [&](const QString &texts) { told << texts; });
    ASSERT_EQ(changeItem(*photo, withText(IptcText::Caption, "ours")), 0);
    EXPECT_THAT(told, ElementsAre("a.jpg: theirs"));
    // The file now reports no other changes, but "theirs" still wasn't in the catalog when this
    // change began, so it is told once more. The list keeps the first report, hence 2.
    slow->hasOtherChanges = false;
    ASSERT_EQ(changeItem(*photo, withText(IptcText::Caption, "ours again")), 0);
    EXPECT_EQ(told.size(), 2);
    UndoManager::singleton().removeAllActions(qApp);
}

TEST_F(ItemChanges, ReachAFileInTwoCatalogsOnlyOnce)
{
    struct KeepingFile : NotedWrites {
        MetadataWritten write(const QString &path, const MetadataChange &change) override
        {
            const std::lock_guard lock(mutex);
            writes.append({path, change});
            // Keeps the first ID and ignores later ones, like a file whose gap has been filled.
            if (imageId.isEmpty())
                imageId = change.exifTexts.value(ExifText::ImageId);
            return {};
        }
        MetadataRecords read(quint32, const QString &) override
        {
            exifDataRecord exif{.exifVersion = 1};
            exif.exifStrings[ExifText::ImageId] = imageId;
            return {.exif = exif.encode()};
        }
        std::function<Result()> readAgain(quint32, quint32, const QString &, bool) override
        {
            return [this] {
                ++timesRead;
                return Result::Ok;
            };
        }
        QString imageId;
        int timesRead = 0;
    };
    const SampleVolume sameDisk{library, {{"a.jpg", 10}}};
    // With the medium at the path of disk, a.jpg of either volume leads to the same file.
    const Installed<MediumAt> medium(disk.path());
    const Installed<KeepingFile> file;
    const ItemList items = {photo, sameDisk.at("a.jpg")};
    const ItemChangeJob job = {Text::Rating, Text::ToWriteGeotag};
    // Written once per catalog, the photo would be turned twice. One write has to serve both,
    // while the file is read again for each of the two entries, so timesRead is 2.
    ASSERT_TRUE(changeItems(items, job, [](const VextalItem &) {
        ItemChange change;
        change.turn = Turn::Left;
        return change;
    }));
    EXPECT_EQ(file->writes.size(), 1);
    EXPECT_EQ(file->timesRead, 2);

    ASSERT_TRUE(changeItems(items, job, [](const VextalItem &item) {
        ItemChange change;
        // Each catalog proposes its own ID, padded to 32 characters: catalog 7 would give 31 zeros
        // and a 7. The one written first wins, and both catalogs must end up with it, or they
        // would disagree about one file.
        change.exifTexts = {{ExifText::ImageId, QString::number(item.catalogID()).rightJustified(32, '0')}};
        change.fillsGaps = true;
        return change;
    }));
    for (const ItemRef &item : items)
        EXPECT_EQ(item->exifTag(ExifText::ImageId), file->imageId);
}

TEST_F(ItemChanges, AreKnownToScriptsByName)
{
    const struct {
        const char *name;
        QVariant value;
        // No result at all means that the name can't be set, as with size; BadParameter means that
        // the value is wrong for it.
        std::optional<Result> result;
    } cases[] = {
        {"IPTCCaption", "A dome", Result(Result::Ok)},
        {"XMPContactCity", "Oslo", Result(Result::Ok)},
        {"rating", 4, Result(Result::Ok)},
        {"rating", 6, Result(Result::BadParameter)},
        {"IPTCPersons", QStringList{"Ann", "Bo"}, Result(Result::Ok)},
        {"IPTCPersons", QVariantMap{{"Ann", 1}}, Result(Result::BadParameter)},
        {"IPTCKeywordsWithComma", QStringList("Smith, John"), Result(Result::Ok)},
        {"IPTCCaption", QVariantMap(), Result(Result::BadParameter)},
        {"EXIFCrDate", "2024-05-17T09:30:00", Result(Result::Ok)},
        {"EXIFCaptureDateISO", "yesterday", Result(Result::BadParameter)},
        {"XMPDate", "1970-01-01T00:00:00", Result(Result::Ok)},
        {"XMPDate", "1960-01-01T00:00:00", Result(Result::BadParameter)},
        {"EXIFImageID", "short", Result(Result::BadParameter)},
        {"EXIFImageID", "", Result(Result::BadParameter)},
        {"geoTagFromXMLString", "<XMLGeoTag></XMLGeoTag>", Result(Result::BadParameter)},
        {"GPSValueString", "41.5, -12.25", Result(Result::Ok)},
        {"batchXMPAndMetadata", "My preset", Result(Result::BadParameter)},
        {"size", 7, std::nullopt},
    };
    // The cases run in order on one item. For rating, persons and caption a refused value follows
    // an accepted one, so the checks after the loop also show that a refusal leaves the former
    // value alone. A rating of 6 is refused here, while a preset lowers 7 to 5.
    for (const auto &[name, value, result] : cases)
        EXPECT_EQ(setItemValue(*photo, name, value), result) << name;
    EXPECT_EQ(setItemValue(*disk.catalog, "rating", 4), Result(Result::Failed));
    // changeItem() skips a rating of notes.txt with Ok; set by name, the same rating fails.
    EXPECT_EQ(setItemValue(*disk.at("notes.txt"), "rating", 4), Result(Result::Failed));
    EXPECT_EQ(itemText(*photo, u"IPTCCaption") + itemText(*photo, u"XMPContactCity"), "A domeOslo");
    EXPECT_EQ(photo->rating(), 4);
    EXPECT_THAT(photo->xmpPersonsArray(), ElementsAre("Ann", "Bo"));
    EXPECT_THAT(photo->iptcKeywords(), ElementsAre("Smith, John"));
    EXPECT_EQ(photo->EXIFCrDate(), civilDateTime(2024, 5, 17, 9, 30, 0));
    EXPECT_EQ(photo->geotag()->longitude, -12.25);
}
