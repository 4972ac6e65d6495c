#include "online/standindropbox.h"

#include "catalog/entries/itemedits.h"
#include "catalog/library/catalogdata.h"
#include "cataloging/request/updaterlog.h"
#include "cataloging/workbench/workbench.h"
#include "core/values/dates.h"
#include "online/clouds/cloudrenaming.h"
#include "online/clouds/clouds.texts.h"
#include "online/clouds/dropboxclient.h"
#include "online/clouds/dropboxlink.h"
#include "online/clouds/dropboxstore.h"
#include "platform/desktop/passwords.h"
#include "support/filecontent.h"
#include "support/keyring.h"

#include <QDir>
#include <QProcess>
#include <QTest>
#include <future>
#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {
struct QuietDropbox : CloudService {
    std::shared_ptr<CloudStore> storeOf(quint32 catalog) override
    {
        // Each call makes a new store from the account that the catalog remembers, so a catalog
        // stays tied to its account whoever is connected.
        return std::make_shared<DropboxStore>(dbGetCatalogString(catalog, CatalogString::DropboxId));
    }
    void askToConnect(const CloudOutcome &why, std::function<void()>) override
    {
        connectBecause = why.text();
    }
    void tell(const QString &message) override { told << message; }
    void workBegins() override { }

    QString connectBecause;
    QStringList told;
};

struct LogText : UpdaterLog {
    void addUpdaterLogEntry(const QString &line) override { text += line; }
    QString text;
};

class Dropbox : public testing::Test {
protected:
    Dropbox()
    {
        Prefs::dropboxPageAddress.set(box.address());
        Prefs::dropboxApiAddress.set(box.address());
        Prefs::dropboxContentAddress.set(box.address());
        Prefs::dropboxAppKey.set(box.appKey);
        // Each content begins with its own path, which makes it unique and sets its size: "/b.txt"
        // has 6 + 5000 bytes, "/Zoo/deep/x.txt" has 15 + 5000.
        for (const char *path :
            {"/Zoo/deep/x.txt", "/a/50% \"off\" 10:30.txt", "/a/Größe 漢字 😀.txt", "/b.txt"})
            box.add(path, QByteArray(path) + QByteArray(5000, '\0'));
    }
    // Without this the next test would start with a connection to a server that is gone.
    ~Dropbox() override { link.unlink(); }

