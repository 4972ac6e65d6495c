#include "cataloging/volumes/reconnecting.h"

#include "catalog/entries/itempaths.h"
#include "catalog/hooks/volumes.h"
#include "catalog/storage/token.h"
#include "cataloging/catalogonlist.h"
#include "cataloging/modelservices.h"
#include "cataloging/request/questions.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/workbench/answeredquestions.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/preferences/pref.h"
#include "core/preferences/preferences.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/hangingservers.h"
#include "platform/volumes/volumes.h"
#include "support/alertanswers.h"
#include "support/chosenfolder.h"
#include "support/filecontent.h"
#include "support/hangingserver.h"
#include "support/privatemounts.h"
#include "support/volumetable.h"

#include <gtest/gtest.h>
#include <sys/mount.h>

class Reconnecting : public testing::Test {
protected:
    Reconnecting()
    {
        table.makeFolder("stick");
        m_answers.emplace([this](const Alert &alert) {
            alerts.append(alert);
            if (const auto act = std::exchange(meanwhile, {}))
                act();
            return answer;
        });
    }
    ~Reconnecting() override { soMountOrUnmountHappened(); }
    void insertStick() const
    {
        EXPECT_TRUE(table.write(
            R"([{"mountPath": "DIR/stick", "name": "NO NAME", "totalBytes": 64000, "ejectable": true}])"));
    }

    const VolumeTable table;
    const CatalogOnList catalog{"NO NAME"};
    QList<Alert> alerts;
    int answer = 1000;
    std::function<void()> meanwhile; // what people do before they answer the next question

private:
    std::optional<Installed<AlertAnswers>> m_answers;
};

TEST_F(Reconnecting, PeopleAreAskedOnceAboutAVolumeThatOnlyLooksRight)
{
    insertStick();
    EXPECT_TRUE(volumeForUpdate(catalog.id, false).isNull());
    EXPECT_TRUE(alerts.isEmpty());
    EXPECT_TRUE(volumeForUpdate(catalog.id, true).isNull()); // people say no
    EXPECT_EQ(alerts.size(), 1);
    EXPECT_TRUE(soCopyDeviceIDString(table.path("stick")).isNull());

    answer = 1001;
    EXPECT_EQ(volumeForUpdate(catalog.id, true), table.path("stick"));
    EXPECT_EQ(alerts.size(), 2);
    EXPECT_EQ(volumeForUpdate(catalog.id, false), table.path("stick")); // recognized by its ID from now on
    EXPECT_EQ(alerts.size(), 2);
}

TEST_F(Reconnecting, AnAnswerCountsOnlyForTheDiskItWasAbout)
{
    answer = 1001;
    const QString stick = table.path("stick");
    int shelf = 0;
    const auto exchange = [&] {
        EXPECT_TRUE(QDir().rename(stick, table.path(QString::number(++shelf))));
        table.makeFolder("stick");
    };
    const auto connectTheRightOne = [&] {
        table.makeFolder("right");
        writeFile(table.path("right/.tavrolind.ulvanor.volinfo.xml"), "<disk-id>A</disk-id>");
        EXPECT_TRUE(table.write(R"([{"mountPath": "DIR/stick", "name": "NO NAME", "totalBytes": 64000},
            {"mountPath": "DIR/right", "name": "NO NAME", "totalBytes": 64000}])"));
        soMountOrUnmountHappened();
    };
    const CatalogOnList known("NO NAME", {}, {{CatalogField::DiskId, "A"}});
    for (const std::function<void()> &act : {std::function<void()>(exchange), {connectTheRightOne}}) {
        for (const bool updates : {true, false}) {
            insertStick();
            soMountOrUnmountHappened();
            alerts.clear();
            meanwhile = act;
            EXPECT_FALSE(
                updates ? !volumeForUpdate(known.id, true).isNull() : volumeIsCertain(known.id, true));
            EXPECT_EQ(alerts.size(), 2); // the question, and why nothing happened
            EXPECT_EQ(known.catalog()->field(CatalogField::DiskId), "A");
            EXPECT_TRUE(soCopyDeviceIDString(stick).isNull());
        }
    }
}

