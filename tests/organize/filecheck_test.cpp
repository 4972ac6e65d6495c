/*
 * Tests the check that reads cataloged files again and compares them with their stored checksums.
 * The fixture mounts a volume, catalogs four files with checksums, and lets damage() alter one of
 * them and delete another. The tests then start a check through the shared result manager or run a
 * FileCheck directly with a progress object of their own. They judge it by the alerts, the list of
 * results and the failures stored in the catalog. messages() hands out the alerts since its last
 * call, so a call without an expectation just clears them.
 */
#include "catalogedvolume.h"

#include "catalog/contents/failedchecks.h"
#include "cataloging/volumes/mountcache.h"
#include "core/base/notifications.h"
#include "core/feedback/progress.h"
#include "organize/filecheck/filecheck.h"
#include "organize/filecheck/filecheckresults.h"

#include <fstream>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {
class FileChecks : public OnCatalogedVolume {
protected:
    FileChecks()
    {
        bench.mount(R"(, "solidState": true)");
        makeCatalog({"Rome/changed", "Rome/same", "missing", "same"}, true);
    }

    // Two of the four files fail after this. Only its content gives the first one away, and the
    // second cannot be read at all.
    void damage() const
    {
        bench.write("Rome/changed", "Rome/CHANGED"); // with the same size and date
        QFile::remove(bench.path("missing"));
    }

    QStringList listed() const
    {
        QStringList names;
        for (const ItemRef &item : checks.results()->subNodes())
            names << item->name();
        return names;
    }

    VXFileCheckResultManager &checks = VXFileCheckResultManager::singleton();
};
}

TEST_F(FileChecks, ListExactlyTheChangedFilesUntilTheNextCheckOrUpdate)
{
    checks.runFileCheckVerificationForCatalog(catalog);
    EXPECT_THAT(messages(), ElementsAre("The file check found no changes."));

    damage();
    int posted = 0;
    QObject observer;
    Notifications::center().observe(Notify::NewFileCheckResult, &observer, [&] { ++posted; });
    checks.runFileCheckVerificationForCatalog(catalog);
    EXPECT_THAT(listed(), UnorderedElementsAre("changed", "missing"));
    EXPECT_EQ(posted, 2);
    EXPECT_THAT(
        messages(), ElementsAre("2 files have changed since they were cataloged, or they cannot be read."));

    // Rome/changed is selected twice, by itself and through its folder, but is listed once. The
    // deleted file is outside the selection, so its earlier result has to go.
    checks.runFileCheckVerificationForFiles(items({"Rome", "Rome/changed", "same"}));
    EXPECT_THAT(listed(), ElementsAre("changed"));
    EXPECT_EQ(checks.results()->name(), "File check - Disk");
    messages();

    ASSERT_EQ(bench.update(stored).result, 0);
    EXPECT_THAT(listed(), IsEmpty());
}

TEST_F(FileChecks, CatalogsRememberFailuresUntilTheFileIsGoodOrReadAgain)
{
    // Takes a new snapshot at each call, so it sees what the catalog stores and not what the
    // result list shows.
    const auto failed = [&] {
        QStringList names;
        for (const quint32 item : itemsWithFailedCheck(CatalogSnapshot(stored->id()).data()))
            names << ItemReader(stored->id(), item).name();
        names.sort();
        return names;
    };
    const auto update = [&](bool withChecksums) {
        catSettingsBlock settings = bench.request();
        settings.fileCheck = withChecksums;
        EXPECT_EQ(stored->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
            fields.insert(CatalogField::Settings, settings.encode());
            return 0;
        }),
            0);
        EXPECT_EQ(bench.update(stored).result, 0);
    };
    damage();
    checks.runFileCheckVerificationForCatalog(catalog);
    EXPECT_THAT(failed(), ElementsAre("changed", "missing"));
    // The update drops the deleted file together with its failure. The altered one looks
    // unchanged, so it is not read again and its failure stays.
    update(true);
    EXPECT_THAT(failed(), ElementsAre("changed")) << "its size and date are the same";
    update(false);
    EXPECT_THAT(failed(), ElementsAre("changed"));
    update(true);
    EXPECT_THAT(failed(), IsEmpty()) << "it has a new checksum";

    // Now the first content is the wrong one, as the checksum is that of the altered content.
    // Writing the altered content back lets the check pass, which clears the failure.
    bench.write("Rome/changed", "Rome/changed");
    checks.runFileCheckVerificationForFiles(items({"Rome/changed"}));
    EXPECT_THAT(failed(), ElementsAre("changed"));
    bench.write("Rome/changed", "Rome/CHANGED");
    checks.runFileCheckVerificationForCatalog(catalog);
    EXPECT_THAT(failed(), IsEmpty());
}

