/*
 * Checks what is found out about drives from the files of the Linux kernel and udev. Each test
 * builds the few files it needs below a temporary folder, and that folder is passed as the root of
 * the file system, so no real device is needed. A lookup starts with the device number, follows
 * links to the disk and its parent folders, and adds what udev has stored under the same number.
 */
#include "platform/mounts/blockdevice.h"

#include "platform/volumes/audiodiscs.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/sysmacros.h>

using namespace platform;

// A small /sys and /run/udev with the same layout as the real ones.
class BlockDeviceTest : public testing::Test {
protected:
    void write(const QString &path, const QByteArray &content)
    {
        const QString full = folder.filePath(path);
        QDir().mkpath(QFileInfo(full).path());
        QFile file(full);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
    }
    // Both paths are inside the temporary folder, and the target becomes absolute, so links work
    // from any depth.
    void link(const QString &path, const QString &target)
    {
        QDir().mkpath(QFileInfo(folder.filePath(path)).path());
        ASSERT_TRUE(QFile::link(folder.filePath(target), folder.filePath(path)));
    }
    BlockDevice device(int major, int minor)
    {
        return blockDevice(makedev(major, minor), {}, QFile::encodeName(folder.path()));
    }
    QTemporaryDir folder;
};

TEST_F(BlockDeviceTest, RecognizesAnEncryptedUsbStick)
{
    const QString usb = "sys/devices/pci0/usb1/1-2/";
    // The disk is nested in the folder of the USB device, as in the real /sys. The serial number
    // is found in a folder above the disk, and the model in the disk's own.
    const QString disk = usb + "1-2:1.0/host6/6:0:0:0/block/sdb";
    write(usb + "idVendor", "0951\n");
    write(usb + "serial", "60A44C3F\n");
    write(disk + "/removable", "1\n");
    write(disk + "/queue/rotational", "1\n");
    write(disk + "/device/model", "DataStick 3.0   \n");
    write(disk + "/sdb1/partition", "1\n");
    // The decrypted device claims not to rotate, but the stick below it says 1. The expected
    // solidState of false shows that the physical disk decides.
    write("sys/devices/virtual/block/dm-0/queue/rotational", "0\n");
    // This link leads from the decrypted device to the partition, whose parent folder is the disk.
    link("sys/devices/virtual/block/dm-0/slaves/sdb1", disk + "/sdb1");
    link("sys/dev/block/253:0", "sys/devices/virtual/block/dm-0");
    // The plain label has an underscore in place of the space. The encoded one is exact: \x20 is a
    // space, \x2f a slash, and \xc3\xa4 the two UTF-8 bytes of ä.
    write("run/udev/data/b253:0",
        "S:disk/by-label/x\nE:ID_FS_LABEL=My_Stick\nE:ID_FS_LABEL_ENC=My\\x20Stick\\x2f\\xc3\\xa4\n"
        "E:ID_FS_TYPE=exfat\nE:ID_FS_UUID=1A2B-3C4D\n");
    const BlockDevice stick = device(253, 0);
    EXPECT_EQ(stick.label, QString::fromUtf8("My Stick/ä"));
    EXPECT_EQ(stick.fileSystem, "exfat");
    EXPECT_EQ(stick.uuid, "1A2B-3C4D");
    EXPECT_EQ(stick.model, "DataStick 3.0");
    EXPECT_EQ(stick.serial, "60A44C3F");
    EXPECT_TRUE(stick.removable);
    EXPECT_TRUE(stick.external);
    EXPECT_FALSE(stick.solidState);
}

TEST_F(BlockDeviceTest, RecognizesTheDiscInADrive)
{
    write("sys/devices/pci0/ata2/host1/block/sr0/removable", "1\n");
    link("sys/dev/block/11:0", "sys/devices/pci0/ata2/host1/block/sr0");
    // ID_CDROM_DVD_RAM describes what the drive can do, not the disc in it. Among the lines about
    // the medium, the more precise DVD_RW must win over DVD, and the session count isn't a type.
    write("run/udev/data/b11:0",
        "E:ID_CDROM=1\nE:ID_CDROM_DVD_RAM=1\nE:ID_CDROM_MEDIA=1\nE:ID_CDROM_MEDIA_DVD=1\n"
        "E:ID_CDROM_MEDIA_DVD_RW=1\nE:ID_CDROM_MEDIA_SESSION_COUNT=1\nE:ID_FS_TYPE=udf\n");
    const BlockDevice disc = device(11, 0);
    EXPECT_EQ(disc.medium, "dvd_rw");
    EXPECT_TRUE(disc.optical);
    EXPECT_TRUE(disc.removable);
    EXPECT_FALSE(disc.external);
}

TEST_F(BlockDeviceTest, ADriveWithAnAudioCDIsAVolume)
{
    write("sys/block/sr0/dev", "11:0\n");
    // The kernel counts in units of 512 bytes, so 4 means 2048 bytes.
    write("sys/block/sr0/size", "4\n");
    write("sys/block/sr1/dev", "11:1\n");
    write("run/udev/data/b11:0", "E:ID_CDROM_MEDIA_CD=1\nE:ID_CDROM_MEDIA_TRACK_COUNT_AUDIO=12\n");
    // A disc with nothing but data tracks is mounted like other volumes and must not be listed
    // here.
    write("run/udev/data/b11:1", "E:ID_CDROM_MEDIA_CD=1\nE:ID_CDROM_MEDIA_TRACK_COUNT_DATA=1\n");
    const QList<Volume> discs = audioDiscs(QFile::encodeName(folder.path()));
    ASSERT_EQ(discs.size(), 1);
    EXPECT_EQ(discs[0].mountPath, "/dev/sr0");
    EXPECT_EQ(discs[0].fileSystem, "cddafs");
    EXPECT_GT(discs[0].totalBytes, 2047u);
}

TEST_F(BlockDeviceTest, HasFewValuesForAnUnknownDevice)
{
    // The folder is empty, so each lookup fails. That must give empty values and no error.
    const BlockDevice unknown = device(8, 1);
    EXPECT_TRUE(unknown.label.isNull() && unknown.serial.isNull() && unknown.medium.isEmpty());
    EXPECT_FALSE(unknown.removable || unknown.external || unknown.solidState);
}