TEST_F(Reconnecting, PeopleAreAskedToInsertAMissingVolume)
{
    ASSERT_TRUE(table.write("[]"));
    int asked = 0;
    const Installed<AnsweredQuestions> people;
    people->onInsertVolume = [&](quint32 wanted) {
        EXPECT_EQ(wanted, catalog.id);
        if (++asked > 1)
            insertStick();
        return QString();
    };
    EXPECT_TRUE(volumeForUpdate(catalog.id, false).isNull());
    EXPECT_EQ(asked, 0);
    EXPECT_TRUE(pleaseInsert(catalog.id).isNull());
    EXPECT_EQ(pleaseInsert(catalog.id), table.path("stick"));
    EXPECT_EQ(pleaseInsert(catalog.id), table.path("stick"));
    EXPECT_EQ(asked, 2);
}

TEST_F(Reconnecting, ASleepingServerIsAwaitedInsteadOfAskedFor)
{
    table.makeFolder("share");
    ASSERT_TRUE(table.write(
        R"([{"mountPath": "DIR/share", "name": "NO NAME", "totalBytes": 64000, "network": true}])"));
    const Installed<AnsweredQuestions> people;
    people->onInsertVolume = [&](quint32) {
        ADD_FAILURE() << "it is mounted";
        return QString();
    };
    HangingServer server;
    platform::neverWait();
    server.answerAfter(std::chrono::milliseconds(1500));
    EXPECT_EQ(pleaseInsert(catalog.id), table.path("share"));
    platform::FileId file;
    EXPECT_EQ(platform::fileId(QFile::encodeName(table.path("share")), &file), 0);
    platform::neverWait(false);
}

TEST_F(Reconnecting, PeopleCanChooseTheNewPlace)
{
    insertStick();
    table.makeFolder("stick/photos");
    ASSERT_EQ(catalog.catalog()->editFields([](dbmemCatBlock &, CatalogFields &fields) {
        fields.insert(CatalogField::DiskId, "of the old disk");
        return 0;
    }),
        0);
    int reconnected = 0;
    QObject observer;
    Notifications::center().observe(Notify::CatalogReconnected, &observer, [&](const pmrToken &item) {
        EXPECT_EQ(item.catID, catalog.id);
        ++reconnected;
    });
    const Installed<ChosenFolder> chosen(table.path("stick/photos"));
    soAskForReconnect(catalog.id);
    EXPECT_EQ(reconnected, 0); // "OK" changes nothing
    answer = 1001;
    soAskForReconnect(catalog.id);
    chosen->path = QString();
    soAskForReconnect(catalog.id); // this time, people choose nothing
    EXPECT_EQ(chosen->messages.filter("'My disk'").size(), 2);
    EXPECT_EQ(reconnected, 1);
    EXPECT_EQ(catalog.catalog()->field(CatalogField::FolderPath), "photos");
    EXPECT_TRUE(catalog.catalog()->field(CatalogField::DiskId).isNull()); // the new disk has no ID
}

TEST(ReconnectingAFolder, PeopleChooseItIfItHasAnotherPlaceOnTheNewDisk)
{
    Workbench bench;
    bench.write("Trips/Rome.jpg");
    const CatalogRef catalog = bench.catalog(bench.request("Trips"));
    bench.volumes.makeFolder("Big/Old disk/Trips/Rome.jpg");
    bench.volumes.write(R"([{"mountPath": "DIR/Big", "name": "Big", "totalBytes": 128000}])");
    const QString disk = bench.volumes.path("Big");
    const Installed<ChosenFolder> chosen(QString{});
    reconnectCatalogToVolume(catalog->id(), disk);
    EXPECT_EQ(chosen->starts, QStringList(disk));
    EXPECT_EQ(catalog->field(CatalogField::FolderPath), "Trips") << "they pressed Cancel";

    chosen->path = disk + "/Old disk/Trips";
    reconnectCatalogToVolume(catalog->id(), disk);
    EXPECT_EQ(catalog->field(CatalogField::FolderPath), "Old disk:Trips");
    EXPECT_TRUE(bench.alerts.isEmpty());
}