    void connectToIt()
    {
        link.handleRedirect(box.redirectFrom(link.begin()));
        ASSERT_TRUE(QTest::qWaitFor([&] { return link.isLinked(); }, 30'000));
    }
    void connectAs(const QString &email)
    {
        link.unlink();
        // Changed between the end of the old connection and the new login, so that the login
        // belongs to the other account.
        box.email = email;
        connectToIt();
    }
    CatalogRef cataloged()
    {
        catalogStore(service, std::make_shared<DropboxStore>(box.email));
        return CatalogList::singleton().find(bench.waitForEnd().catalog);
    }
    CatalogingOutcome updated(const CatalogRef &catalog, bool unattended = false)
    {
        EXPECT_EQ(int(updateStoreCatalog(service, catalog->id(), unattended)), 0);
        return bench.waitForEnd();
    }
    void waitUntilIdle()
    {
        ASSERT_TRUE(QTest::qWaitFor([&] { return service.queue().isIdle(); }, 60'000));
    }
    ItemRef item(const CatalogRef &catalog, const QString &path) const
    {
        return VextalItem::itemWithCatItem(catalog->id(), recordAt(catalog, path).id);
    }
    static QString pathInStore(const CatalogRef &catalog, const QString &path)
    {
        // Leads from a catalog record back to the path in the store, which can differ: a catalog
        // keeps "10:30" as "10/30".
        return CloudItem::of(ItemReader(catalog->id(), recordAt(catalog, path).id)).path();
    }

    StandInDropbox box;
    Workbench bench;
    QuietDropbox service;
    DropboxLink &link = DropboxLink::singleton();
};
}

TEST_F(Dropbox, OnlyTheAnswerToItsOwnRequestConnects)
{
    // This link is valid in form but belongs to a request that is then cancelled. It mustn't
    // connect, neither while nothing is under way nor during a later request.
    const QString foreign = box.redirectFrom(link.begin());
    link.cancel();
    link.handleRedirect(foreign);
    const QString page = link.begin();
    link.handleRedirect(foreign); // perhaps from an attacker who wants our files
    link.handleRedirect("db-" + box.appKey + "://2/token?code=x");
    EXPECT_TRUE(link.isUnderWay()) << "another program's link ended it";
    // The right request but a refusal: it ends the attempt without a connection.
    link.handleRedirect(box.redirectFrom(page, false));
    EXPECT_FALSE(link.isUnderWay());
    EXPECT_FALSE(link.isLinked()) << "people said no";

    // A scheme ignores case, and a host that is a mere number can be read as an IPv4 address,
    // which turns 2 into 0.0.0.2.
    const QString again = box.redirectFrom(link.begin());
    // Some desktops pass it on like this.
    link.handleRedirect(QString(again).replace("db-", "DB-").replace("://2/", "://0.0.0.2/"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return link.isLinked(); }, 30'000));
    link.unlink();
    EXPECT_FALSE(link.isLinked());
}

TEST_F(Dropbox, BecomesACatalogInTheOrderOfItsFolders)
{
    connectToIt();
    // With one entry a page, a folder with several entries needs the continuation route.
    box.pageSize = 1;
    box.together = {"/a", "/zoo"}; // these must be requested at the same time
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    // Top-level items come first, then the contents of each folder, sorted without regard to case.
    // The colon of "10:30" becomes a slash in the catalog.
    EXPECT_EQ(pathsOf(catalog),
        QStringList({"a/", "b.txt", "Zoo/", "a/50% \"off\" 10/30.txt", "a/Größe 漢字 😀.txt", "Zoo/deep/",
            "Zoo/deep/x.txt"}));
    const ItemRecord record = recordAt(catalog, "b.txt");
    EXPECT_EQ(record.size(), 5006u);
    EXPECT_EQ(record.modified, convDarwinTimeToTamblorTime(1'700'000'000));
    EXPECT_EQ(recordAt(catalog, "Zoo/").size(), 5015u);
    EXPECT_EQ(catalog->name(), "Dropbox ann@example.org");
    EXPECT_EQ(catalog->block().mVolumeType, VolumeType::Dropbox);
    EXPECT_EQ(dbGetCatalogString(catalog->id(), CatalogString::DropboxId), box.email);

    box.locked = {"/zoo/deep"};
    box.add("/new.txt", "new");
    EXPECT_EQ(updated(catalog).result, 0);
    EXPECT_TRUE(pathsOf(catalog).contains("new.txt"));
    EXPECT_TRUE(pathsOf(catalog).contains("Zoo/deep/x.txt")) << "a locked folder has lost its contents";
}

TEST_F(Dropbox, ChangesDuringListingAreIncluded)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    const auto page = [](const QByteArray &entries, bool hasMore) {
        return StandInDropbox::Reply{200,
            R"({"cursor": "1", "has_more": )" + QByteArray(hasMore ? "true" : "false") + R"(, "entries": [)"
                + entries + "]}"};
    };
    const QByteArray folder = R"({".tag": "folder", "path_display": "/Zoo"})";
    // Replies from this list are used before the normal ones. The second page corrects the first:
    // the folder comes twice, b.txt is deleted, and C.txt replaces c.txt, since Dropbox ignores
    // case in paths. The folder a is on neither page, so it goes too.
    box.next = {page(folder + R"(, {".tag": "file", "path_display": "/b.txt", "size": 1},
                                   {".tag": "file", "path_display": "/c.txt", "size": 1})",
                    true),
        page(folder + R"(, {".tag": "deleted", "path_display": "/b.txt"},
                           {".tag": "file", "path_display": "/C.txt", "size": 2})",
            false)};
    EXPECT_EQ(updated(catalog).result, 0);
    EXPECT_EQ(pathsOf(catalog), QStringList({"Zoo/", "Zoo/deep/", "Zoo/deep/x.txt", "C.txt"}));
}

TEST_F(Dropbox, FoldersThatAreRenamedDuringAnUpdateKeepTheirFiles)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    const QStringList before = pathsOf(catalog);
    // The folder moves at the moment it is asked for, so it is no longer at that path, and its new
    // parent may have been listed without it.
    box.beforeListing = [&](const QString &folder) {
        if (folder == "/zoo")
            box.move("/zoo", "/a/Zoo");
    };
    EXPECT_EQ(updated(catalog).result, 0);
    EXPECT_TRUE(pathsOf(catalog).contains("a/Zoo/deep/x.txt"));
    EXPECT_EQ(pathsOf(catalog).size(), before.size());

    const QStringList places = {"/a/zoo", "/zoo"};
    box.beforeListing = [&](const QString &folder) { // it never rests
        // The comparison serves as an index: for "/a/zoo" it is true and gives places[1], "/zoo";
        // for "/zoo" it gives places[0]. The folder is never where it is looked for, and the
        // update has to give up.
        if (places.contains(folder))
            box.move(folder, places[places[0] == folder]);
    };
    EXPECT_NE(updated(catalog).result, 0);
    EXPECT_TRUE(pathsOf(catalog).contains("a/Zoo/deep/x.txt")) << "a failed update has changed the catalog";
    ASSERT_EQ(service.told.size(), 1);
    EXPECT_TRUE(service.told[0].contains("was renamed, moved or deleted"));
}

TEST_F(Dropbox, AFileThatHasTakenTheNameOfAnotherIsNeitherDeletedNorRenamed)
{
    box.add("/c.txt", "another photo");
    box.add("/other/x.txt", "x");
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    // The detour over "/aside" exchanges each pair. The catalog isn't updated, so its "b.txt" now
    // names the bytes of the other file and its "Zoo" a folder with other files.
    for (const auto &[one, other] : {std::pair("/b.txt", "/c.txt"), std::pair("/zoo", "/other")}) {
        box.move(one, "/aside");
        box.move(other, one);
        box.move("/aside", other);
    }
    deleteItemsInStore(service, {item(catalog, "b.txt")});
    deleteItemsInStore(service, {item(catalog, "Zoo/")});
    renameItemInStore(service, *item(catalog, "c.txt"), "d.txt");
    waitUntilIdle();
    EXPECT_EQ(service.told.size(), 3);
    for (const char *path : {"/b.txt", "/c.txt", "/zoo/x.txt", "/other/deep/x.txt"})
        EXPECT_TRUE(box.has(path)) << path;
    // The update makes the catalog agree with the store, after which the same names can be
    // deleted. The folder is now called "zoo", as the exchange wrote it.
    EXPECT_EQ(updated(catalog).result, 0);
    deleteItemsInStore(service, {item(catalog, "b.txt"), item(catalog, "zoo/")});
    waitUntilIdle();
    EXPECT_FALSE(box.has("/b.txt") || box.has("/zoo"));
    EXPECT_EQ(service.told.size(), 3);
}

TEST_F(Dropbox, AFileThatWasEditedSinceTheLastUpdateIsNotDeleted)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    box.edit("/b.txt", QByteArray(5006, '1')); // with the same size
    deleteItemsInStore(service, {item(catalog, "b.txt")});
    waitUntilIdle();
    EXPECT_EQ(service.told.size(), 1);
    EXPECT_TRUE(box.has("/b.txt"));
}

// What people do on another device.
TEST_F(Dropbox, CommentsAndLabelsStayWithTheirFiles)
{
    // The labels in the last field are what the update must leave behind; 0 stands for a file
    // without one.
    const struct {
        const char *what;
        QStringList before; // the first has label 1, and so on
        std::function<void()> happens;
        QMap<QString, int> after;
    } cases[] = {
        {"a photo was renamed, another one moved, and a third one both", {"1.jpg", "2.jpg", "3.jpg"},
            [&] {
                // All files have equal bytes, so neither size nor content can tell which one went
                // where.
                box.move("/1.jpg", "/Ben.jpg");
                box.move("/2.jpg", "/family/2.jpg");
                box.move("/3.jpg", "/family/Anna.jpg");
            },
            {{"Ben.jpg", 1}, {"family/2.jpg", 2}, {"family/Anna.jpg", 3}}},
        {"a receipt came before the others", {"1.pdf", "2.pdf", "3.pdf"},
            [&] {
                // From the highest number down, so that each new name is free: 3 becomes 4, then 2
                // becomes 3 and 1 becomes 2.
                for (const char *number : {"3", "2", "1"})
                    box.move(QString("/%1.pdf").arg(number), QString("/%1.pdf").arg(atoi(number) + 1));
                box.add("/1.pdf", "new");
            },
            {{"1.pdf", 0}, {"2.pdf", 1}, {"3.pdf", 2}, {"4.pdf", 3}}},
        {"letters were edited, and one of them was then renamed", {"1.txt", "2.txt"},
            [&] {
                box.edit("/1.txt", "Dear Ann");
                box.edit("/2.txt", "Dear Tom");
                box.move("/2.txt", "/family/to Tom.txt");
            },
            {{"1.txt", 1}, {"family/to Tom.txt", 2}}},
        {"an invoice was filed away, and the next one has its name", {"invoice.pdf"},
            [&] {
                // The label goes with the moved file, and the new one under the old name gets
                // none.
                box.move("/invoice.pdf", "/family/invoice.pdf");
                box.add("/invoice.pdf", "please pay");
            },
            {{"invoice.pdf", 0}, {"family/invoice.pdf", 1}}},
        {"an edited letter replaced the original, which was kept", {"1.txt"},
            [&] {
                // The opposite of the invoice: here the label stays with the name and doesn't
                // follow the original that was moved aside.
                box.move("/1.txt", "/1.txt~");
                box.add("/1.txt", "Dear Ann");
            },
            {{"1.txt", 1}}},
        {"files that are called like copies got other names, and the other way around",
            {"1 copy.txt", "2.txt"},
            [&] {
                // Nothing takes the old names here, so the labels follow the files although some
                // names look like those of copies.
                box.move("/1 copy.txt", "/to Tom.txt");
                box.move("/2.txt", "/2 old.txt");
            },
            {{"to Tom.txt", 1}, {"2 old.txt", 2}}},
        {"a folder was renamed, and all of its files were edited", {"trip/1.txt", "trip/"},
            [&] {
                box.move("/trip", "/Rome");
                // After both steps the file has neither its old path nor its old content.
                box.edit("/rome/1.txt", "We are in Rome");
            },
            {{"Rome/1.txt", 1}, {"Rome/", 2}}},
        {"two folders exchanged their names", {"a/1.tif", "b/1.tif"},
            [&] {
                box.move("/a", "/x");
                box.move("/b", "/a");
                box.move("/x", "/b");
            },
            {{"a/1.tif", 2}, {"b/1.tif", 1}}},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        connectAs(QString("%1@example.org").arg(&test - cases)); // each account has its own catalog
        box.remove("");
        box.addFolder("/family");
        for (const QString &path : test.before) {
            if (!path.endsWith('/'))
                box.add('/' + path, "all have the same size");
        }
        const CatalogRef catalog = cataloged();
        ASSERT_TRUE(catalog);
        for (int i = 0; i < test.before.size(); ++i)
            annotate(catalog, test.before[i], i + 1);
        test.happens();
        EXPECT_EQ(updated(catalog).result, 0);
        for (const auto &[path, label] : test.after.asKeyValueRange())
            EXPECT_EQ(annotation(catalog, path), label) << path.toStdString();
    }
}

TEST_F(Dropbox, CatalogsWithoutIDsGetThemFromTheNextUpdate)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    // Empties the field that holds the store's IDs, so the next update can't use them to recognize
    // anything.
    for (const QString &path : pathsOf(catalog))
        ASSERT_EQ(
            dbChangeCatItemExtraNameData(catalog->id(), recordAt(catalog, path).id, ItemField::MoreText, {}),
            0);
    annotate(catalog, "b.txt", 1);
    // The new content and size leave the path as the only thing in common.
    box.edit("/b.txt", "edited");
    // Looked up before the update, so these IDs are outdated when the deletion runs behind it.
    const ItemList old = {item(catalog, "Zoo/deep/x.txt")};
    EXPECT_EQ(int(updateStoreCatalog(service, catalog->id(), false)), 0);
    deleteItemsInStore(service, old); // after the update
    EXPECT_EQ(bench.waitForEnd().result, 0);
    waitUntilIdle();
    EXPECT_FALSE(pathsOf(catalog).contains("Zoo/deep/x.txt"));
    EXPECT_EQ(annotation(catalog, "b.txt"), 1);
    // The label can follow only if the update has recorded the IDs, as name and folder both
    // change.
    box.move("/b.txt", "/zoo/c.txt");
    EXPECT_EQ(updated(catalog).result, 0);
    EXPECT_EQ(annotation(catalog, "Zoo/c.txt"), 1);
}

