#include "catalog/fixtures/samplevolume.h"
#include "core/base/undo.h"
#include "mediatools/renaming/batchrename.h"
#include "mediatools/renaming/newnames.h"
#include "mediatools/windows/renamer.h"
#include "support/dialogs.h"

#include <QElapsedTimer>
#include <QLabel>
#include <QLineEdit>
#include <QTest>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
class BatchRenames : public testing::Test {
protected:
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
}

TEST_F(BatchRenames, AreTakenBackAndRepeatedInOneStep)
{
    const QStringList before = disk.filesOnDisk();
    ASSERT_EQ(disk.at("b/Trip.1")->renameTo("Only here.1", false), 0);
    const QStringList shown = disk.filesInCatalog();
    renameInBatch(items({"a/IMG_1.JPG", "a/IMG_2.JPG", "b/notes", "b/Only here.1"}), "Trip_[index]", "09");
    const QStringList after = disk.filesOnDisk();
    EXPECT_THAT(
        after, ElementsAre("a/Trip_09.JPG", "a/Trip_09.xmp", "a/Trip_10.JPG", "b/Trip_11", "b/Trip_12.1"));
    EXPECT_EQ(disk.filesInCatalog(), after);
    EXPECT_EQ(history.undoName(), "Rename");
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

TEST_F(BatchRenames, MayGiveNamesThatOthersHaveUntilThen)
{
    renameInBatch(items({"a/IMG_1.JPG", "a/IMG_2.JPG"}), "IMG_[index]", "2");
    EXPECT_THAT(disk.filesOnDisk().filter("JPG"), ElementsAre("a/IMG_2.JPG", "a/IMG_3.JPG"));
    EXPECT_TRUE(alerts.shown.isEmpty());
    history.undo();
    EXPECT_THAT(disk.filesOnDisk().filter("JPG"), ElementsAre("a/IMG_1.JPG", "a/IMG_2.JPG"));
}

TEST_F(BatchRenames, TellOnceWhatCouldNotBeRenamedAndTakeBackOnlyTheRest)
{
    const QStringList before = disk.filesOnDisk();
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
    disk.comesWhenAskedFor = true;
    renameInBatch(items({"a/IMG_1.JPG", "a/IMG_2.JPG"}), "x[index]", "1");
    EXPECT_EQ(disk.timesAskedFor, 2);
    EXPECT_THAT(disk.filesInCatalog().filter("JPG"), ElementsAre("a/x1.JPG", "a/x2.JPG"));
}

TEST_F(BatchRenames, TheWindowShowsAnExampleAndWarnsOfEqualNames)
{
    TavRenamer window;
    window.tavRenameShowSettingsWindow(items({"a/IMG_1.JPG", "a/IMG_1.xmp", "a/IMG_2.JPG"}));
    EXPECT_EQ(window.windowTitle(), "Rename 2 items");
    EXPECT_FALSE(control(window, "Rename").isEnabled());
    auto &nameTemplate = control<QLineEdit>(window, "Template");
    const auto shows = [&](const QString &example, bool warns) {
        return QTest::qWaitFor(
            [&] {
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
    control(window, "Rename").click();
    EXPECT_FALSE(window.isVisible());
    EXPECT_THAT(disk.filesOnDisk().filter("JPG"), ElementsAre("a/Rome 1.JPG", "a/Rome 2.JPG"));
}