// A large folder on a server takes long.
TEST(ReconnectingAFolder, NeverLooksForItsItemsOnTheThreadWithTheWindows)
{
    struct NotedLooks : platform::FileLayer {
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            if (QByteArrayView(path).endsWith("letter"))
                ++(std::this_thread::get_id() == windows ? there : elsewhere);
            return FileLayer::look(folder, path, flags, wanted, found);
        }
        const std::thread::id windows = std::this_thread::get_id();
        std::atomic<int> there = 0, elsewhere = 0;
    };
    Workbench bench;
    bench.write("letter");
    const CatalogRef catalog = bench.catalog();
    NotedLooks looks;
    platform::setFileLayer(&looks);
    reconnectCatalogToVolume(catalog->id(), bench.path());
    platform::setFileLayer(nullptr);
    EXPECT_EQ(looks.there, 0);
    EXPECT_GT(looks.elsewhere, 0);
    EXPECT_TRUE(bench.alerts.isEmpty());
}

TEST(ReconnectingAFolder, EndsIfAnotherDiskCameDuringTheQuestion)
{
    Workbench bench;
    bench.write("letter");
    const CatalogRef catalog = bench.catalog();
    const QByteArray id = catalog->field(CatalogField::DiskId);
    const QString disk = bench.path();
    ASSERT_TRUE(QDir(disk).removeRecursively() && QDir().mkpath(disk));
    int asked = 0;
    const Installed<AlertAnswers> people([&](const Alert &) {
        if (++asked == 1) {
            EXPECT_TRUE(QDir().rename(disk, disk + " pulled out") && QDir().mkpath(disk));
        }
        return AlertAnswer::SecondButton;
    });
    reconnectCatalogToVolume(catalog->id(), disk);
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(catalog->field(CatalogField::DiskId), id);
    EXPECT_TRUE(soCopyDeviceIDString(disk).isNull());
}

TEST(ReconnectingAFolder, OnADiskThatIsUnpluggedMeanwhileClaimsNothingAboutItsItems)
{
    struct UnpluggedDisk : platform::FileLayer {
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            if (QByteArrayView(path).endsWith("letter"))
                QDir().rename(disk, disk + " on the shelf");
            return FileLayer::look(folder, path, flags, wanted, found);
        }
        QString disk;
    };
    Workbench bench;
    bench.write("letter");
    const CatalogRef catalog = bench.catalog();
    UnpluggedDisk unplugged;
    unplugged.disk = bench.path();
    platform::setFileLayer(&unplugged);
    reconnectCatalogToVolume(catalog->id(), bench.path());
    platform::setFileLayer(nullptr);
    ASSERT_EQ(bench.alerts.size(), 1);
    EXPECT_TRUE(bench.alerts[0].message.contains("is no longer there"))
        << qPrintable(bench.alerts[0].message);
}

// The current user may have files with the same names. They must not be moved to the Trash in their place.
TEST_F(Reconnecting, FilesOfADeletedUserAreNeverChanged)
{
    const QString mine = QDir::home().filePath("Pictures");
    ASSERT_TRUE(QDir().mkpath(mine));
    ASSERT_TRUE(table.write(R"([{"mountPath": "/", "name": "disk", "totalBytes": 64000}])"));
    const dbmemCatBlock folderOfDisk = {.mSizeOfVolume = 64000, .mMoreFlags = CatalogFlag::FolderCatalog};
    const CatalogOnList programs("disk", folderOfDisk, {{CatalogField::FolderPath, "usr:bin"}});
    const CatalogOnList theirs(
        "disk", folderOfDisk, {{CatalogField::FolderPath, "home:gone-since:Pictures"}});
    EXPECT_TRUE(volumeIsCertain(programs.id, false));
    EXPECT_FALSE(volumeIsCertain(theirs.id, false));
    EXPECT_TRUE(alerts.isEmpty());

    EXPECT_FALSE(volumeIsCertain(theirs.id, true)); // people say no
    reconnectCatalogToVolume(theirs.id, "/");
    EXPECT_EQ(theirs.catalog()->field(CatalogField::FolderPath), "home:gone-since:Pictures");
    ASSERT_EQ(alerts.size(), 2);
    EXPECT_TRUE(alerts[0].message.contains(mine)) << qPrintable(alerts[0].message);

    answer = 1001;
    EXPECT_TRUE(volumeIsCertain(theirs.id, true));
    EXPECT_TRUE(volumeIsCertain(theirs.id, false));
    EXPECT_EQ(alerts.size(), 3);
}

// The current user has a folder "Pictures" too, which must not be cataloged in its place.
TEST(FolderForUpdate, IsNeverThatOfAnotherUser)
{
    ASSERT_TRUE(QDir::home().mkpath("Pictures"));
    const CatalogOnList catalog("disk", {.mMoreFlags = CatalogFlag::FolderCatalog},
        {{CatalogField::FolderPath, "home:gone-since:Pictures"}});
    EXPECT_EQ(dbGetVolumeStartPath(catalog.id, "/"), QDir::home().filePath("Pictures"));
    EXPECT_EQ(folderForUpdate(catalog.id, "/"), QString());
}

