#include "platform/mounts/mountinfo.h"

#include <QDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace platform;

static const char desktop[] = R"(22 28 0:21 / /sys rw,nosuid - sysfs sysfs rw
23 28 0:22 / /proc rw,nosuid - proc proc rw
24 28 0:5 / /dev rw,nosuid - devtmpfs udev rw,size=8000000k
25 28 0:24 / /run rw,nosuid - tmpfs tmpfs rw,size=1600000k
28 1 0:26 /@ / rw,relatime shared:1 - btrfs /dev/nvme0n1p2 rw,ssd,subvolid=256,subvol=/@
30 28 0:26 /@home /home rw,relatime shared:2 - btrfs /dev/nvme0n1p2 rw,ssd,subvolid=257,subvol=/@home
31 28 259:1 / /boot/efi rw - vfat /dev/nvme0n1p1 rw
32 28 0:31 / /proc/sys/fs/binfmt_misc rw - autofs systemd-1 rw,fd=29
33 28 7:0 / /snap/core/1 ro - squashfs /dev/loop0 ro
34 25 0:40 / /run/user/1000 rw - tmpfs tmpfs rw
35 34 0:41 / /run/user/1000/doc rw - fuse.portal portal rw
36 28 8:17 / /media/ann/My\040Disk\134\012two rw,nosuid shared:9 master:3 - exfat /dev/sdb1 rw
37 30 8:17 /Photos /home/ann/Photos rw - exfat /dev/sdb1 rw
38 28 0:50 / /mnt/nas rw - cifs //nas.local/share\040one rw,vers=3.0
39 28 0:51 / /mnt/scratch rw - tmpfs none rw
40 28 0:52 / /media/ann rw - tmpfs none rw
nonsense
41 28 0:53 / /short
42 38 8:33 / /mnt/old ro,nosuid - iso9660 /dev/sr0 ro
43 42 8:34 / /mnt/old rw - udf /dev/sr1 rw
)";

static std::string paths(const QList<Mount> &mounts)
{
    std::string paths;
    for (const Mount &mount : mounts)
        paths += mount.path.toStdString() + "|";
    return paths;
}

TEST(MountInfo, ListsOnlyRealVolumes)
{
    QByteArray text = desktop;
    // Another mount over its parent folder hides the USB stick, but not the folder that is also mounted
    // elsewhere.
    EXPECT_EQ(paths(volumeMounts(parseMountInfo(text))),
        "/|/home|/boot/efi|/home/ann/Photos|/mnt/nas|/mnt/scratch|/media/ann|/mnt/old|");

    text.replace("40 28 0:52 / /media/ann rw", "40 28 0:52 / /media/bob rw");
    const QList<Mount> volumes = volumeMounts(parseMountInfo(text));
    EXPECT_EQ(paths(volumes),
        "/|/home|/boot/efi|/media/ann/My Disk\\\ntwo|/mnt/nas|/mnt/scratch|/media/bob|/mnt/old|");
    EXPECT_EQ(volumes[3].type.toStdString(), "exfat");
    EXPECT_EQ(volumes[3].source.toStdString(), "/dev/sdb1");
    EXPECT_FALSE(volumes[3].readOnly);
    EXPECT_EQ(volumes.last().type.toStdString(), "udf") << "the upper one of two at the same place";
}

TEST(MountInfo, KnowsFoldersWhoseDiskIsAway)
{
    const MountFolders folders = {"# /mnt/comment none ext4\n"
                                  "UUID=1 / btrfs defaults 0 0\n"
                                  "UUID=1 /srv btrfs defaults 0 0\n" // perhaps a container's host has it
                                  "UUID=2 /mnt/old\\040photos/ ext4 defaults 0 2\n"
                                  "UUID=3 /data\text4\tnofail 0 2\n"
                                  "//nas/share /mnt/nas/ cifs noauto 0 0\n",
        "bob"};
    const struct {
        const char *path;
        bool waits;
    } cases[] = {{"/home/ann", false}, {"/srv/a", false}, {"/mnt/nas/a", false}, {"/mnt/comment", false},
        {"/mnt/old photos", true}, {"/mnt/old photos/2026", true}, {"/mnt/old photos 2", false},
        {"/data/a", true}, {"/media/ann/left over", false}, {"/media/bob", false},
        {"/media/bob/left over/2026", true}, {"/run/media/bob/left over", true}};
    for (const auto &[path, waits] : cases)
        EXPECT_EQ(waitsForMount(path, parseMountInfo(desktop), folders), waits) << path;
    EXPECT_FALSE(waitsForMount("/media/ann/My Disk\\\ntwo/a", parseMountInfo(desktop), {{}, "ann"}));
}