TEST_F(Dropbox, RenamedFilesAndThoseInARenamedFolderDoNotCountAsDeleted)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    // The old paths are no longer in the store, yet the files are. An entry that vanished from the
    // catalog here would hide a file that still exists.
    box.move("/zoo", "/animals");
    box.move("/b.txt", "/c.txt");
    for (const char *path : {"Zoo/deep/x.txt", "b.txt"}) {
        deleteItemsInStore(service, {item(catalog, path)});
        waitUntilIdle();
        EXPECT_TRUE(pathsOf(catalog).contains(path));
    }
    EXPECT_EQ(service.told.size(), 2);
}

TEST_F(Dropbox, WorkStopsWhenAnotherAccountIsConnected)
{
    connectToIt();
    UnseenProgress progress;
    DropboxClient client(progress);
    // A blocking call on this thread would wait in vain for a server that can't answer. So the
    // work runs on another thread while this one keeps its event loop going.
    const auto wait = [](const std::function<void()> &work) { // the stand-in server runs on this thread
        const std::future<void> done = std::async(std::launch::async, work);
        ASSERT_TRUE(QTest::qWaitFor([&] { return done.wait_for(0s) == std::future_status::ready; }, 30'000));
    };
    CloudOutcome outcome;
    wait([&] { EXPECT_EQ(client.accountName(&outcome), box.email); });
    connectAs("tom@example.org");
    wait([&] { outcome = client.call("files/delete_v2", {{"path", "/b.txt"}}).outcome; });
    EXPECT_TRUE(outcome.isCancelled());
    EXPECT_TRUE(box.has("/b.txt"));
}

TEST_F(Dropbox, ErrorsAreOvercomeOrReportedAndTheCatalogStaysComplete)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    const QStringList before = pathsOf(catalog);
    // A valid but empty listing. If the cut reply were accepted, the catalog would lose all its
    // items.
    const QByteArray entries = R"({"entries": [], "has_more": false, "cursor": "1"})";
    // The order matters: after being thrown out there is no access, and only the last case
    // connects again.
    const struct {
        const char *name;
        std::function<void()> happens;
        bool passes;
    } cases[] = {
        {"the access has expired", [&] { box.expireAccess(); }, true},
        {"too many requests",
            [&] {
                // A wait of zero seconds keeps the repetition quick.
                box.next = {{429, "{}", {{"Retry-After", "0"}}}};
            },
            true},
        {"a failure of the server",
            [&] {
                box.next = {{503, "busy", {{"Retry-After", "0"}}}};
            },
            true},
        {"a cut connection",
            [&] {
                box.next = {{200, entries, {}, true}};
            },
            true},
        {"no JSON",
            [&] {
                box.next = {{200, "<html>please log in</html>"}};
            },
            false},
        {"thrown out", [&] { box.throwOut(); }, false},
        {"another account", [&] { connectAs("tom@example.org"); }, false},
    };
    for (const auto &trouble : cases) {
        SCOPED_TRACE(trouble.name);
        service.told.clear();
        trouble.happens();
        EXPECT_EQ(updated(catalog).result == 0, trouble.passes);
        waitUntilIdle();
        // Only this trouble asks for a new connection instead of giving a message; the cases that
        // pass do neither.
        const bool hasToConnect = trouble.name == QString("thrown out");
        EXPECT_EQ(service.told.isEmpty(), trouble.passes || hasToConnect);
        EXPECT_EQ(service.connectBecause.isEmpty(), !hasToConnect);
        service.connectBecause.clear();
        EXPECT_EQ(pathsOf(catalog), before);
    }
}

TEST_F(Dropbox, RenamesInTheStoreFirstAndLinksToFiles)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    renameItemInStore(service, *item(catalog, "a/"), "10:30 ä");
    waitUntilIdle();
    EXPECT_TRUE(box.has("/10:30 ä/Größe 漢字 😀.txt"));
    EXPECT_TRUE(pathsOf(catalog).contains("10/30 ä/Größe 漢字 😀.txt")) << "as catalogs store it";
    EXPECT_EQ(pathInStore(catalog, "10/30 ä/"), "10:30 ä") << "the next action misses it";

    // No update is needed in between.
    box.losesAnswerTo = "files/move_v2";
    // The store renames the file but its answer gets lost. The service has to find out that it
    // succeeded: nobody is told, and the next rename starts from the new name.
    renameItemInStore(service, *item(catalog, "b.txt"), "c.txt");
    waitUntilIdle();
    renameItemInStore(service, *item(catalog, "c.txt"), "b.txt");
    waitUntilIdle();
    EXPECT_EQ(service.told, QStringList());

    // The folder Zoo already has this name. Both this rename and the next one fail with a message
    // each and leave the file where it is.
    renameItemInStore(service, *item(catalog, "b.txt"), "Zoo");
    renameItemInStore(service, *item(catalog, "b.txt"), "Zoo/b.txt"); // this would move the file
    QString url;
    makeLinkInStore(service, *item(catalog, "b.txt"), [&](const QString &made) { url = made; });
    waitUntilIdle();
    EXPECT_EQ(service.told.size(), 2);
    EXPECT_TRUE(box.has("/b.txt") && pathsOf(catalog).contains("b.txt"));
    EXPECT_EQ(url, box.address() + "/link/1");
    deleteItemsInStore(service, {item(catalog, "b.txt")});
    waitUntilIdle();
    EXPECT_EQ(service.told.size(), 2);
    EXPECT_FALSE(box.has("/b.txt"));
}

