/*
 * Runs jobs over lists of items and checks which items were reached, what was returned and which
 * alerts appeared. The fixture hands its job and a list to runOnItems, and the callback notes the
 * item's name before it returns the test's answer, so a name is in worked even if its item fails.
 * Tests set up the shared job before they run it. Names and alerts add up over the runs of a test
 * unless it clears them.
 */
#include "hubwindow.h"

#include "catalog/changes/itemjob.h"
#include "catalog/entries/itemedits.h"
#include "catalog/items/asseen.h"
#include "core/base/notificationnames.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"
#include "core/text/common.texts.h"

namespace {
class ItemJobs : public HubWindow {
protected:
    // The result for each item by its name.
    bool runOn(const ItemList &list, const std::function<int(const QString &)> &answer)
    {
        return runOnItems(list, job, [&](const VextalItem &item, const QString &path) {
            EXPECT_EQ(RunLoop::isMainThread(), job.thread == ItemJob::Thread::Main);
            // A job with untouched files must get a path that does not end with the item's name,
            // any other job one that does.
            EXPECT_EQ(path.endsWith('/' + item.name()), job.files != ItemJob::Files::Untouched);
            worked << item.name();
            return answer(item.name());
        });
    }
    static int succeed(const QString &) { return Result::Ok; }

    ItemJob job = {Text::Save, Text::Save};
    const ItemList three = items({"1.txt", "2.txt", "3.txt"});
    QStringList worked;
};
}

TEST_F(ItemJobs, ContinueAfterFailuresAndReportThemOnce)
{
    EXPECT_TRUE(runOn(three, succeed));
    EXPECT_TRUE(alerts.shown.isEmpty());
    alerts.meanwhile = [] { EXPECT_FALSE(VXModalProgress::sharedProgress().isVisible()); };
    EXPECT_FALSE(runOn(three + items({"Rome/a.jpg"}), [](const QString &name) {
        return name == "2.txt" ? Result::Ok : name == "a.jpg" ? Result::SidecarLeftBehind : Result::DiskFull;
    }));
    // Three from the first run and four from the second, in which the failure of 1.txt did not
    // keep the others from their turn.
    EXPECT_EQ(worked.size(), 7);
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(alerts.shown[0].message.toStdString(),
        testing::HasSubstr("1.txt\n3.txt\na.jpg: A sidecar file could not be"));
}

TEST_F(ItemJobs, AskForMissingMediaUntilPeopleSayNoAndOnlyIfTheyNeedThem)
{
    const ItemRef otherDisk = library.add("Other disk", {{"4.txt"}});
    disk.isMounted = false;
    // Without the disk, the run ends before the first item, even though the list spans two
    // catalogs.
    EXPECT_FALSE(runOn(three + ItemList{itemAt(otherDisk, "4.txt")}, succeed));
    EXPECT_TRUE(worked.isEmpty() && alerts.shown.isEmpty());
    job.files = ItemJob::Files::Untouched;
    EXPECT_TRUE(runOn(three, succeed));
    EXPECT_EQ(disk.timesAskedFor, 1);
}

TEST_F(ItemJobs, NameWhatTheySkippedBecauseItsDiskIsMissing)
{
    struct OneOfTwoDisks : MediumAt {
        using MediumAt::MediumAt;
        QString mountedPath(quint32 catalog) override { return catalog == missing ? QString() : path; }
        // Asking for the missing disk gives an empty path again, as if people had declined.
        QString pleaseInsert(quint32 catalog) override { return mountedPath(catalog); }
        quint32 missing = 0;
    };
    const ItemRef otherDisk = library.add("Other disk", {{"4.txt"}});
    const Installed<OneOfTwoDisks> disks(disk.path());
    disks->missing = otherDisk->catalogID();
    EXPECT_FALSE(runOn(three + ItemList{itemAt(otherDisk, "4.txt")}, succeed));
    EXPECT_EQ(worked.size(), 3);
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_THAT(alerts.shown[0].message.toStdString(), testing::HasSubstr("4.txt"));
}

TEST_F(ItemJobs, EndWhenStoppedOrWhenAnUpdateMissesSomeItems)
{
    const auto update = [&] { Notifications::center().post(Notify::CatalogUpdated, disk.catalog->token()); };
    const struct {
        std::function<void()> meanwhile;
        qsizetype worked, alerts;
    } cases[] = {
        {update, 3, 0},
        {[] { VXModalProgress::sharedProgress().cancelTheProgress(); }, 1, 0},
        {[&] {
             // This case has to be the last one, because the others need 3.txt in the catalog.
             EXPECT_EQ(dbDeleteCatalogItems(disk.id(), {disk.id("3.txt")}), 0);
             update();
         },
            1, 1},
    };
    for (const auto &test : cases) {
        const bool isDone = runOn(three, [&](const QString &) {
            // The name is added before this runs, so the size is 1 for the first item and the
            // event happens during that one alone.
            if (worked.size() <= 1)
                RunLoop::onMain(test.meanwhile, true);
            return Result::Ok;
        });
        EXPECT_EQ(isDone, test.worked == 3);
        // Emptying the list also lets the event happen again in the next case.
        EXPECT_EQ(std::exchange(worked, {}).size(), test.worked);
        EXPECT_EQ(alerts.shown.size(), test.alerts);
    }
}

TEST_F(ItemJobs, ManyItemsAreOneBulkChange)
{
    listenTo({Notify::StopUpdates, Notify::BulkChangeDone});
    job.thread = ItemJob::Thread::Main;
    job.notification = Notify::LabelChanged;
    EXPECT_TRUE(runOn(three, succeed));
    EXPECT_TRUE(heard.isEmpty());
    // Three items were too few for a bulk change, six are enough.
    EXPECT_TRUE(runOn(three + three, succeed));
    EXPECT_EQ(heard, (QStringList{Notify::StopUpdates.text, Notify::BulkChangeDone.text}));
}

TEST_F(ItemJobs, AnAnswerIsValidOnlyWhileTheItemsAreTheSame)
{
    EXPECT_TRUE(askAbout(three, [] { return true; }));
    EXPECT_FALSE(askAbout(three, [] { return false; }));
    EXPECT_TRUE(alerts.shown.isEmpty());
    // The answer is yes here, but an item vanished before it was given, so it doesn't count.
    EXPECT_FALSE(askAbout(three, [&] { return dbDeleteCatalogItems(disk.id(), {disk.id("2.txt")}) == 0; }));
    EXPECT_EQ(alerts.shown.size(), 1);
}