// Macs store accents as separate characters.
TEST(FolderForUpdate, IsInTheHomeOfItsOwnerInEitherSpelling)
{
    if (!hasPrivateMounts() || ::mount("none", "/home", "tmpfs", 0, "size=1m") != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    const QString pictures = "/home/Jos\u00e9/Pictures";
    ASSERT_TRUE(QDir().mkpath(pictures));
    const CatalogOnList catalog("disk", {.mMoreFlags = CatalogFlag::FolderCatalog},
        {{CatalogField::FolderPath, "Users:Jose\u0301:Pictures"}});
    EXPECT_EQ(folderForUpdate(catalog.id, "/"), pictures);
    ::umount("/home");
}

// A catalog can come from anywhere and name any server.
TEST_F(Reconnecting, PeopleAreAskedBeforeTheFirstContactWithAServer)
{
    const auto write = [&](bool isMounted) {
        ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/stick", "name": "photos", "totalBytes": 64000,
            "network": true, "remountUrl": "dav://nas.example/photos", "mounted": )"
            + QByteArray(isMounted ? "true}]" : "false}]")));
        soMountOrUnmountHappened();
    };
    write(false);
    const CatalogOnList catalog("photos", {}, {{CatalogField::VolumeAlias, "dav://nas.example/photos"}});
    int insertions = 0;
    const Installed<AnsweredQuestions> people;
    people->onInsertVolume = [&](quint32) { return ++insertions, QString(); };
    EXPECT_TRUE(pleaseInsert(catalog.id).isNull()); // people say no
    EXPECT_TRUE(platform::mountedVolumes().isEmpty());
    ASSERT_EQ(alerts.size(), 1);
    EXPECT_TRUE(alerts[0].message.contains("nas.example")) << qPrintable(alerts[0].message);
    EXPECT_EQ(insertions, 0) << "the next question would be about this";

    answer = AlertAnswer::SecondButton;
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(pleaseInsert(catalog.id), table.path("stick"));
        write(false);
    }
    EXPECT_EQ(alerts.size(), 2);

    // There is no question about a volume that people mount themselves.
    Pref<QStringList>("knownFileServers").reset();
    write(true);
    EXPECT_EQ(soCheckForVolume(catalog.id), table.path("stick"));
    write(false);
    EXPECT_EQ(pleaseInsert(catalog.id), table.path("stick"));
    EXPECT_EQ(alerts.size(), 2);
}

TEST(FileServerAddress, ContainsNoPassword)
{
    const std::pair<const char *, const char *> addresses[] = {
        {"smb://server/share", "smb://server/share"},
        {"smb://ann:secret@server/share", "smb://ann@server/share"},
        {"sftp://server:2222/home/ann", "sftp://server:2222/home/ann"},
        {"smb://server/ann@home", "smb://server/ann@home"},
        {"smb://ann:12/34@server/share", ""},
        {"smb://ann:12#34@server/share", ""},
        {"smb://ann:se/cret@server/share", ""},
        {"file:///etc", ""},
        {"server", ""},
    };
    for (const auto &[typed, address] : addresses)
        EXPECT_EQ(fileServerAddress(typed), address) << typed;
}

TEST_F(Reconnecting, ItemsKnowWhichVolumesAreMounted)
{
    ASSERT_TRUE(table.write("[]"));
    QObject program;
    const ModelServices services;
    int changes = 0;
    Notifications::center().observe(Notify::MountsChanged, &program, [&] { ++changes; });
    EXPECT_TRUE(ask<Volumes>()->mountedPath(catalog.id).isNull());
    insertStick();
    for (int i = 0; i < 50 && changes == 0; ++i)
        RunLoop::runFor(0.1);
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(ask<Volumes>()->mountedPath(catalog.id), table.path("stick"));
    table.makeFolder("stick/photos");
    const QString diskID = ask<Volumes>()->volumeDiskID(table.path("stick/photos"));
    EXPECT_FALSE(diskID.isNull());
    EXPECT_EQ(diskID, soCopyDeviceIDString(table.path("stick")));
}