// Dropbox's own Python client uses every route. This shows that our stand-in behaves like Dropbox, and that
// both clients see the same.
TEST_F(Dropbox, CatalogAndDownloadsMatchWhatAnotherClientSees)
{
    static const char program[] = R"(
import sys, json, hashlib, dropbox
class Client(dropbox.Dropbox):
    def _get_route_url(self, hostname, route_name):
        return sys.argv[1] + '/2/' + route_name
box = Client(sys.argv[2])
seen = {'account': box.users_get_current_account().email}
def walk(path):
    page = box.files_list_folder(path)
    while True:
        for entry in page.entries:
            if isinstance(entry, dropbox.files.FolderMetadata):
                seen[entry.path_display + '/'] = []
                walk(entry.path_display)
            else:
                info, reply = box.files_download(entry.path_display)
                seen[entry.path_display] = [info.size, int(info.server_modified.replace(
                    tzinfo=__import__('datetime').timezone.utc).timestamp()), hashlib.sha1(reply.content).hexdigest()]
        if not page.has_more:
            return
        page = box.files_list_folder_continue(page.cursor)
walk('')
assert box.files_get_metadata('/b.txt').content_hash
seen['link'] = box.files_get_temporary_link('/b.txt').link
box.files_move_v2('/b.txt', '/c.txt')
box.files_delete_v2('/c.txt')
try:
    box.files_get_temporary_link('/c.txt')
except dropbox.exceptions.ApiError as error:
    seen['gone'] = error.error.is_path() and error.error.get_path().is_not_found()
print(json.dumps(seen))
)";
    connectToIt();
    box.pageSize = 1;
    // 9'100'000 bytes make three blocks of the content hash, which Dropbox computes over blocks of
    // 4 MiB: two full ones and a rest of 711'392 bytes.
    box.add("/a/large", QByteArray("1234567").repeated(1'300'000)); // large enough for several blocks
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    const QTemporaryDir target;
    ItemList all;
    for (const QString path : {"a/", "Zoo/", "b.txt"})
        all << item(catalog, path);
    // Has to happen before the program runs, because that deletes b.txt.
    downloadItems(service, all, target.path());
    waitUntilIdle();
    EXPECT_EQ(service.told, QStringList());
    EXPECT_EQ(QFileInfo(target.filePath("b.txt")).lastModified().toSecsSinceEpoch(), 1'700'000'000);

    QProcess client;
    client.start("/usr/bin/python3", {"-c", program, box.address(), box.newAccess()});
    ASSERT_TRUE(QTest::qWaitFor([&] { return client.state() == QProcess::NotRunning; }, 120'000));
    ASSERT_EQ(client.exitCode(), 0) << client.readAllStandardError().toStdString();
    QJsonObject seen = QJsonDocument::fromJson(client.readAllStandardOutput()).object();
    EXPECT_EQ(seen.take("account"), box.email);
    EXPECT_EQ(seen.take("link"), box.address() + "/link/1");
    EXPECT_EQ(seen.take("gone"), true);

    QJsonObject ours;
    for (const QString &stored : pathsOf(catalog)) {
        const ItemRecord record = recordAt(catalog, stored);
        const QString path = pathInStore(catalog, stored) + (record.isFolder() ? "/" : "");
        const QByteArray sha1 =
            QCryptographicHash::hash(contentOf(target.filePath(path)), QCryptographicHash::Sha1).toHex();
        const qint64 date = unixTimeFromCivil(convTMTimeToNSDate(record.modified));
        ours.insert('/' + path,
            path.endsWith('/')
                ? QJsonArray()
                : QJsonArray{qint64(record.size()), date + 20, QString(sha1)}); // catalogs store only minutes
    }
    EXPECT_EQ(seen, ours) << QJsonDocument(seen).toJson().toStdString()
                          << QJsonDocument(ours).toJson().toStdString();
}

TEST_F(Dropbox, ADamagedDownloadIsNotKept)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    // The size fits the five bytes of the body, so only the hash can show the damage.
    const QByteArray result = R"({"size": 5, "content_hash": ")" + QByteArray(64, '0') + "\"}";
    box.next = {{200, "bytes", {{"Dropbox-API-Result", result}}}};
    const QTemporaryDir target;
    downloadItems(service, {item(catalog, "b.txt")}, target.path());
    waitUntilIdle();
    EXPECT_EQ(service.told.size(), 1);
    EXPECT_TRUE(QDir(target.path()).isEmpty(QDir::Files | QDir::Hidden));
}

