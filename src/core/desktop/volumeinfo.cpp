/*
 * Answers questions about the volume that a path is on, looking it up anew with
 * platform::volumeOf() for each call. If there is no such volume, the functions that return text
 * give null and those that return a bool give false. feDescribeVolume() turns a volume into the
 * block that catalogs use: setKinds() first derives the codes for file system and medium, with
 * mediumOfDrive() as its last resort, and the dates then depend on the file system found.
 */
#include "core/base/results.h"
#include "core/desktop/fileinfo.h"
#include "core/desktop/workspace.h"
#include "core/text/strings.h"
#include "core/values/dates.h"
#include "platform/volumes/volumes.h"

#include <QFileInfo>

namespace {

// The codes that catalogs store. Their names are in the text tables 1102 and 1103.
enum Medium : quint32 {
    // Catalogs hold these numbers, so changing one would change what existing catalogs say.
    Cd = 4,
    AudioCd = 5,
    Dvd = 6,
    DvdRam = 7,
    NetworkVolume = 9,
    DvdRw = 14,
    FlashDisk = 15,
    DvdPlusRw = 16,
    DvdPlusR = 17,
    BluRay = 19,
};
enum Format : quint32 {
    MacStandard = 0,
    MacExtended = 1,
    Iso9660 = 2,
    Ntfs = 5,
    Fat16 = 6,
    Fat32 = 7,
    NetworkFormat = 9,
    Udf = 10,
    AudioCdFormat = 11,
    ExFat = 13,
    Apfs = 14,
    // Also used for each file system that isn't in the table below, and equal to the default in
    // feVolumeInfoBlock.
    LinuxFormat = 32,
};

// Format and medium that follow from the file system's name. The first entry that the name begins with is
// used.
const struct {
    // Order matters where one name begins another: "hfsplus" must stay before "hfs", or it would
    // be taken for MacStandard.
    const char *name;
    quint32 format;
    // 0 if the file system says nothing about the medium.
    quint32 medium;
} formats[] = {
    {"hfsplus", MacExtended, 0},
    {"hfs", MacStandard, 0},
    {"apfs", Apfs, 0},
    {"fuse.apfs", Apfs, 0},
    {"ntfs", Ntfs, 0},
    {"fat16", Fat16, 0},
    {"fat32", Fat32, 0},
    {"vfat", Fat32, 0},
    {"exfat", ExFat, 0},
    {"fuse.exfat", ExFat, 0},
    {"cddafs", AudioCdFormat, AudioCd},
    {"udf", Udf, Dvd},
    {"iso9660", Iso9660, Cd},
};

// Longer names must stay before their beginnings. "dvd_plus_rw" also begins with "dvd_plus_r" and
// "dvd", so it would get the wrong code further down. A kind such as "dvd_r", which has no entry
// of its own, ends up at "dvd".
const struct {
    const char *medium; // how the kind of disc begins
    quint32 code;
} discs[] = {
    {"bd", BluRay},
    {"dvd_ram", DvdRam},
    {"dvd_rw", DvdRw},
    {"dvd_plus_rw", DvdPlusRw},
    {"dvd_plus_r", DvdPlusR},
    {"dvd", Dvd},
    {"cd", Cd},
};
}

static quint32 mediumOfDrive(const platform::Volume &volume)
{
    for (const auto &disc : discs) {
        if (volume.medium.startsWith(QLatin1String(disc.medium)))
            return disc.code;
    }
    // Optical drives can be removable too, so they are excluded.
    const bool isStick = volume.removable && !volume.optical;
    const bool saysSo = volume.model.compare("Flash Disk", Qt::CaseInsensitive) == 0;
    return isStick || saysSo ? quint32(FlashDisk) : 0;
}

static void setKinds(const platform::Volume &volume, feVolumeInfoBlock *info)
{
    quint32 medium = 0;
    info->fileSystem = LinuxFormat;
    for (const auto &format : formats) {
        if (!volume.fileSystem.startsWith(QLatin1String(format.name), Qt::CaseInsensitive))
            continue;
        info->fileSystem = format.format;
        medium = format.medium;
        break;
    }
    // This comes after the table so that a network volume is reported as one, whatever its file
    // system is called.
    if (volume.network) {
        info->fileSystem = NetworkFormat;
        medium = NetworkVolume;
    }
    // A medium from the table or the network replaces what the caller has put into the block.
    // Otherwise, a value other than 0 is kept, and the drive is examined only if there is none. So
    // `mediaType` must be initialized before the call.
    if (medium)
        info->mediaType = medium;
    else if (info->mediaType == 0)
        info->mediaType = mediumOfDrive(volume);
}

