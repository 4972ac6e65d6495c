/*
 * Describes mounted volumes by joining the kernel's mount list, block device facts, desktop mounts
 * and audio discs into Volume records. mountedVolumes() lists them all, while volumeOf() resolves
 * a path and describes just the volume around it; both let a test table replace the real system.
 * Sizes and dates of network and desktop mounts are asked for with a time limit, so a silent
 * server costs about a second and leaves zeros. Answers that come later are kept briefly for the
 * next question.
 */
#include "platform/volumes/volumes.h"

#include "platform/files/hangingservers.h"
#include "platform/files/patientquestions.h"
#include "platform/mounts/blockdevice.h"
#include "platform/mounts/mountinfo.h"
#include "platform/mounts/volumetable.h"
#include "platform/volumes/audiodiscs.h"
#include "platform/volumes/desktopmounts.h"

#include <QFile>
#include <QFileInfo>
#include <QSysInfo>
#include <chrono>
#include <fcntl.h>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>

namespace platform {
namespace {

struct SpaceAndDates {
    struct statvfs space = {};
    qint64 birth = 0;
    qint64 modified = 0;
};

// Blocks for as long as the file system takes, so callers use it directly only for volumes that
// aren't on the network.
SpaceAndDates spaceAndDates(const QByteArray &path)
{
    SpaceAndDates facts;
    // Zeros stand for a failed question; describeSpace() then arrives at sizes of 0.
    if (statvfs(path.constData(), &facts.space) != 0)
        facts.space = {};
    struct statx status = {};
    // AT_NO_AUTOMOUNT keeps a mere look from mounting something at this path.
    if (statx(AT_FDCWD, path.constData(), AT_NO_AUTOMOUNT, STATX_MTIME | STATX_BTIME, &status) == 0) {
        facts.modified = status.stx_mtime.tv_sec;
        // Not every file system stores a birth time. The mask tells whether the field was filled,
        // and 0 means unknown.
        facts.birth = status.stx_mask & STATX_BTIME ? status.stx_btime.tv_sec : 0;
    }
    return facts;
}

// What slow servers answered too late. It's used for a while, because whoever hears of a late answer asks
// again, and would get the next one too late as well.
class LateAnswers {
public:
    // Called from the late callback while others may be searching, hence the lock. A newer answer
    // for the same path replaces the old one and starts its time anew.
    void add(const QByteArray &path, const SpaceAndDates &facts)
    {
        const std::lock_guard lock(m_mutex);
        m_answers[path] = {facts, Clock::now()};
    }
    std::optional<SpaceAndDates> find(const QByteArray &path)
    {
        // An answer that is 29 seconds old still counts, one of 30 seconds doesn't. The steady
        // clock keeps this right when somebody changes the system time.
        constexpr auto validity = std::chrono::seconds(30);
        const std::lock_guard lock(m_mutex);
        const auto answer = m_answers.find(path);
        const bool isFresh = answer != m_answers.end() && Clock::now() - answer->second.time < validity;
        return isFresh ? std::optional(answer->second.facts) : std::nullopt;
    }

private:
    using Clock = std::chrono::steady_clock;
    struct Answer {
        SpaceAndDates facts;
        Clock::time_point time;
    };
    std::mutex m_mutex;
    std::map<QByteArray, Answer> m_answers;
};

// Tries the cheapest source first: nothing at all if the path may not be asked for, then a late
// answer that is still fresh, and only then the server itself, for at most one second.
SpaceAndDates patientSpaceAndDates(const QByteArray &path)
{
    constexpr auto patience = std::chrono::seconds(1);
    static auto &questions = *new PatientQuestions;
    static auto &late = *new LateAnswers; // never deleted, because servers may answer while the program quits
    if (!mayAskFor(path))
        return {};
    if (const std::optional<SpaceAndDates> known = late.find(path))
        return *known;
    // Shared by both callbacks, because the question can outlast this call when the server is
    // slow.
    const auto facts = std::make_shared<SpaceAndDates>();
    const auto look = [path, facts] { *facts = spaceAndDates(path); };
    // Stores what came after the patience ran out, then announces it, in this order, so that
    // whoever asks again finds the answer in `late`.
    const auto keep = [path, facts] {
        late.add(path, *facts);
        tellServerAnswersAgain();
    };
    // The facts may be read only if the answer came in time. Otherwise `look` may still be writing
    // to them.
    return questions.ask(path, look, patience, keep) ? *facts : SpaceAndDates{};
}
}

static void describeSpace(const SpaceAndDates &facts, Volume *volume)
{
    const struct statvfs &space = facts.space;
    // Blocks are counted in units of f_frsize, not f_bsize. The cast comes first so that the
    // product is computed in 64 bits: 1,000,000 blocks of 4096 bytes give 4,096,000,000.
    volume->totalBytes = quint64(space.f_blocks) * space.f_frsize;
    // f_bavail leaves out the blocks reserved for root, so this is what ordinary users can still
    // fill.
    volume->freeBytes = quint64(space.f_bavail) * space.f_frsize;
    // The numbers are unsigned, so subtracting a larger free count would wrap around to a huge
    // one.
    volume->fileCount = space.f_files > space.f_ffree ? space.f_files - space.f_ffree : 0;
    volume->birth = facts.birth;
    volume->modified = facts.modified;
    // The kernel uses the same type names for both kinds of FAT. Its block count here is the
    // number of clusters: 65524 makes it "fat16", 65525 makes it "fat32".
    if (volume->fileSystem == "vfat" || volume->fileSystem == "msdos") {
        constexpr quint64 firstFat32Cluster = 65525; // by definition, the number of clusters decides
        volume->fileSystem = space.f_blocks < firstFat32Cluster ? "fat16" : "fat32";
    }
}

static void describeDevice(const Mount &mount, Volume *volume)
{
    // Without a block device behind the mount, the volume keeps its defaults.
    const dev_t number = blockDeviceOf(mount);
    if (number == 0)
        return;
    const BlockDevice device = blockDevice(number, mount.source);
    volume->name = device.label;
    // "fuseblk" only says that a FUSE driver serves a block device, so the type found on the
    // device itself is more telling.
    if (volume->fileSystem == "fuseblk" && !device.fileSystem.isEmpty())
        volume->fileSystem = device.fileSystem;
    volume->medium = device.medium;
    volume->model = device.model;
    volume->serial = device.serial;
    volume->uuid = device.uuid;
    volume->removable = device.removable;
    volume->internal = !device.external;
    // An external hard disk isn't removable in the kernel's sense, but people still want to eject
    // it.
    volume->ejectable = device.removable || device.external;
    volume->optical = device.optical;
    volume->solidState = device.solidState;
}

// `volumes` must hold the other mounts too, since the name depends on whether they share this
// device. The device is described before the space, which refines the file system's type, and the
// name is settled last.
static Volume describe(const Mount &mount, const QList<Mount> &volumes)
{
    Volume volume;
    volume.mountPath = QFile::decodeName(mount.path);
    volume.device = QFile::decodeName(mount.source);
    volume.fileSystem = QString::fromLatin1(mount.type);
    volume.mountId = mount.id;
    volume.readOnly = mount.readOnly;
    volume.browsable = !isSystemFolder(mount.path);
    volume.network = isNetworkFileSystem(mount);
    if (volume.network) {
        const NetworkSource source = networkSource(mount);
        volume.server = source.server;
        volume.remountUrl = source.url;
        volume.internal = false;
        volume.ejectable = true;
    } else {
        describeDevice(mount, &volume);
    }
    describeSpace(volume.network ? patientSpaceAndDates(mount.path) : spaceAndDates(mount.path), &volume);

    // All subvolumes of a file system have the same label.
    const bool isOnlyOne = std::none_of(volumes.begin(), volumes.end(),
        [&](const Mount &other) { return other.id != mount.id && other.sameDevice(mount); });
    // The root gets the computer's name. Others keep their label only if it is unique: two
    // subvolumes labelled "data" at /srv/a and /srv/b are called "a" and "b".
    if (mount.path == "/")
        volume.name = QSysInfo::machineHostName();
    else if (volume.name.isEmpty() || !isOnlyOne)
        volume.name = QFileInfo(volume.mountPath).fileName();
    return volume;
}

static Volume describeDesktopMount(const QByteArray &path)
{
    Volume volume = desktopVolume(path);
    const SpaceAndDates facts = patientSpaceAndDates(path);
    describeSpace(facts, &volume);
    // A block size shows that statvfs() succeeded, so zero blocks mean that the server doesn't
    // tell its size. After a failure both are 0, and this stays false.
    volume.sizeUnknown = facts.space.f_bsize != 0 && facts.space.f_blocks == 0;
    return volume;
}

QList<Volume> mountedVolumes()
{
    if (const std::optional<QList<Volume>> table = volumeTable())
        return *table;
    const QList<Mount> all = currentMounts();
    // Desktop mounts are looked up in the full list below, while describe() compares only with
    // real volumes.
    const QList<Mount> mounts = volumeMounts(all);
    QList<Volume> volumes;
    for (const Mount &mount : mounts)
        volumes.append(describe(mount, mounts));
    for (const QByteArray &path : desktopMounts(all))
        volumes.append(describeDesktopMount(path));
    for (const Volume &disc : audioDiscs()) {
        const auto isSame = [&](const Volume &mounted) { return mounted.device == disc.device; };
        // If a file manager has opened it, it's in the list already.
        if (std::none_of(volumes.begin(), volumes.end(), isSame))
            volumes.append(disc);
    }
    return volumes;
}

// Resolves links in the path. For a link itself, returns its own place if the target doesn't exist.
static QByteArray realPath(const QString &path)
{
    // Comes before anything that touches the path, since resolving links already asks the file
    // system.
    if (!mayAskFor(QFile::encodeName(path)))
        return {};
    const QFileInfo info(path);
    const QString target = info.canonicalFilePath();
    if (!target.isEmpty())
        return QFile::encodeName(target);
    // The target is missing, so only the folder is resolved: a broken link /tmp/x gives /tmp/x if
    // /tmp is a real folder. Anything else that doesn't exist gives an empty path.
    const QString folder = info.isSymLink() ? QFileInfo(info.absolutePath()).canonicalFilePath() : QString();
    return folder.isEmpty() ? QByteArray() : QFile::encodeName(folder + '/' + info.fileName());
}

// Finds the innermost volume, as volumes can be mounted within others.
static std::optional<Volume> volumeInTable(
    const QList<Volume> &table, const QByteArray &path, QString *inside)
{
    std::optional<Volume> found;
    for (const Volume &volume : table) {
        const std::optional<QByteArray> rest = pathInside(path, QFile::encodeName(volume.mountPath));
        // With rows for /media and /media/disk, the path /media/disk/a belongs to the second, in
        // whichever order they come. For equal paths the later row wins.
        if (!rest || (found && found->mountPath.size() > volume.mountPath.size()))
            continue;
        found = volume;
        if (inside)
            *inside = QFile::decodeName(*rest);
    }
    return found;
}

bool belongsToOtherSystem(const QString &path)
{
    static const QStringList names{
        "$RECYCLE.BIN", "RECYCLER", "System Volume Information", "#recycle", "@Recycle"};
    // "/media/disk/RECYCLER" is split at 12 into "/media/disk/" and "RECYCLER".
    const qsizetype name = path.lastIndexOf('/') + 1;
    QString inside;
    // The name is compared first, so that most paths never cause a search for their volume. An
    // empty `inside` means that the parent folder is the top of the volume.
    return names.contains(path.sliced(name), Qt::CaseInsensitive) && volumeOf(path.first(name), &inside)
        && inside.isEmpty();
}

// Goes from special to general: the table, audio discs, desktop mounts, then the kernel's mounts.
std::optional<Volume> volumeOf(const QString &path, QString *inside)
{
    const QByteArray real = realPath(path);
    if (real.isEmpty())
        return {};
    if (const std::optional<QList<Volume>> table = volumeTable())
        return volumeInTable(*table, real, inside);
    // An audio disc has no folder; its mount path is compared with the device's own path.
    if (real.startsWith("/dev/")) {
        for (const Volume &disc : audioDiscs()) {
            if (disc.mountPath == QFile::decodeName(real))
                return disc;
        }
    }
    const QList<Mount> mounts = currentMounts();
    // Desktop mounts need their own search, because placeOf() would know only the mount that the
    // kernel sees. If none contains the path, the search goes on below.
    if (isDesktopMount(real, mounts)) {
        for (const QByteArray &mount : desktopMounts(mounts)) {
            const std::optional<QByteArray> rest = pathInside(real, mount);
            if (!rest)
                continue;
            if (inside)
                *inside = QFile::decodeName(*rest);
            return describeDesktopMount(mount);
        }
    }
    const std::optional<PlaceOnVolume> place = placeOf(real, mounts);
    if (!place)
        return {};
    if (inside)
        *inside = QFile::decodeName(place->inside);
    return describe(place->volume, volumeMounts(mounts));
}

// Anything that isn't an existing block device counts as not solid state.
bool isSolidState(const QString &device)
{
    const QByteArray node = QFile::encodeName(device.startsWith('/') ? device : "/dev/" + device);
    struct stat status;
    if (stat(node.constData(), &status) != 0 || !S_ISBLK(status.st_mode))
        return false;
    // st_rdev is the device that the node stands for; st_dev would be the file system that holds
    // the node.
    return blockDevice(status.st_rdev, {}).solidState;
}
}
