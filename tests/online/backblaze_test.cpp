#include "online/clouds/backblaze.h"

#include "cataloging/workbench/workbench.h"
#include "core/feedback/progress.h"
#include "online/clouds/arrivingfile.h"
#include "online/clouds/clouds.texts.h"
#include "online/services/onlineprefs.h"
#include "online/standins/standinservice.h"
#include "support/keyring.h"

#include <QDir>
#include <QDirIterator>

namespace {
const QString keyID = "00b00a753e4d839f553249650", key = "K001/secret+key";

class Backblaze : public testing::Test {
protected:
    // The members are constructed before this body runs, so the service already has its address.
    // Each test gets a new fixture, which also undoes a changed address or key from the test
    // before.
    Backblaze()
    {
        qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:"); // don't store keys in the tester's keyring
        Prefs::backblazeAddress.set(service.address());
        account.setKey(keyID, key);
    }

    void order(const QByteArray &json) { service.order(json); }
    // Asks the service each time and expects exactly one bucket, so orders must name just one.
    // value(0) gives an empty bucket instead of crashing if there is none.
    BackblazeBucket bucket()
    {
        QList<BackblazeAccount::Bucket> buckets;
        const CloudOutcome outcome = account.listBuckets(&buckets, progress);
        EXPECT_TRUE(outcome.isDone()) << qPrintable(outcome.text());
        EXPECT_EQ(buckets.size(), 1);
        return {account, buckets.value(0)};
    }
    // The catalog belongs to the caller and outlives the listing, which is only needed during the
    // call.
    CloudOutcome list(std::unique_ptr<ListedCatalog> &catalog)
    {
        catalog = std::make_unique<ListedCatalog>(0, std::make_shared<ThumbnailSpool>(0));
        CloudListing listing{*catalog};
        return bucket().list(listing, progress);
    }
    QByteArray rclone(const QStringList &arguments)
    {
        QProcess rclone;
        rclone.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        // The empty configuration keeps the tester's own rclone settings out, so the remote ":b2:"
        // is defined by these arguments alone. Error messages go to the output of the test and
        // don't mix with the returned text.
        rclone.start("rclone",
            QStringList{"--config", "/dev/null", "--b2-endpoint", service.address(), "--b2-account", keyID,
                "--b2-key", key}
                + arguments);
        EXPECT_TRUE(rclone.waitForFinished(60'000));
        EXPECT_EQ(rclone.exitCode(), 0);
        return rclone.readAllStandardOutput();
    }

    Workbench bench;
    StandInService service{"backblaze.py"};
    BackblazeAccount account;
    UnseenProgress progress;
};

void write(const QString &path, const QByteArray &content, const QDateTime &modified)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
    // Data still in the buffer would be written on closing and change the modification time again,
    // so it is flushed before the time is set.
    file.flush();
    file.setFileTime(modified, QFile::FileModificationTime);
}
}

// rclone uploads the files, then both programs list them and the lists must be equal. Each file is
// also downloaded and compared with its source in content and time.
TEST_F(Backblaze, CatalogAndDownloadsMatchTheFilesOfAnotherProgram)
{
    const QTemporaryDir source, target;
    const QDateTime modified = QDateTime::fromSecsSinceEpoch(1'580'702'706);
    // The names contain characters that need escaping in URLs, headers or JSON. Each file contains
    // its own name, so mixed-up downloads are noticed; only a/empty has no content.
    for (const QByteArray name :
        {"a/b: c/\"quoted\" 100%.txt", "ü/日本/naïve #1?.txt", "plus+sign & amp;.txt", ".hidden", "a/empty"})
        write(source.filePath(name), name == "a/empty" ? "" : name, modified);
    order(R"({"files": {"Holidays": {}}})");
    rclone({"copy", source.path(), ":b2:Holidays"});

    std::unique_ptr<ListedCatalog> listed;
    ASSERT_TRUE(list(listed).isDone());
    const NewCatalog catalog = listed->take();
    QStringList ours;
    for (quint64 i = 0; i < catalog.data.count(); ++i) {
        const ItemRecord &item = *catalog.data.recordAt(i);
        if (item.isFolder())
            continue;
        // The catalog keeps a colon in a name as a slash. It is turned back here, before the parts
        // are joined with slashes; otherwise "b: c" would be split into two folders.
        const auto shown = [&](quint32 id) {
            return QString::fromUtf8(itemName(catalog.data, id)).replace('/', ':');
        };
        QString path = shown(item.id);
        // Goes up from the file to the top, where the parent is 0, and puts each folder name in
        // front.
        for (quint32 folder = item.parent; folder; folder = catalog.data.record(folder)->parent)
            path = shown(folder) + '/' + path;
        const QString date = convTMTimeToNSDate(item.modified).toString("yyyy-MM-dd hh:mm");
        ours << QString("%1;%2;%3").arg(path).arg(item.size()).arg(date);

        // The file arrives in the target folder and gets its name only after the download. The
        // folders of its path are not recreated, so the last parts of the names above must differ.
        ArrivingFile arriving(target.path());
        const CloudItem file{
            path.split('/'), fieldOfItem(catalog.data, item.id, ItemField::MoreText).toByteArray()};
        const CloudOutcome outcome = bucket().download(file, arriving, progress);
        EXPECT_TRUE(outcome.isDone()) << qPrintable(outcome.text());
        EXPECT_EQ(arriving.keepAs(file.name()), 0);
        QFile there(source.filePath(path)), here(target.filePath(file.name()));
        ASSERT_TRUE(there.open(QFile::ReadOnly) && here.open(QFile::ReadOnly)) << qPrintable(path);
        EXPECT_EQ(here.readAll(), there.readAll());
        EXPECT_EQ(QFileInfo(here).lastModified(), modified);
    }
    QStringList theirs;
    // The format gives path, size and time separated by semicolons, like the lines in ours. The
    // time ends with seconds, for example ":06", which ours lacks.
    for (const QString &line :
        QString::fromUtf8(rclone({"lsf", "-R", "--files-only", "--format", "pst", ":b2:Holidays"}))
            .split('\n', Qt::SkipEmptyParts))
        theirs << line.chopped(3); // removes the seconds
    ours.sort();
    theirs.sort();
    EXPECT_EQ(ours.size(), 5);
    EXPECT_EQ(ours, theirs);
}

TEST_F(Backblaze, ErrorsAreOvercomeOrExplained)
{
    order(R"({"files": {"Holidays": {"a.txt": "abc"}}})");
    std::unique_ptr<ListedCatalog> catalog;
    ASSERT_TRUE(list(catalog).isDone());
    // Passing trouble must be overcome by trying again, but a wait of 100000 is too long and ends
    // with the error. Bad requests and unreadable answers are reported in words.
    const struct {
        const char *orders;
        const char *words; // the message, or null for success
    } cases[] = {
        {R"({"fail": [503, 429], "retryAfter": 0})", nullptr},
        {R"({"expire": true})", nullptr},
        {R"({"cut": 1})", nullptr},
        {R"({"nonsense": 1})", "could not be read"},
        {R"({"fail": [400]})", "Error 400: try again"},
        {R"({"fail": [429], "retryAfter": 100000})", "429"},
    };
    for (const auto &trouble : cases) {
        // Fetched before the order, so that the trouble affects the listing and not the search for
        // the bucket.
        const BackblazeBucket holidays = bucket();
        order(trouble.orders);
        ListedCatalog fresh(0, std::make_shared<ThumbnailSpool>(0));
        CloudListing listing{fresh};
        const CloudOutcome outcome = BackblazeBucket(holidays).list(listing, progress);
        EXPECT_EQ(outcome.isDone(), !trouble.words) << trouble.orders << qPrintable(outcome.text());
        // A failed listing must leave no items behind, and one that was repeated must not add the
        // file twice.
        EXPECT_EQ(fresh.count(), trouble.words ? 0u : 1u);
        EXPECT_TRUE(outcome.text().contains(trouble.words) || outcome.isDone()) << qPrintable(outcome.text());
        // Messages are shown to people and must not contain the address of the service.
        EXPECT_FALSE(outcome.text().contains("127.0.0.1")) << qPrintable(outcome.text());
    }
    account.setKey(keyID, "wrong");
    QList<BackblazeAccount::Bucket> buckets;
    EXPECT_TRUE(account.listBuckets(&buckets, progress).needsPeople);
    // The right key is restored so that only the unencrypted address can be the reason for the
    // refusal.
    account.setKey(keyID, key);
    Prefs::backblazeAddress.set("http://example.com");
    EXPECT_TRUE(account.connect(progress).text().contains("secure"));
}

TEST_F(Backblaze, ADeletionSendsTheFullPath)
{
    order(R"({"files": {"Holidays": {"a/b/c.txt": "abc", "c.txt": "abc"}}})");
    const auto files = [&] { return rclone({"lsf", "-R", "--files-only", ":b2:Holidays"}); };
    std::unique_ptr<ListedCatalog> listed;
    ASSERT_TRUE(list(listed).isDone());
    const NewCatalog catalog = listed->take();
    // Items are numbered from 1, with folders included: a is 1, b is 2 and a/b/c.txt is 3.
    const QString id = fieldOfItem(catalog.data, 3, ItemField::MoreText).toByteArray();
    // The id belongs to a/b/c.txt, but the path names the other c.txt. Such a mismatch must fail
    // and delete neither file.
    EXPECT_FALSE(bucket().remove({{"c.txt"}, id}, progress).isDone());
    EXPECT_EQ(files().count('\n'), 2);
    EXPECT_TRUE(bucket().remove({{"a", "b", "c.txt"}, id}, progress).isDone());
    EXPECT_EQ(files(), "c.txt\n");
}

TEST_F(Backblaze, ADeletionSucceedsEvenIfTheAnswerWasLost)
{
    order(R"({"files": {"Holidays": {"a//./b.txt": "abc"}}, "lose": 1})");
    std::unique_ptr<ListedCatalog> listed;
    ASSERT_TRUE(list(listed).isDone());
    const NewCatalog catalog = listed->take();
    // The empty part and the "." are not shown as folders, so a is item 1 and b.txt is item 2. The
    // deletion must still reach the file under its full name on the service, which the empty list
    // from rclone confirms.
    const QString id = fieldOfItem(catalog.data, 2, ItemField::MoreText).toByteArray();
    const CloudOutcome outcome = bucket().remove({{"a", "b.txt"}, id}, progress);
    EXPECT_TRUE(outcome.isDone()) << qPrintable(outcome.text());
    EXPECT_EQ(rclone({"lsf", "-R", "--files-only", ":b2:Holidays"}), "");
}

TEST_F(Backblaze, FilesWithImpossibleNamesAreCounted)
{
    order(R"({"files": {"Holidays": {"a/": "", "a/..": "abc", "b/": "abc", "c.txt": "abc"}}})");
    ListedCatalog catalog(0, std::make_shared<ThumbnailSpool>(0));
    CloudListing listing{catalog};
    ASSERT_TRUE(bucket().list(listing, progress).isDone());
    // "a/.." can't be a file name, and "b/" has content although it ends like a folder. The empty
    // "a/" is just a folder and isn't counted.
    EXPECT_EQ(listing.leftOut, 2u);
    // The folders a and b, and c.txt.
    EXPECT_EQ(catalog.count(), 3u); // two folders
}

TEST_F(Backblaze, ARefusedKeyDoesNotReplaceTheStoredOne)
{
    if (!TestKeyring::isInstalled())
        GTEST_SKIP() << "no keyring here";
    TestKeyring keyring;
    // The fixture has turned off the session bus, so the keyring must be started before connect
    // can store the key there.
    ASSERT_TRUE(keyring.start());
    ASSERT_TRUE(account.connect(progress).isDone());
    account.setKey(keyID, "wrong");
    EXPECT_TRUE(account.connect(progress).needsPeople);
    // The account still holds the wrong key, so this can only succeed with the one stored by the
    // first connect.
    const CloudOutcome outcome = account.connect(progress, false);
    EXPECT_TRUE(outcome.isDone()) << qPrintable(outcome.text());
}

TEST_F(Backblaze, ListingFilesDoesNotAskToUnlockTheKeyring)
{
    if (!TestKeyring::isInstalled())
        GTEST_SKIP() << "no keyring here";
    TestKeyring keyring;
    ASSERT_TRUE(keyring.start());
    order(R"({"files": {"Holidays": {"a.txt": "abc"}}})");
    const BackblazeAccount::Bucket place{bucket().identity().id, "Holidays"};
    // The key must really be in the keyring, because the accounts below have no other source for
    // it.
    ASSERT_FALSE(account.isKeyOnlyKeptForNow());
    // A new account without setKey acts like the program after a restart. mayAsk is false, so a
    // locked keyring must not lead to a question.
    const auto listAfterRestart = [&] {
        BackblazeAccount later;
        ListedCatalog catalog(0, std::make_shared<ThumbnailSpool>(0));
        CloudListing listing{.catalog = catalog, .mayAsk = false};
        return BackblazeBucket(later, place).list(listing, progress);
    };
    // Shows that the stored key works, so the failure after locking is due to the lock alone.
    EXPECT_TRUE(listAfterRestart().isDone());
    ASSERT_TRUE(keyring.lock());
    const CloudOutcome outcome = listAfterRestart();
    EXPECT_EQ(outcome.text(), Text::KeyringIsLocked());
    EXPECT_FALSE(outcome.needsPeople);
}
