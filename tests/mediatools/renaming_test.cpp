/*
 * Renames files in batches on sample volumes and compares the names on disk with those in the
 * catalog, before and after undoing and redoing. renameInBatch() gets the items, a template and
 * the first index as text, and the order of the items decides who gets which number. As the files
 * contain their original paths, formerNames() can tell a real swap from one where nothing moved.
 * Replacements for the file layer make single renames fail or cancel the batch, and the recorded
 * alerts show what was reported.
 */
#include "catalog/entries/itemeditor.h"
#include "catalog/fixtures/samplevolume.h"
#include "core/base/undo.h"
#include "core/feedback/modalprogress.h"
#include "mediatools/renaming/batchrename.h"
#include "mediatools/renaming/newnames.h"
#include "mediatools/windows/renamer.h"
#include "platform/files/filelayer.h"
#include "search/found/founditems.h"
#include "support/dialogs.h"
#include "support/filecontent.h"

#include <QElapsedTimer>
#include <QLabel>
#include <QLineEdit>
#include <QTest>
#include <cerrno>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
class BatchRenames : public testing::Test {
protected:
    // Keeps the order of the paths, because "[index]" counts in this order.
    ItemList items(const QStringList &paths) const
    {
        ItemList list;
        for (const QString &path : paths)
            list << disk.at(path);
        return list;
    }

    const AnsweredAlerts alerts;
    const SampleLibrary library;
    SampleVolume disk{
        library, {{"a/IMG_1.JPG"}, {"a/IMG_1.xmp"}, {"a/IMG_2.JPG"}, {"b/notes"}, {"b/Trip.1"}}};
    UndoManager &history = UndoManager::singleton();
};