TEST_F(Dropbox, SaysWhichPermissionIsMissing)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    // Dropbox also answers 401 when access has expired, but new access wouldn't help here. The
    // message has to name the permission.
    box.next = {{401, R"({"error_summary": "missing_scope/.", "error": {".tag": "missing_scope",
                         "required_scope": "files.content.write"}})"}};
    deleteItemsInStore(service, {item(catalog, "b.txt")});
    waitUntilIdle();
    EXPECT_TRUE(service.told.value(0).contains("files.content.write"));
    EXPECT_TRUE(box.has("/b.txt"));
}

TEST_F(Dropbox, DeletesInTheStoreBeforeTheCatalog)
{
    connectToIt();
    const CatalogRef catalog = cataloged();
    ASSERT_TRUE(catalog);
    const ItemList folder = {item(catalog, "Zoo/")};
    box.next = {{409, R"({"error_summary": "path_write/no_write_permission/.."})"}};
    deleteItemsInStore(service, folder);
    waitUntilIdle();
    EXPECT_EQ(service.told.size(), 1);
    EXPECT_TRUE(pathsOf(catalog).contains("Zoo/"));
    deleteItemsInStore(service, folder);
    waitUntilIdle();
    EXPECT_FALSE(box.has("/Zoo/deep/x.txt"));
    EXPECT_FALSE(pathsOf(catalog).contains("Zoo/"));

    // Unlike a renamed file, this one is gone for good, so the deletion counts as done and gives
    // no second message.
    box.remove("/b.txt");
    deleteItemsInStore(service, {item(catalog, "b.txt")});
    waitUntilIdle();
    EXPECT_FALSE(pathsOf(catalog).contains("b.txt"))
        << "a file already missing in the store stays in the catalog";
    EXPECT_EQ(service.told.size(), 1);
}

TEST_F(Dropbox, AnUnattendedUpdateDoesNotUnlockTheKeyring)
{
    if (!TestKeyring::isInstalled())
        GTEST_SKIP() << "no keyring here";
    connectToIt();
    const CatalogRef catalog = cataloged();
    // The catalog is made with an ordinary connection. The steps below then imitate a program that
    // was connected in an earlier run and whose keyring is still locked.
    link.unlink();
    TestKeyring keyring;
    ASSERT_TRUE(keyring.start());
    ASSERT_EQ(platform::securityStorePassword("Dropbox", box.appKey, "lasting"), 0);
    ASSERT_TRUE(keyring.lock());
    bench.prefer("dropboxLinkedAppKey", box.appKey); // like after a restart

    const Installed<LogText> log;
    // Unlocking would need a person, and nobody attends. The update must fail and leave the reason
    // in the log.
    EXPECT_NE(updated(catalog, true).result, 0);
    EXPECT_TRUE(log->text.contains(Text::KeyringIsLocked())) << qPrintable(log->text);
    EXPECT_TRUE(link.isLinked()) << "it counted as not connected";
    bench.prefer("dropboxLinkedAppKey", {});
}
