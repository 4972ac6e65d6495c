/*
 * Runs the cloud service against a store kept in memory: cataloging, updates, downloads and
 * deletions. The store answers from one map of paths to bytes, and its fields let a test lock a
 * folder, break a file, fail a listing or run code before it. The service hands this store out and
 * records what people would be told, while the workbench waits for cataloging and answers alerts.
 * A test starts the work, waits for the end of cataloging or for an idle queue, and only then
 * compares catalog, store and messages.
 */
#include "online/clouds/cloudservice.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "cataloging/request/questions.h"
#include "cataloging/request/updaterlog.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "online/clouds/arrivingfile.h"
#include "online/clouds/clouds.texts.h"

#include <QDir>
#include <QTest>

namespace {
// A name with a colon as the workbench and the catalog file show it.
const QString oddName = "photos/2024/b/ \"100%\".txt";

struct Shelf : CloudStore {
    CloudIdentity identity() const override
    {
        return {VolumeType::Backblaze, CatalogField::BackblazeId, "shelf-1", "Shelf", "Shelf"};
    }
    CloudOutcome connect(Progress &) override { return {}; }
    CloudOutcome list(CloudListing &listing, Progress &progress) override
    {
        if (beforeListing)
            beforeListing(progress);
        for (const auto &[path, content] : files.asKeyValueRange()) {
            const QStringList names = path.split('/');
            // The path up to the last name, such as "photos/" for "photos/ä.txt" and nothing for
            // "a.txt". Folders enter the listing only through this call.
            const quint32 folder =
                listing.catalog.folderOfPath(path.first(path.size() - names.last().size()), '/');
            if (path.startsWith(locked)) {
                // The folder itself is already listed; only its contents count as unread. An
                // assignment is enough for one folder, however many files it has.
                listing.unread = {{folder, names.first(names.size() - 1)}};
                continue;
            }
            ListedItem file;
            file.name = names.last();
            file.size = quint64(content.size());
            file.found.add(ItemField::MoreText, "id of " + path.toUtf8());
            listing.catalog.addFile(file, folder);
        }
        // The outcome comes after the items, so a failure leaves a listing that looks usable.
        return listed;
    }
    CloudOutcome download(const CloudItem &file, ArrivingFile &target, Progress &) override
    {
        if (file.path() == broken)
            return trouble;
        target.add(files.value(file.path()));
        return {};
    }
    CloudOutcome remove(const CloudItem &item, Progress &) override
    {
        // remove() returns the number of entries removed, so a path that is gone counts as a
        // failure.
        return files.remove(item.path()) == 1 ? CloudOutcome() : CloudOutcome::failed("unknown");
    }

    QMap<QString, QByteArray> files = {
        {"a.txt", "1"}, {"photos/2024/b: \"100%\".txt", "22"}, {"photos/ä.txt", "333"}};
    // No path in the map starts with a slash, so these values switch both off.
    QString locked = "/", broken = "/";
    CloudOutcome listed, trouble = CloudOutcome::failed("broken");
    std::function<void(Progress &)> beforeListing;
};

struct Service : CloudService {
    std::shared_ptr<CloudStore> storeOf(quint32 catalog) override
    {
        return dbHasCatalogFeature(catalog, CatalogFeature::Backblaze) ? store : nullptr;
    }
    // Keeps the continuation instead of running it, so a test decides when people have
    // reconnected.
    void askToConnect(const CloudOutcome &, std::function<void()> again) override { askedAgain = again; }
    void tell(const QString &message) override { told << message; }
    void workBegins() override { }