TEST_F(FileChecks, TheResultForOneFileIsAnAlert)
{
    damage();
    checks.runFileCheckVerificationForFiles(items({"Rome/changed"}));
    EXPECT_THAT(
        messages(), ElementsAre("The file has changed since it was cataloged, or it cannot be read."));
    EXPECT_THAT(listed(), IsEmpty());
}

TEST_F(FileChecks, AMissingDiskDoesNotHideWhatIsWrongOnOthers)
{
    // Taken before the second catalog is made, because items() then returns files of that one,
    // whose disk is mounted.
    const ItemRef onMissingDisk = items({"same"})[0];
    ASSERT_EQ(stored->editFields([](dbmemCatBlock &, CatalogFields &fields) {
        fields.insert(CatalogField::VolumeName, "Other disk");
        fields.insert(CatalogField::DiskId, "other");
        return 0;
    }),
        0);
    soMountOrUnmountHappened();
    makeCatalog({}, true);
    damage();
    checks.runFileCheckVerificationForFiles({onMissingDisk, items({"Rome/changed"})[0]});
    EXPECT_THAT(listed(), ElementsAre("changed"));
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_EQ(bench.alerts[0].message, "The file check was not finished.");
    EXPECT_TRUE(bench.alerts[0].information.contains("The file has changed since it was cataloged"));
}

TEST_F(FileChecks, FilesWithoutAChecksumAreNotReportedAsUnchanged)
{
    makeCatalog({});
    checks.runFileCheckVerificationForCatalog(catalog);
    checks.runFileCheckVerificationForFiles(items({"same", "Rome/same"}));
    EXPECT_THAT(messages(), ElementsAre("Nothing was checked.", "Nothing was checked."));

    // The file is cataloged without a checksum, so the alert counts exactly one such file beside
    // the four good ones.
    const std::string unreadable = fileSystemPath(bench.path()).toStdString() + "/M\xFCnchen"; // not UTF-8
    std::ofstream(unreadable) << "film";
    makeCatalog({}, true);
    std::remove(unreadable.c_str()); // QTemporaryDir couldn't
    checks.runFileCheckVerificationForCatalog(catalog);
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].information.endsWith(
        "One file has no stored checksum and was not checked. "
        "To store checksums, update the catalog with the file check turned on."));
}

TEST_F(FileChecks, CanBeStoppedInsideAHugeFile)
{
    ASSERT_TRUE(QFile::resize(bench.path("same"), qint64(1) << 40));
    struct StopsSoon : UnseenProgress {
        // Says no three times and yes from the fourth question on. A check that only asked between
        // files would first read the whole 2^40 bytes.
        bool isCancelled() const override { return ++asked > 3; }
        mutable std::atomic<int> asked = 0;
    } progress;
    const FileCheck check = FileCheck::of(stored->id(), {items({"same"})[0]->itemSubID()});
    EXPECT_EQ(check.run(progress, 0, [](quint32) { ADD_FAILURE(); }), Result::Cancelled);
}

TEST_F(FileChecks, AVolumeThatDisappearsDoesNotMakeFilesFail)
{
    bench.mount();
    struct PullsOut : UnseenProgress {
        // The first report of progress deletes the volume under the running check. Files that are
        // unreadable for this reason must not reach the callback for failures.
        void setDone(quint64) override { QDir(volume).removeRecursively(); }
        QString volume;
    } progress;
    progress.volume = bench.path();
    const FileCheck check = FileCheck::of(stored->id(), {0});
    EXPECT_EQ(check.run(progress, 0, [](quint32) { ADD_FAILURE(); }), Result::NoSuchVolume);
}

TEST_F(FileChecks, ADiskImageIsCheckedInsteadOfItsMembersUnlessOnlyTheyAreSelected)
{
    writeDiskImage("disc.iso", {"one", "two"});
    makeCatalog({}, true);
    // Item 0 stands for the whole catalog. That gives the four files of the fixture and the image,
    // 5 in all; with the two members it would be 7.
    EXPECT_EQ(FileCheck::of(stored->id(), {0}).files.size(), 5u);
    messages();
    checks.runFileCheckVerificationForFiles(items({"disc.iso/one", "disc.iso/two"}));
    EXPECT_THAT(messages(), ElementsAre("The file check found no changes."));
}