static MacSeconds volumeDate(qint64 unixTime)
{
    const QDateTime date = QDateTime::fromSecsSinceEpoch(unixTime);
    constexpr int lastYearOfUnsetClocks = 1982;
    // A clock that was never set gives dates near the start of its count: Unix time 0 falls in
    // 1970 and becomes 0, which stands for no date. Dates from 1983 on are converted.
    return date.date().year() <= lastYearOfUnsetClocks ? 0 : convCFDateRefToMacTime(date);
}

void feDescribeVolume(const platform::Volume &volume, feVolumeInfoBlock *info)
{
    info->totalCapacity = volume.totalBytes;
    info->availableCapacity = volume.freeBytes;
    info->itemCount = volume.fileCount;
    // Broader than canEjectVolume(), which looks at the first of these flags alone: here, an
    // external disk counts too.
    info->ejectable = volume.ejectable || volume.removable || !volume.internal;
    info->server = volume.network;
    // Must come before the dates, because the checks below read the file system that it stores.
    setKinds(volume, info);

    // On these file systems, the dates of the root folder are useless for comparing volumes.
    const bool isFat = info->fileSystem == Fat16 || info->fileSystem == Fat32;
    const bool isExFat = info->fileSystem == ExFat;
    info->creationDate = isFat || isExFat ? 0 : volumeDate(volume.birth);
    // FAT volumes lose just their creation date, exFAT volumes both.
    info->modificationDate = isExFat ? 0 : volumeDate(volume.modified);
}

int feGetVolumeInfo(const QString &path, feVolumeInfoBlock *info)
{
    if (path.isEmpty())
        return Result::NoSuchVolume;
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    // On failure, the block stays as the caller left it.
    if (!volume)
        return Result::NoVolumeSession;
    feDescribeVolume(*volume, info);
    return 0;
}

Result feEjectVolume(const QString &path, bool showErrors)
{
    if (path.isEmpty())
        return Result::NoSuchVolume;
    // The result 0 says that ejecting was requested, not that it succeeded.
    VXWorkspace::ejectInBackground(path, showErrors);
    return 0;
}

bool canEjectVolume(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    return volume && volume->ejectable;
}

QString feGetVolumeName(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    return volume ? volume->name : QString();
}

QString feGetItemName(const QString &path)
{
    QString inside;
    const std::optional<platform::Volume> volume = platform::volumeOf(path, &inside);
    if (!volume)
        return {};
    // The root of a volume goes by the volume's name. For "/", fileName() would be empty.
    return inside.isEmpty() ? volume->name : QFileInfo(path).fileName();
}

bool feIsServerVolume(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    return volume && volume->network;
}

QString feGetServerNameOfVolume(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    return volume && !volume->server.isEmpty() ? volume->server : QString();
}

bool feBSDDeviceIsSSD(const QString &deviceOrPath)
{
    // "sda" and "/dev/sda" are taken for devices, "/mnt/data" for a path whose volume is looked
    // up. A relative path without a slash therefore counts as a device.
    const bool isDevice = !deviceOrPath.contains('/') || deviceOrPath.startsWith("/dev/");
    if (isDevice)
        return platform::isSolidState(deviceOrPath);
    const std::optional<platform::Volume> volume = platform::volumeOf(deviceOrPath);
    return volume && volume->solidState;
}

QString feGetDiskSerialNumber(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    return volume && !volume->serial.isEmpty() ? volume->serial : QString();
}

QString feGetVolumeID(const QString &path)
{
    constexpr qsizetype longestID = 17;
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    // The limit counts UTF-8 bytes, not characters: a device name of 17 ASCII characters still
    // fits, but with an umlaut among them it has 18 bytes and is cut.
    return volume ? QString::fromUtf8(cutUtf8(volume->device.toUtf8(), longestID)) : QString();
}