    std::shared_ptr<Shelf> store = std::make_shared<Shelf>();
    QStringList told;
    std::function<void()> askedAgain;
};

struct LogLines : UpdaterLog {
    void addUpdaterLogEntry(const QString &line) override { lines << line; }
    QStringList lines;
};

class CloudServiceTest : public testing::Test {
protected:
    CatalogRef made()
    {
        catalogStore(service, service.store);
        return CatalogList::singleton().find(bench.waitForEnd().catalog);
    }
    CatalogingOutcome updated(const CatalogRef &catalog, bool unattended = false)
    {
        // Zero means only that the update has begun. Whether it succeeds is in the outcome that is
        // returned.
        EXPECT_EQ(int(updateStoreCatalog(service, catalog->id(), unattended)), 0);
        EXPECT_EQ(catalogingProcessCount(), 1);
        return bench.waitForEnd();
    }
    ItemList items(const CatalogRef &catalog, const QStringList &paths)
    {
        ItemList found;
        // The IDs are looked up now, so these items can be outdated once an update has run.
        for (const QString &path : paths)
            found << VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id);
        return found;
    }
    void waitUntilIdle()
    {
        ASSERT_TRUE(QTest::qWaitFor([&] { return service.queue().isIdle(); }, 30'000));
    }

    Workbench bench;
    Service service;
    Installed<LogLines> log;
};
}

TEST_F(CloudServiceTest, AStoreBecomesACatalogThatKeepsLabelsAndComments)
{
    const CatalogRef catalog = made();
    ASSERT_TRUE(catalog);
    EXPECT_EQ(pathsOf(catalog), QStringList({"a.txt", "photos/", "photos/2024/", oddName, "photos/ä.txt"}));
    EXPECT_EQ(catalog->block().mVolumeType, VolumeType::Backblaze);
    EXPECT_EQ(dbGetCatalogForCloudID("shelf-1", CatalogField::BackblazeId), catalog->id());

    annotate(catalog, "photos/ä.txt", 3);
    annotate(catalog, oddName, 4);
    // This name sorts first and shifts the IDs of all other records, so labels that stuck to IDs
    // would end up at the wrong files.
    service.store->files.insert("0.txt", "new");
    service.store->locked = "photos/2024/";
    EXPECT_EQ(updated(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "photos/ä.txt"), 3);
    EXPECT_EQ(annotation(catalog, oddName), 4) << "a locked item lost its contents";
    EXPECT_EQ(service.told.size(), 1) << "nobody heard of the locked folder";
    EXPECT_EQ(recordAt(catalog, oddName).size(), 2u);
    EXPECT_EQ(fieldAt(catalog, "0.txt", ItemField::MoreText), "id of 0.txt");
    EXPECT_EQ(catalogingProcessCount(), 0);
}

TEST_F(CloudServiceTest, AnIncompleteUpdateChangesNothingAndSaysWhy)
{
    const CatalogRef catalog = made();
    const QStringList before = pathsOf(catalog);
    // Without this change the test couldn't tell a kept catalog from one replaced by the partial
    // listing.
    service.store->files.remove("a.txt");
    service.store->listed = CloudOutcome::failed("the line is dead");
    EXPECT_NE(updated(catalog).result, 0);
    EXPECT_TRUE(service.told.join(' ').contains("the line is dead"));

    service.told.clear();
    // When nobody attends, the reason goes to the log; the list of messages stays empty until the
    // end of the test.
    EXPECT_NE(updated(catalog, true).result, 0);
    EXPECT_TRUE(log->lines.join(' ').contains("the line is dead"));

    service.store->listed = {};
    service.store->beforeListing = [](Progress &progress) { progress.cancel(); };
    EXPECT_EQ(updated(catalog).result, Result::Cancelled);

    service.store->beforeListing = {};
    // An empty listing counts as a missing store, or else an unattended update would empty the
    // catalog.
    service.store->files.clear();
    EXPECT_EQ(updated(catalog, true).result, Result::UpdateFolderMissing);
    EXPECT_EQ(pathsOf(catalog), before);
    EXPECT_EQ(service.told, QStringList());
    EXPECT_FALSE(dbIsCatalogLockedForUpdate(catalog->id()));
}

TEST_F(CloudServiceTest, PeopleCanKeepPartOfANewCatalog)
{
    service.store->listed = CloudOutcome::failed("the line is dead");
    // The second button discards the partial catalog, the first one keeps it.
    bench.answer = AlertAnswer::SecondButton;
    EXPECT_FALSE(made());
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts.first().information.contains("the line is dead"));
    bench.answer = AlertAnswer::FirstButton;
    EXPECT_TRUE(made());

    service.store->files.clear();
    bench.alerts.clear();
    service.store->listed.needsPeople = true;
    catalogStore(service, service.store); // nobody answers whether to update the existing catalog
    // Checked without waiting, since nothing may have been queued at all.
    EXPECT_TRUE(service.queue().isIdle());
}

TEST_F(CloudServiceTest, DownloadsGetUnusedNamesAndLeaveNoIncompleteFiles)
{
    service.store->files.insert("photos/broken.txt", "x");
    service.store->files.insert("photos/ä.txt/inside.txt", "4444"); // a store can have both
    service.store->broken = "photos/broken.txt";
    const CatalogRef catalog = made();
    const QTemporaryDir target;
    QDir folder(target.path());
    folder.mkdir("photos");
    // Both names are taken now, so the downloads have to become "a 1.txt" and "photos 1".
    QFile(folder.filePath("a.txt")).open(QFile::WriteOnly);
    downloadItems(service, items(catalog, {"a.txt", "photos/", "photos/ä.txt"}), target.path());
    waitUntilIdle();
    const auto content = [&](const QString &path) {
        QFile file(folder.filePath(path));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray("missing");
    };
    EXPECT_EQ(content("a.txt"), "");
    EXPECT_EQ(content("a 1.txt"), "1");
    EXPECT_EQ(content("photos 1/2024/b: \"100%\".txt"), "22");
    EXPECT_EQ(content("photos 1/ä.txt"), "333");
    // The number goes before the extension of a file but at the very end of a folder's name.
    EXPECT_EQ(content("photos 1/ä.txt 1/inside.txt"), "4444");
    // Hidden entries are included so that a partial file under a hidden name would show up too.
    EXPECT_EQ(
        QDir(folder.filePath("photos 1")).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
        QStringList({"2024", "ä.txt", "ä.txt 1"}));
    ASSERT_EQ(service.told.size(), 1);
    EXPECT_TRUE(service.told.first().contains("photos/broken.txt"));

    service.told.clear();
    service.store->broken = "a.txt";
    // Trouble that concerns all files ends the download at once: a.txt fails, the one file in 2024
    // isn't tried, and both count as missing.
    service.store->trouble.concernsAll = true;
    downloadItems(service, items(catalog, {"a.txt", "photos/2024/"}), target.path());
    waitUntilIdle();
    EXPECT_EQ(service.told, QStringList("The download stopped, so 2 files are still missing.\nbroken"));

    service.store->broken = "photos/2024/b: \"100%\".txt";
    service.store->trouble.needsPeople = true;
    downloadItems(service, items(catalog, {"photos/2024/"}), target.path());
    waitUntilIdle();
    EXPECT_TRUE(service.askedAgain);
    EXPECT_FALSE(folder.exists("2024"));
}

