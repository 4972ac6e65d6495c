#include "platform/volumes/volumes.h"
#include "support/privatemounts.h"
#include "support/volumetable.h"

#include <QStorageInfo>
#include <QTest>
#include <cerrno>
#include <gtest/gtest.h>
#include <sys/mount.h>

using namespace platform;

TEST(Volumes, DescribeTheRootVolume)
{
    const std::optional<Volume> root = volumeOf("/");
    ASSERT_TRUE(root);
    EXPECT_EQ(root->mountPath, "/");
    EXPECT_EQ(root->name, QSysInfo::machineHostName());
    EXPECT_EQ(root->totalBytes, quint64(QStorageInfo("/").bytesTotal()));
    EXPECT_GT(root->modified, 0);
    EXPECT_TRUE(root->internal && root->browsable && !root->network);

    EXPECT_FALSE(volumeOf("/no such folder/at all"));
    EXPECT_EQ(ejectVolume("/"), EBUSY);
    EXPECT_FALSE(isSolidState("/etc/passwd"));
}

static const char twoVolumes[] = R"([
    {"mountPath": "DIR/stick", "name": "Holiday", "fileSystem": "exfat", "birth": 1500000000,
     "totalBytes": 64000000000, "ejectable": true, "internal": false},
    {"mountPath": "DIR/disk/", "ejectError": 16}, {"name": "nowhere"}])";

TEST(TableOfVolumes, ReplacesTheRealVolumes)
{
    const VolumeTable table;
    table.makeFolder("stick/Photos/2020");
    table.makeFolder("disk");
    ASSERT_TRUE(table.write(twoVolumes));
    const QList<Volume> volumes = mountedVolumes();
    ASSERT_EQ(volumes.size(), 2);
    EXPECT_EQ(volumes[0].name, "Holiday");
    EXPECT_EQ(volumes[0].totalBytes, 64000000000u);
    EXPECT_EQ(volumes[0].birth, 1500000000);
    EXPECT_TRUE(volumes[0].ejectable && volumes[0].browsable && !volumes[0].internal);
    EXPECT_EQ(volumes[1].name, "disk");

    QFile::link(table.path("stick/Photos"), table.path("disk/link"));
    QString inside;
    const std::optional<Volume> volume = volumeOf(table.path("disk/link/2020"), &inside);
    ASSERT_TRUE(volume);
    EXPECT_EQ(volume->name, "Holiday") << "its real location";
    EXPECT_EQ(inside, "Photos/2020");
    EXPECT_FALSE(volumeOf(table.path("")));
}

TEST(TableOfVolumes, IsWatchedAndLosesEjectedVolumes)
{
    const VolumeTable table;
    ASSERT_TRUE(table.write(twoVolumes));
    const QStringList stick = {table.path("stick")};
    QStringList came, went;
    QObject watcher;
    watchVolumes(&watcher, [&](const QStringList &mounted, const QStringList &unmounted) {
        came += mounted;
        went += unmounted;
    });
    EXPECT_EQ(ejectVolume(table.path("disk")), EBUSY);
    EXPECT_EQ(ejectVolume(table.path("elsewhere")), EINVAL);
    EXPECT_EQ(ejectVolume(stick[0]), 0);
    EXPECT_EQ(mountedVolumes().size(), 1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return went == stick; }));
    EXPECT_TRUE(came.isEmpty());

    ASSERT_TRUE(table.write(twoVolumes));
    EXPECT_TRUE(QTest::qWaitFor([&] { return came == stick; }));

    // Another one may come so fast that nobody notices the moment in between.
    QByteArray another = twoVolumes;
    ASSERT_TRUE(table.write(another.replace("\"Holiday\"", "\"Holiday\", \"uuid\": \"1234-ABCD\"")));
    EXPECT_TRUE(QTest::qWaitFor([&] { return came == stick + stick && went == stick + stick; }));
}

TEST(Volumes, AreWatched)
{
    if (!hasPrivateMounts() || mount("none", "/media", "tmpfs", 0, "size=1m") != 0)
        GTEST_SKIP() << "mounting is not allowed here";
    ASSERT_TRUE(QDir().mkpath("/media/ann/stick"));
    const QStringList stick = {"/media/ann/stick"};
    QStringList came, went;
    QObject watcher;
    watchVolumes(&watcher, [&](const QStringList &mounted, const QStringList &unmounted) {
        came += mounted;
        went += unmounted;
    });
    ASSERT_EQ(mount("none", "/media/ann/stick", "tmpfs", 0, "size=2m"), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return came == stick; }));
    EXPECT_EQ(volumeOf(stick[0])->totalBytes, 2u << 20);
    EXPECT_EQ(volumeOf(stick[0])->name, "stick");

    EXPECT_EQ(ejectVolume(stick[0]), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return went == stick; }));
}