// Every file of a SampleVolume contains its original path.
QStringList formerNames(const SampleVolume &volume)
{
    // Lines such as "a/Trip.JPG was a/IMG_1.JPG", in the order of the current names. A list of
    // names alone would look the same after a swap.
    QStringList names;
    for (const QString &name : volume.filesOnDisk()) {
        QFile file(volume.path(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        names << name + " was " + QString::fromUtf8(file.readAll());
    }
    return names;
}

// While this exists, the file can't be renamed.
class StuckFile : public platform::FileLayer {
public:
    // Takes the place of the file layer for the whole process, and the destructor restores the
    // default. So only one such object may exist at a time.
    explicit StuckFile(const QByteArray &name)
        : m_name(name)
    {
        platform::setFileLayer(this);
    }
    ~StuckFile() override { platform::setFileLayer(nullptr); }
    int rename(const char *from, const char *to, unsigned flags) override
    {
        errno = EACCES;
        // Only the old name counts. Another file can still be renamed to this name, and all other
        // renames reach the disk.
        return QByteArrayView(from).endsWith(m_name) ? -1 : FileLayer::rename(from, to, flags);
    }

private:
    const QByteArray m_name;
};
}

TEST_F(BatchRenames, CanBeUndoneAndRedoneInOneStep)
{
    const QStringList before = disk.filesOnDisk();
    // With false, only the catalog gets the new name. From here on it differs from the disk, so
    // undoing has to restore two different lists of names.
    ASSERT_EQ(disk.at("b/Trip.1")->renameTo("Only here.1", false), 0);
    ASSERT_EQ(disk.at("a/IMG_2.JPG")->renameTo("Sunset", false), 0); // the file keeps its extension
    const QStringList shown = disk.filesInCatalog();
    // The first index sets the number of digits: "09" is followed by 10, 11 and 12. IMG_1.xmp goes
    // along with its photo without using up a number, so four items are counted. "Trip.1" keeps
    // its ".1" as an extension.
    renameInBatch(items({"a/IMG_1.JPG", "a/Sunset", "b/notes", "b/Only here.1"}), "Trip_[index]", "09");
    const QStringList after = disk.filesOnDisk();
    EXPECT_THAT(
        after, ElementsAre("a/Trip_09.JPG", "a/Trip_09.xmp", "a/Trip_10.JPG", "b/Trip_11", "b/Trip_12.1"));
    EXPECT_EQ(disk.filesInCatalog(), after);
    EXPECT_EQ(history.undoName(), "Rename of 4 Items");
    for (int round = 0; round < 2; ++round) {
        history.undo();
        EXPECT_EQ(disk.filesOnDisk(), before);
        EXPECT_EQ(disk.filesInCatalog(), shown);
        history.redo();
        EXPECT_EQ(disk.filesOnDisk(), after);
        EXPECT_EQ(disk.filesInCatalog(), after);
    }
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(BatchRenames, GiveFilesTheNamesThatOnlyTheCatalogHad)
{
    ASSERT_EQ(disk.at("a/IMG_2.JPG")->renameTo("Bride.JPG", false), 0);
    // "[name]" stands for the name in the catalog, so the file on disk becomes Bride.JPG. Undoing
    // gives the file its old name but leaves the catalog's own name alone.
    renameInBatch(items({"a/Bride.JPG"}), "[name]", "1");
    EXPECT_THAT(disk.filesOnDisk(), testing::Contains("a/Bride.JPG"));
    history.undo();
    EXPECT_THAT(disk.filesOnDisk(), testing::Contains("a/IMG_2.JPG"));
    EXPECT_THAT(disk.filesInCatalog(), testing::Contains("a/Bride.JPG"));
}

TEST_F(BatchRenames, CanUseNamesThatOtherFilesStillHave)
{
    // The first file is to be called IMG_2.JPG while the second still has this name, so the second
    // must move first.
    renameInBatch(items({"a/IMG_1.JPG", "a/IMG_2.JPG"}), "IMG_[index]", "2");
    EXPECT_THAT(disk.filesOnDisk().filter("JPG"), ElementsAre("a/IMG_2.JPG", "a/IMG_3.JPG"));
    EXPECT_TRUE(alerts.shown.isEmpty());
    history.undo();
    EXPECT_THAT(disk.filesOnDisk().filter("JPG"), ElementsAre("a/IMG_1.JPG", "a/IMG_2.JPG"));
}

TEST_F(BatchRenames, CanSwapNames)
{
    const SampleVolume photos(
        library, {{"IMG_1.JPG"}, {"IMG_1.xmp"}, {"IMG_2.JPG"}, {"IMG_3.CR2"}, {"IMG_3.xmp"}, {"IMG_4.JPG"}});
    const QStringList before = formerNames(photos);
    // The numbers change from 4 to 1, 3 to 2, 1 to 3 and 2 to 4. The sidecars of 1 and 3 must move
    // with their photos and not be mixed up on the way.
    renameInBatch(
        {photos.at("IMG_4.JPG"), photos.at("IMG_3.CR2"), photos.at("IMG_1.JPG"), photos.at("IMG_2.JPG")},
        "IMG_[index]", "1");
    const QStringList after = formerNames(photos);
    EXPECT_THAT(after,
        ElementsAre("IMG_1.JPG was IMG_4.JPG", "IMG_2.CR2 was IMG_3.CR2", "IMG_2.xmp was IMG_3.xmp",
            "IMG_3.JPG was IMG_1.JPG", "IMG_3.xmp was IMG_1.xmp", "IMG_4.JPG was IMG_2.JPG"));
    EXPECT_EQ(photos.filesInCatalog(), photos.filesOnDisk());
    history.undo();
    EXPECT_EQ(formerNames(photos), before);
    EXPECT_EQ(photos.filesInCatalog(), photos.filesOnDisk());
    history.redo();
    EXPECT_EQ(formerNames(photos), after);
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(BatchRenames, TakeTheEditsOfOtherProgramsAlong)
{
    const SampleVolume photos(library,
        {{"IMG_1.JPG"}, {"IMG_1_01.JPG.xmp"}, {"IMG_2.JPG"}, {"IMG_2.JPG.pp3"}, {"IMG_2_01.JPG.xmp"},
            {"IMG_2_02.JPG.xmp"}, {"IMG_2.JPG.dop"}, {"IMG_2.AAE"}});
    const QStringList before = formerNames(photos);
    // Only the part that names the photo changes. IMG_2_01.JPG.xmp becomes IMG_1_01.JPG.xmp and
    // keeps its "_01", although the other photo has a file with exactly this name at the start.
    renameInBatch({photos.at("IMG_2.JPG"), photos.at("IMG_1.JPG")}, "IMG_[index]", "1");
    EXPECT_THAT(formerNames(photos),
        ElementsAre("IMG_1.AAE was IMG_2.AAE", "IMG_1.JPG was IMG_2.JPG", "IMG_1.JPG.dop was IMG_2.JPG.dop",
            "IMG_1.JPG.pp3 was IMG_2.JPG.pp3", "IMG_1_01.JPG.xmp was IMG_2_01.JPG.xmp",
            "IMG_1_02.JPG.xmp was IMG_2_02.JPG.xmp", "IMG_2.JPG was IMG_1.JPG",
            "IMG_2_01.JPG.xmp was IMG_1_01.JPG.xmp"));
    EXPECT_EQ(photos.filesInCatalog(), photos.filesOnDisk());
    history.undo();
    EXPECT_EQ(formerNames(photos), before);
    EXPECT_TRUE(alerts.shown.isEmpty());
}

// Only the catalog has new names for them.
TEST_F(BatchRenames, CanRenumberFilesInsideArchives)
{
    const SampleVolume archive(
        library, {{"a.zip/1.jpg"}, {"a.zip/2.jpg"}, {"a.zip/3.jpg"}}, [](NewCatalog &catalog) {
            ItemRecord zip = *catalog.data.record(1);
            // Record 1 is a.zip itself. With these flags it counts as an archive file, and the
            // photos below it have no files of their own on the disk.
            zip.flags |= ItemFlag::Archive | ItemFlag::ArchiveFile;
            ASSERT_EQ(storeRecord(catalog.data, zip), 0);
        });
    const ItemList photos = {archive.at("a.zip/1.jpg"), archive.at("a.zip/2.jpg"), archive.at("a.zip/3.jpg")};
    const auto names = [&] {
        return QStringList{photos[0]->name(), photos[1]->name(), photos[2]->name()}.join(' ').toStdString();
    };
    TavRenamer window;
    window.tavRenameShowSettingsWindow(photos);
    EXPECT_TRUE(std::ranges::any_of(window.findChildren<QLabel *>(),
        [](const QLabel *label) { return label->text().startsWith("Only the names in the catalog"); }));
    const QStringList files = archive.filesOnDisk();
    // The numbers move up, up again, down and up, and the old and new names overlap. From "1 2 3"
    // to "2 3 4", the last photo must go first; from "3 4 5" to "1 2 3", the first one. A fixed
    // order would run into a name in use.
    for (const auto &[first, after] : {std::pair("2", "2.jpg 3.jpg 4.jpg"), {"3", "3.jpg 4.jpg 5.jpg"},
             {"1", "1.jpg 2.jpg 3.jpg"}, {"2", "2.jpg 3.jpg 4.jpg"}}) {
        const std::string before = names();
        renameInBatch(photos, "[index]", first);
        EXPECT_EQ(names(), after);
        history.undo();
        EXPECT_EQ(names(), before);
        history.redo();
        EXPECT_EQ(names(), after);
    }
    // The names are 2, 3 and 4 at this point and become 4, 2 and 3. This is a ring, so no order of
    // single renames avoids a name that is still in use.
    renameInBatch({photos[1], photos[2], photos[0]}, "[index]", "2"); // swaps them
    EXPECT_EQ(names(), "4.jpg 2.jpg 3.jpg");
    EXPECT_EQ(archive.filesOnDisk(), files);
    EXPECT_TRUE(alerts.shown.isEmpty());
}

// Unless a sidecar names its photo, it belongs to both photos of a pair.
TEST_F(BatchRenames, KeepPairsAndTheirSidecarsTogether)
{
    const SampleVolume photos(library,
        {{"IMG_1.CR2"}, {"IMG_1.JPG"}, {"IMG_1.xmp"}, {"IMG_2.CR2"}, {"IMG_2.JPG"}, {"IMG_2.xmp"},
            {"more/IMG_1.JPG"}});
    const QStringList before = formerNames(photos);
    ItemList items;
    for (const char *name : {"IMG_1.CR2", "IMG_2.CR2", "IMG_1.JPG", "IMG_2.JPG", "more/IMG_1.JPG"})
        items << photos.at(name);
    // Takes the new names of the first pair, the second pair and the photo in the other folder. It
    // also undoes the batch, so the next one starts from the original names.
    const auto expect = [&](const QString &first, const QString &second, const QString &third) {
        const QStringList names = {first + ".CR2 was IMG_1.CR2", first + ".JPG was IMG_1.JPG",
            first + ".xmp was IMG_1.xmp", second + ".CR2 was IMG_2.CR2", second + ".JPG was IMG_2.JPG",
            second + ".xmp was IMG_2.xmp", "more/" + third + ".JPG was more/IMG_1.JPG"};
        QStringList sorted = names;
        sorted.sort();
        EXPECT_EQ(formerNames(photos), sorted);
        EXPECT_EQ(photos.filesInCatalog(), photos.filesOnDisk());
        history.undo();
        EXPECT_EQ(formerNames(photos), before);
    };
    renameInBatch(items, "Trip_[index]", "1");
    expect("Trip_1", "Trip_2", "Trip_3");
    initFoundItemsEngine();
    for (const ItemRef &item : std::as_const(items))
        ASSERT_EQ(fdNewFound(photos.id(), item->itemSubID()), 0);
    renameInBatch(VextalItem::itemWithFoundSet(0)->subNodes(), "Trip_[index]", "1");
    expect("Trip_1", "Trip_2", "Trip_3");
    disposeFoundItemsEngine();
    renameInBatch(items, "IMG_[index]", "2");
    expect("IMG_2", "IMG_3", "IMG_4");
    // Now IMG_2.CR2 comes first and IMG_1.CR2 last. A pair gets its number where the first of its
    // photos stands, so IMG_2 becomes IMG_1, and IMG_1 becomes IMG_2 because of its JPG in second
    // place.
    std::ranges::rotate(items, items.begin() + 1); // swaps their names
    renameInBatch(items, "IMG_[index]", "1");
    expect("IMG_2", "IMG_1", "IMG_3");
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(BatchRenames, GiveAFileItsNewNameInAllSelectedCatalogs)
{
    const ItemRef again = library.add("Again", {{"a/IMG_1.JPG"}, {"a/IMG_1.xmp"}, {"a/IMG_2.JPG"}});
    // The first three files are those in folder "a", the only ones that both catalogs list.
    const auto files = [&] { return formerNames(disk).first(3); };
    const auto namesAgain = [&] { return namesOf(itemAt(again, "a")->subNodes()); };
    const QStringList before = files(), namesBefore = namesAgain();
    // They swap their names, and only one of the catalogs lists the first one first.
    renameInBatch({disk.at("a/IMG_2.JPG"), itemAt(again, "a/IMG_1.JPG"), itemAt(again, "a/IMG_2.JPG"),
                      disk.at("a/IMG_1.JPG")},
        "IMG_[index]", "1");
    const auto expectSwapped = [&] {
        EXPECT_THAT(files(),
            ElementsAre(
                "a/IMG_1.JPG was a/IMG_2.JPG", "a/IMG_2.JPG was a/IMG_1.JPG", "a/IMG_2.xmp was a/IMG_1.xmp"));
        EXPECT_THAT(namesAgain(), testing::UnorderedElementsAre("IMG_1.JPG", "IMG_2.JPG", "IMG_2.xmp"));
        EXPECT_EQ(disk.filesInCatalog(), disk.filesOnDisk());
    };
    expectSwapped();
    history.undo();
    EXPECT_EQ(files(), before);
    EXPECT_EQ(namesAgain(), namesBefore);
    history.redo();
    expectSwapped();
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(BatchRenames, LeaveASidecarToTheOtherPhotoOfAPair)
{
    const SampleVolume photos(library, {{"IMG_1.CR2"}, {"IMG_1.JPG"}, {"IMG_1.xmp"}});
    const QStringList before = formerNames(photos);
    // IMG_1.CR2 isn't selected and still needs IMG_1.xmp. So the sidecar stays, and the renamed
    // photo gets a copy of it.
    renameInBatch({photos.at("IMG_1.JPG")}, "Trip", "1");
    const QStringList after = formerNames(photos);
    EXPECT_THAT(after,
        ElementsAre("IMG_1.CR2 was IMG_1.CR2", "IMG_1.xmp was IMG_1.xmp", "Trip.JPG was IMG_1.JPG",
            "Trip.xmp was IMG_1.xmp"));
    history.undo();
    EXPECT_EQ(formerNames(photos), before);
    history.redo();
    EXPECT_EQ(formerNames(photos), after);

    // Undoing normally removes the copied sidecar, but an edited one must not be lost. Its plain
    // name, IMG_1.xmp, belongs to the original sidecar again, so it's named after the whole file
    // name: IMG_1.JPG.xmp.
    writeFile(photos.path("Trip.xmp"), "edited");
    history.undo();
    EXPECT_THAT(formerNames(photos),
        ElementsAre("IMG_1.CR2 was IMG_1.CR2", "IMG_1.JPG was IMG_1.JPG", "IMG_1.JPG.xmp was edited",
            "IMG_1.xmp was IMG_1.xmp"));
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(BatchRenames, LeaveNoSidecarToAStrangerOfTheSameName)
{
    const SampleVolume photos(
        library, {{"IMG_1.CR2"}, {"IMG_1.JPG"}, {"IMG_1.xmp"}, {"IMG_2.CR2"}, {"IMG_3.JPG"}, {"IMG_3.xmp"}});
    const QStringList before = formerNames(photos);
    // IMG_1.JPG shares its sidecar with a CR2, so the sidecar is copied; that of IMG_3.JPG is
    // moved. Either way, the name IMG_2.xmp would make it a sidecar of IMG_2.CR2, a different
    // photo. The longer name IMG_2.JPG.xmp ties it to the renamed one.
    for (const QString name : {"IMG_1", "IMG_3"}) {
        renameInBatch({photos.at(name + ".JPG")}, "IMG_2", "1");
        const QStringList after = formerNames(photos);
        EXPECT_EQ(after.filter("IMG_2."),
            QStringList({"IMG_2.CR2 was IMG_2.CR2", "IMG_2.JPG was " + name + ".JPG",
                "IMG_2.JPG.xmp was " + name + ".xmp"}));
        history.undo();
        EXPECT_EQ(formerNames(photos), before);
        history.redo();
        EXPECT_EQ(formerNames(photos), after);
        history.undo();
    }
    EXPECT_TRUE(alerts.shown.isEmpty());
}

// Even if they are sorted differently, or named after the whole file name.
TEST_F(BatchRenames, SelectedSidecarsFollowTheirPhotos)
{
    const SampleVolume photos(library,
        {{"IMG_1.CR2"}, {"IMG_1.JPG"}, {"IMG_1.xmp"}, {"IMG_2.CR2"}, {"IMG_2.JPG"}, {"IMG_2.JPG.xmp"},
            {"IMG_2.xmp"}});
    const QStringList before = formerNames(photos);
    // Returns the names after the batch and undoes it at once, so that the calls don't depend on
    // each other.
    const auto renamed = [&](const QStringList &names, const QString &nameTemplate) {
        ItemList selected;
        for (const QString &name : names)
            selected << photos.at(name);
        renameInBatch(selected, nameTemplate, "1");
        const QStringList after = formerNames(photos);
        history.undo();
        EXPECT_EQ(formerNames(photos), before);
        return after;
    };
    // The selection begins with a sidecar of IMG_2, so this pair gets number 1 and IMG_1 gets
    // number 2. Sidecars don't use up numbers of their own, even when they are selected.
    EXPECT_THAT(renamed({"IMG_2.JPG.xmp", "IMG_2.JPG", "IMG_2.xmp", "IMG_2.CR2", "IMG_1.xmp", "IMG_1.JPG",
                            "IMG_1.CR2"},
                    "IMG_[index]"),
        ElementsAre("IMG_1.CR2 was IMG_2.CR2", "IMG_1.JPG was IMG_2.JPG", "IMG_1.JPG.xmp was IMG_2.JPG.xmp",
            "IMG_1.xmp was IMG_2.xmp", "IMG_2.CR2 was IMG_1.CR2", "IMG_2.JPG was IMG_1.JPG",
            "IMG_2.xmp was IMG_1.xmp"));
    // The CR2 isn't selected in either order. It must keep its sidecar even though that was
    // selected explicitly, so Trip.xmp is a copy here as well.
    for (const QStringList &names : {QStringList{"IMG_1.JPG", "IMG_1.xmp"}, {"IMG_1.xmp", "IMG_1.JPG"}}) {
        EXPECT_THAT(renamed(names, "Trip").filter("was IMG_1"),
            ElementsAre("IMG_1.CR2 was IMG_1.CR2", "IMG_1.xmp was IMG_1.xmp", "Trip.JPG was IMG_1.JPG",
                "Trip.xmp was IMG_1.xmp"));
    }
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(BatchRenames, KeepItemsThatOnlyTheCatalogCallsLikeANewSidecar)
{
    // Kept in a variable because its name in the catalog is about to change. The sidecar of
    // IMG_1.JPG will then need the name that this item has.
    const ItemRef other = disk.at("a/IMG_2.JPG");
    ASSERT_EQ(other->renameTo("Trip.xmp", false), 0);
    renameInBatch({disk.at("a/IMG_1.JPG")}, "Trip", "1");
    EXPECT_EQ(other->fileName(), "IMG_2.JPG");
}

TEST_F(BatchRenames, StopIfFilesHaveSwappedTheirNames)
{
    struct StopAtOnce : platform::FileLayer {
        StopAtOnce() { platform::setFileLayer(this); }
        ~StopAtOnce() override { platform::setFileLayer(nullptr); }
        int rename(const char *from, const char *to, unsigned flags) override
        {
            // The cancellation comes before the first rename is even done. The swap of 1 and 2
            // must still be completed, since stopping halfway could leave a file with a temporary
            // name. The swap of 3 and 4 must not begin.
            VXModalProgress::sharedProgress().cancelTheProgress();
            return FileLayer::rename(from, to, flags);
        }
    };
    const SampleVolume photos(library, {{"1.JPG"}, {"2.JPG"}, {"3.JPG"}, {"4.JPG"}});
    {
        const StopAtOnce stop;
        renameInBatch(
            {photos.at("2.JPG"), photos.at("1.JPG"), photos.at("4.JPG"), photos.at("3.JPG")}, "[index]", "1");
    }
    EXPECT_THAT(formerNames(photos),
        ElementsAre("1.JPG was 2.JPG", "2.JPG was 1.JPG", "3.JPG was 3.JPG", "4.JPG was 4.JPG"));
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(BatchRenames, LeaveNoFileWithATemporaryNameUnreported)
{
    const SampleVolume photos(library, {{"1.JPG"}, {"2.JPG"}, {"3.JPG"}});
    const QStringList before = formerNames(photos);
    const ItemList turned = {photos.at("3.JPG"), photos.at("1.JPG"), photos.at("2.JPG")};
    {
        const StuckFile stuck("/2.JPG"); // the first file to be renamed
        renameInBatch(turned, "[index]", "1");
        EXPECT_EQ(formerNames(photos), before);
        EXPECT_EQ(alerts.shown.size(), 1);
    }
    {
        // The file 3.JPG has made way for 2.JPG under a temporary name. It can't become 1.JPG,
        // because that file is stuck, and it can't go back, because 2.JPG is now called 3.JPG. So
        // it keeps the temporary name, and an alert has to say so.
        const StuckFile stuck("/1.JPG"); // its old name is already in use
        renameInBatch(turned, "[index]", "1");
        EXPECT_THAT(formerNames(photos),
            ElementsAre("1.JPG was 1.JPG", "3 (being renamed).JPG was 3.JPG", "3.JPG was 2.JPG"));
        // One alert is from the block above, so this batch has shown two.
        ASSERT_EQ(alerts.shown.size(), 3);
        EXPECT_EQ(alerts.shown.last().information, "'3.JPG' is now called '3 (being renamed).JPG'.");
    }
    history.undo();
    EXPECT_EQ(formerNames(photos), before);
    EXPECT_EQ(photos.filesInCatalog(), photos.filesOnDisk());
    EXPECT_EQ(alerts.shown.size(), 3);
}

TEST_F(BatchRenames, ReportFailuresOnceAndUndoOnlyTheRest)
{
    const QStringList before = disk.filesOnDisk();
    // IMG_2.JPG fails because IMG_1.JPG has already become a/same.JPG. The file in folder "b" can
    // have the same name. Undoing then takes back the two that worked and doesn't complain about
    // the third.
    renameInBatch(items({"a/IMG_1.JPG", "b/notes", "a/IMG_2.JPG"}), "same", "1");
    EXPECT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(
        disk.filesOnDisk(), ElementsAre("a/IMG_2.JPG", "a/same.JPG", "a/same.xmp", "b/Trip.1", "b/same"));
    history.undo();
    EXPECT_EQ(disk.filesOnDisk(), before);
    EXPECT_EQ(alerts.shown.size(), 1);
}

TEST_F(BatchRenames, AskForAMissingMediumOnce)
{
    disk.isMounted = false;
    const QStringList before = disk.filesInCatalog();
    renameInBatch(items({"a/IMG_1.JPG", "a/IMG_2.JPG"}), "x[index]", "1");
    EXPECT_EQ(disk.timesAskedFor, 1);
    EXPECT_EQ(disk.filesInCatalog(), before);
    // From now on, asking brings the medium back. The count of 2 below includes the request of the
    // first batch.
    disk.comesWhenAskedFor = true;
    renameInBatch(items({"a/IMG_1.JPG", "a/IMG_2.JPG"}), "x[index]", "1");
    EXPECT_EQ(disk.timesAskedFor, 2);
    EXPECT_THAT(disk.filesInCatalog().filter("JPG"), ElementsAre("a/x1.JPG", "a/x2.JPG"));
}

TEST_F(BatchRenames, CanStillBeTakenBackOnceTheMediumReturns)
{
    const QStringList before = disk.filesOnDisk();
    renameInBatch(items({"a/IMG_1.JPG", "a/IMG_2.JPG"}), "x[index]", "1");
    disk.isMounted = false;
    // Nothing can be renamed without the medium. The step must stay in the history under its old
    // name, or there would be no way to take it back later.
    history.undo();
    EXPECT_EQ(disk.timesAskedFor, 1);
    EXPECT_EQ(history.undoName(), "Rename of 2 Items");
    disk.isMounted = true;
    history.undo();
    EXPECT_EQ(disk.filesOnDisk(), before);
    EXPECT_EQ(disk.filesInCatalog(), before);
}

TEST_F(BatchRenames, AreNotOfferedForFilesInCloudStores)
{
    const SampleVolume bucket(library, {{"1.JPG"}},
        [](NewCatalog &catalog) { catalog.fields.insert(CatalogField::BackblazeId, "bucket"); });
    EXPECT_FALSE(canBeRenamedInBatch(*bucket.at("1.JPG")));
}

TEST_F(BatchRenames, TheWindowShowsAnExampleAndWarnsOfEqualNames)
{
    TavRenamer window;
    // Three items are selected but the title counts two, because the sidecar follows IMG_1.JPG.
    window.tavRenameShowSettingsWindow(items({"a/IMG_1.JPG", "a/IMG_1.xmp", "a/IMG_2.JPG"}));
    EXPECT_EQ(window.windowTitle(), "Rename 2 items");
    EXPECT_FALSE(control(window, "Rename").isEnabled());
    auto &nameTemplate = control<QLineEdit>(window, "Template");
    const auto shows = [&](const QString &example, bool warns) {
        return QTest::qWaitFor(
            [&] {
                // Looked up anew on each attempt, so that a warning counts even if its label is
                // created or removed during the wait. The example and the warning must both be
                // right at the same moment.
                const auto labels = window.findChildren<QLabel *>();
                const bool isWarning = std::ranges::any_of(
                    labels, [](const QLabel *label) { return label->text().contains("same name"); });
                return control<QLabel>(window, "Example").text() == example && isWarning == warns;
            },
            60'000);
    };
    nameTemplate.setText("Rome");
    EXPECT_TRUE(shows("Rome.JPG", true));
    nameTemplate.setText("Rome [index]");
    EXPECT_TRUE(shows("Rome 1.JPG", false));
    QTest::keyClick(&nameTemplate, Qt::Key_Return);
    EXPECT_FALSE(window.isVisible());
    EXPECT_THAT(disk.filesOnDisk().filter("JPG"), ElementsAre("a/Rome 1.JPG", "a/Rome 2.JPG"));
}
