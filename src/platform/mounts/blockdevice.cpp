/*
 * Gathers what the system knows about a volume's drive and file system, starting from its device
 * number. The number leads through sysfs to the physical drive, which gives the model, serial
 * number and kind, and to the udev database, which gives label, type and UUID. The device itself
 * is opened with libblkid only when the database names no file system. What can't be read stays
 * empty, 0 or false.
 */
#include "platform/mounts/blockdevice.h"

#include <QDir>
#include <QFile>
#include <blkid.h>
#include <sys/sysmacros.h>

namespace platform {

// A missing file gives the same empty result as an empty one, so readDrive() can compare
// attributes that not every drive has.
QByteArray firstLine(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readLine(4096).trimmed() : QByteArray();
}

// Major 8 and minor 1 give "8:1", as in the names below /sys/dev/block.
static QByteArray numbers(dev_t number)
{
    return QByteArray::number(major(number)) + ':' + QByteArray::number(minor(number));
}

// Returns the physical drive of a partition, an encrypted volume or a logical volume.
static QString driveFolder(const QString &deviceFolder)
{
    constexpr int deepestStack = 8;
    // The entry is a link, and only in its resolved path is the drive the parent folder of a
    // partition. A missing device gives an empty string, which also ends the loop.
    QString folder = QFileInfo(deviceFolder).canonicalFilePath();
    // Each round goes one step down the stack. For an encrypted volume that can be dm-0, then sda2
    // from its slaves, then sda, which has neither a partition file nor slaves. Where a volume
    // lies on several devices, the first one listed counts.
    for (int i = 0; i < deepestStack && !folder.isEmpty(); ++i) {
        if (QFile::exists(folder + "/partition")) {
            folder = QFileInfo(folder).path();
            continue;
        }
        const QStringList below = QDir(folder + "/slaves").entryList(QDir::Dirs | QDir::NoDotAndDotDot);
        if (below.isEmpty())
            break;
        folder = QFileInfo(folder + "/slaves/" + below.first()).canonicalFilePath();
    }
    return folder;
}

static QString usbDeviceAbove(QString folder)
{
    // The nearest folder with idVendor is the USB device. Without one, the path gets shorter until
    // it no longer contains "/devices/".
    while (folder.contains("/devices/")) {
        if (QFile::exists(folder + "/idVendor"))
            return folder;
        folder = QFileInfo(folder).path();
    }
    return {};
}

static void readDrive(const QString &folder, BlockDevice *device)
{
    if (folder.isEmpty())
        return;
    const QString name = QFileInfo(folder).fileName();
    const QByteArray model = firstLine(folder + "/device/model");
    // SD cards have their name in device/name and no model.
    device->model = QString::fromUtf8(model.isEmpty() ? firstLine(folder + "/device/name") : model);
    device->optical = name.startsWith("sr");
    device->solidState = firstLine(folder + "/queue/rotational") == "0";
    const bool isCard = firstLine(folder + "/device/type") == "SD";
    device->removable = isCard || device->optical || firstLine(folder + "/removable") == "1";
    device->external = isCard || name.startsWith("loop");
    const QString usb = usbDeviceAbove(folder);
    if (!usb.isEmpty()) {
        device->external = true;
        device->serial = QString::fromUtf8(firstLine(usb + "/serial"));
    }
}

// Reads lines such as "E:ID_FS_LABEL_ENC=My\x20Disk". In the plain ID_FS_LABEL, spaces are replaced.
QHash<QByteArray, QByteArray> deviceProperties(const QString &path)
{
    QHash<QByteArray, QByteArray> properties;
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return properties;
    for (const QByteArray &line : file.readAll().split('\n')) {
        // In "E:ID_FS_TYPE=ext4" the first equals sign is at 12, so the key is the 10 characters
        // from 2 on. Further equals signs belong to the value.
        const qsizetype equals = line.indexOf('=');
        if (line.startsWith("E:") && equals > 0)
            properties.insert(line.mid(2, equals - 2), line.mid(equals + 1));
    }
    return properties;
}

static QString withoutHexEscapes(const QByteArray &text)
{
    // Bytes are collected first and decoded together, because one UTF-8 character can take several
    // escapes.
    QByteArray plain;
    for (qsizetype i = 0; i < text.size(); ++i) {
        bool isHex = false;
        const int value = text.mid(i, 2) == "\\x" ? text.mid(i + 2, 2).toInt(&isHex, 16) : 0;
        plain += isHex ? char(value) : text[i];
        // An escape has four characters: three are skipped here and one by the loop. Without hex
        // digits after it, the backslash is kept as it is.
        i += isHex ? 3 : 0;
    }
    return QString::fromUtf8(plain);
}

static QString opticalMedium(const QHash<QByteArray, QByteArray> &properties)
{
    static const QByteArray prefix = "ID_CDROM_MEDIA_";
    QByteArray medium;
    for (auto it = properties.begin(); it != properties.end(); ++it) {
        // ID_CDROM_MEDIA_DVD_RW becomes "dvd_rw". Other properties with this prefix, such as the
        // track count, don't begin with a kind of disc and are passed over.
        const QByteArray kind = it.key().startsWith(prefix) ? it.key().mid(prefix.size()).toLower() : "";
        const bool isMedium = kind.startsWith("cd") || kind.startsWith("dvd") || kind.startsWith("bd");
        if (isMedium && it.value() == "1" && kind.size() > medium.size())
            medium = kind; // "dvd_rw" is more precise than "dvd"
    }
    return QString::fromLatin1(medium);
}

// This needs permission to read the device, which few people have.
static void probeFileSystem(const QByteArray &node, BlockDevice *device)
{
    const blkid_probe probe = node.isEmpty() ? nullptr : blkid_new_probe_from_filename(node.constData());
    if (!probe)
        return;
    blkid_probe_enable_superblocks(probe, 1);
    blkid_probe_set_superblocks_flags(probe, BLKID_SUBLKS_LABEL | BLKID_SUBLKS_TYPE | BLKID_SUBLKS_UUID);
    // Only 0 means one clear result. If nothing is found, or several file systems that contradict
    // each other, the fields keep their values.
    if (blkid_do_safeprobe(probe) == 0) {
        const char *value = nullptr;
        if (blkid_probe_lookup_value(probe, "LABEL", &value, nullptr) == 0)
            device->label = QString::fromUtf8(value);
        if (blkid_probe_lookup_value(probe, "TYPE", &value, nullptr) == 0)
            device->fileSystem = QString::fromUtf8(value);
        if (blkid_probe_lookup_value(probe, "UUID", &value, nullptr) == 0)
            device->uuid = QString::fromUtf8(value);
    }
    // The values found belong to the probe, so they had to be copied before this.
    blkid_free_probe(probe);
}

BlockDevice blockDevice(dev_t number, const QByteArray &node, const QByteArray &root)
{
    BlockDevice device;
    const QString start = QFile::decodeName(root);
    readDrive(driveFolder(start + "/sys/dev/block/" + numbers(number)), &device);
    const auto properties = deviceProperties(start + "/run/udev/data/b" + numbers(number));
    device.label = withoutHexEscapes(properties.value("ID_FS_LABEL_ENC"));
    device.fileSystem = QString::fromLatin1(properties.value("ID_FS_TYPE"));
    device.uuid = QString::fromLatin1(properties.value("ID_FS_UUID"));
    device.medium = opticalMedium(properties);
    device.audioTracks = properties.value("ID_CDROM_MEDIA_TRACK_COUNT_AUDIO").toInt();
    // The type decides and not the label, because many file systems have no label.
    if (device.fileSystem.isEmpty())
        probeFileSystem(node, &device);
    return device;
}
}