// If another disk takes the place of a btrfs disk, only the device tells them apart.
TEST(MountInfo, KnowsTheDiskOfBtrfs)
{
    for (const QFileInfo &file : QDir("/dev").entryInfoList(QDir::System)) {
        const QByteArray path = QFile::encodeName(file.filePath());
        struct stat node;
        if (stat(path.constData(), &node) != 0 || !S_ISBLK(node.st_mode))
            continue;
        const QByteArray line = "36 28 0:57 / /media/ann/Photos rw - btrfs " + path + " rw";
        EXPECT_EQ(blockDeviceOf(parseMountInfo(line).last()), node.st_rdev);
        return;
    }
    GTEST_SKIP() << "no disks here";
}

TEST(MountInfo, FindsTheVolumeOfAPath)
{
    QByteArray text = desktop;
    text.replace("40 28 0:52 / /media/ann rw", "40 28 0:52 / /media/bob rw");
    const QList<Mount> mounts = parseMountInfo(text);
    const struct {
        const char *path, *volume, *inside;
    } cases[] = {
        {"/", "/", ""},
        {"/etc/fstab", "/", "etc/fstab"},
        {"/home/ann", "/home", "ann"},
        {"/homely/ann", "/", "homely/ann"},
        {"/home/ann/Photos/a.jpg", "/media/ann/My Disk\\\ntwo", "Photos/a.jpg"}, // mounted twice
        {"/run/user/1000/x", "/", "run/user/1000/x"},
        {"/mnt/nas", "/mnt/nas", ""},
    };
    for (const auto &c : cases) {
        const std::optional<PlaceOnVolume> place = placeOf(c.path, mounts);
        ASSERT_TRUE(place) << c.path;
        EXPECT_EQ(place->volume.path.toStdString(), c.volume) << c.path;
        EXPECT_EQ(place->inside.toStdString(), c.inside) << c.path;
    }
}

TEST(MountInfo, TheTopOfAChrootIsAVolume)
{
    const QList<Mount> mounts = parseMountInfo(
        "90 80 0:22 / /proc rw - proc proc rw\n91 80 8:1 /srv/x/home /home rw - ext4 /dev/sda1 rw");
    EXPECT_EQ(paths(volumeMounts(mounts)), "/|/home|");
    EXPECT_EQ(placeOf("/srv/photos", mounts)->inside.toStdString(), "srv/photos");
    EXPECT_EQ(placeOf("/home/ann", mounts)->inside.toStdString(), "ann");
}

TEST(MountInfo, ReadsTheServerOfAShare)
{
    const struct {
        const char *type, *source, *server, *url;
    } cases[] = {
        {"cifs", "//nas.local/my share", "nas.local", "smb://nas.local/my%20share"},
        {"nfs4", "nas:/export/a", "nas", "nfs://nas/export/a"},
        {"nfs4", "[fe80::1]:/export", "fe80::1", "nfs://[fe80::1]/export"},
        {"fuse.sshfs", "ann@host:/home/ann", "host", "sftp://ann@host/home/ann"},
        {"fuse", "https://ann:secret@cloud.example/dav", "cloud.example", "https://ann@cloud.example/dav"},
        {"ceph", "10.0.0.1:6789:/", "10.0.0.1", ""},
        {"fuse.s3fs", "s3fs", "", ""},
    };
    for (const auto &c : cases) {
        Mount mount;
        mount.type = c.type;
        mount.source = c.source;
        EXPECT_TRUE(isNetworkFileSystem(mount)) << c.source;
        EXPECT_EQ(networkSource(mount).server.toStdString(), c.server) << c.source;
        EXPECT_EQ(networkSource(mount).url.toStdString(), c.url) << c.source;
    }
}