TEST_F(CloudServiceTest, ADownloadContinuesAfterPeopleHaveReconnected)
{
    const CatalogRef catalog = made();
    const QTemporaryDir target;
    const QDir folder(target.path());
    service.store->broken = "photos/ä.txt";
    service.store->trouble.needsPeople = true;
    downloadItems(service, items(catalog, {"a.txt", "photos/"}), target.path());
    waitUntilIdle();
    ASSERT_TRUE(service.askedAgain);

    service.store->broken = "/";
    // Starts the rest of the download. If it began anew, the names in use would give "a 1.txt" and
    // "photos 1".
    service.askedAgain();
    waitUntilIdle();
    EXPECT_EQ(folder.entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList({"a.txt", "photos"}));
    EXPECT_EQ(QDir(folder.filePath("photos")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
        QStringList({"2024", "ä.txt"}));
    EXPECT_EQ(service.told, QStringList());
}

TEST_F(CloudServiceTest, FilesDeletedInTheStoreAreRemovedFromTheCatalog)
{
    const CatalogRef catalog = made();
    service.store->files.insert("0.txt", "an update gives all others new IDs");
    // The order matters: the items below get their IDs before the update has replaced the catalog,
    // and the deletion runs behind it in the queue, so it has to find them again.
    updateStoreCatalog(service, catalog->id(), true).ignore("it is the queue's first action");
    service.store->files.remove("photos/2024/b: \"100%\".txt"); // deleted by somebody else
    deleteItemsInStore(service, items(catalog, {"a.txt", oddName, "photos/ä.txt"}));
    waitUntilIdle();
    EXPECT_FALSE(pathsOf(catalog).contains("a.txt"));
    // Deletion follows the given order and stops at the first failure: a.txt is gone, the second
    // file is unknown to the store, and the third stays in both places.
    EXPECT_TRUE(pathsOf(catalog).contains("photos/ä.txt"));
    EXPECT_TRUE(service.store->files.contains("photos/ä.txt")) << "something was deleted despite a failure";
    EXPECT_EQ(service.told.size(), 1);
}

TEST_F(CloudServiceTest, DuplicatesAreDeletedOnlyIfAFileOnDiskHasTheSameBytes)
{
    const CatalogRef catalog = made();
    bench.write("same", "1");
    // As long as "photos/ä.txt" but with other bytes, so a comparison of sizes wouldn't be enough.
    bench.write("other", "444");
    const auto key = [&](const QString &path) {
        return std::pair(catalog->id(), recordAt(catalog, path).id);
    };
    // One equal file among the paths is enough for a.txt, although the first one differs.
    deleteItemsInStore(service, items(catalog, {"a.txt", "photos/ä.txt"}),
        {{key("a.txt"), {bench.path("other"), bench.path("same")}},
            {key("photos/ä.txt"), {bench.path("other")}}});
    waitUntilIdle();
    EXPECT_FALSE(service.store->files.contains("a.txt"));
    EXPECT_TRUE(service.store->files.contains("photos/ä.txt"));
    EXPECT_TRUE(pathsOf(catalog).contains("photos/ä.txt"));
    EXPECT_EQ(service.told.size(), 1);
}

TEST_F(CloudServiceTest, AnOpenQuestionBlocksNoOtherWork)
{
    bool isDone = false;
    const Installed<AlertAnswers> awayForLunch([&](const Alert &) {
        // Queued while the question is still open. If the question held up the queue, this work
        // would never end and the wait below would fail.
        service.queue().add(
            {{"other", Text::Connecting}, [](Progress &) {}, [&isDone](bool) { isDone = true; }});
        EXPECT_TRUE(QTest::qWaitFor([&] { return isDone; }, 30'000));
        return AlertAnswer::SecondButton;
    });
    service.store->listed = CloudOutcome::failed("the line is dead");
    EXPECT_FALSE(made());
    EXPECT_TRUE(isDone);
}
