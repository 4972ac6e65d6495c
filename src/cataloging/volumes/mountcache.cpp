#include "cataloging/volumes/mountcache.h"

#include "catalog/records/audiodisc.h"
#include "catalog/storage/cataloglist.h"
#include "cataloging/request/cloudcatalogs.h"
#include "cataloging/volumes/knownservers.h"
#include "cataloging/volumes/mounteddiscs.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"
#include "platform/volumes/volumes.h"

#include <mutex>

namespace {

struct MountedVolume {
    QString path;
    QString device;
    QString driveSerial;
    VolumeIdentity identity;
    quint32 discID = 0; // for an audio CD that has been read
    QList<VolumeIdentity> replaced; // the disks that people have replaced by this volume
};
using MountedVolumes = QList<MountedVolume>;

// The mount paths of two identical disks. People have said that the first one was cataloged.
using ChosenDisk = std::pair<QString, QString>;

struct MountCache {
    std::mutex mutex; // never locked while a volume is being read
    quint64 changes = 0;
    QHash<quint32, VolumeOfCatalog> found;
    std::optional<MountedVolumes> volumes;
    QList<ChosenDisk> chosen;
};

MountCache &cache()
{
    static auto *const cache = new MountCache; // never freed: threads can outlive main()
    return *cache;
}

void forgetVolumes()
{
    {
        MountCache &known = cache();
        const std::lock_guard lock(known.mutex);
        known.found.clear();
        known.volumes.reset();
        ++known.changes;
    }
    Notifications::center().post(Notify::MountsChanged);
}

bool isCertainlyOf(const VolumeIdentity &volume, const Catalog &catalog)
{
    const VolumeIdentity known = identityOf(catalog);
    return isCertain(likeness(known, volume), known, volume);
}

CatalogList::List catalogsOfReplacedDisks()
{
    CatalogList::List catalogs = CatalogList::singleton().all();
    catalogs.removeIf(
        [](const CatalogRef &catalog) { return catalog->field(CatalogField::FormerVolume).isEmpty(); });
    return catalogs;
}

// If people merge two disks, one can receive the other's disk ID with its files. When its own catalog shows
// that this has happened, the volume keeps the ID that it had before.
QString ownDiskID(const VolumeIdentity &volume, const CatalogList::List &catalogs)
{
    VolumeIdentity withoutID = volume;
    withoutID.diskID.clear();
    bool isOfOther = false;
    QString before;
    for (const CatalogRef &catalog : catalogs) {
        VolumeIdentity known = identityOf(*catalog);
        const Likeness found = likeness(known, volume);
        if (found >= Likeness::DiskID)
            return volume.diskID;
        isOfOther |= found == Likeness::CopiedDiskID;
        const QString diskID = std::exchange(known.diskID, {});
        const bool hasUuid = !volume.uuid.isEmpty() && !known.uuid.isEmpty();
        if (hasUuid && !diskID.isEmpty() && likeness(known, withoutID) >= Likeness::Size)
            before = diskID;
    }
    return isOfOther && !before.isEmpty() ? before : volume.diskID;
}

MountedVolumes volumesNow()
{
    constexpr quint64 tooSmall = 2047; // if a share's server no longer answers, the size is 0
    const CatalogList::List all = CatalogList::singleton().all(), replaced = catalogsOfReplacedDisks();
    MountedVolumes volumes;
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        rememberServer(volume.remountUrl);
        if (volume.totalBytes <= tooSmall && !volume.sizeUnknown)
            continue;
        MountedVolume mounted = {volume.mountPath, volume.device, volume.serial, identityOf(volume),
            mountedDiscID(volume, forgetVolumes), {}};
        if (!mounted.identity.diskID.isEmpty())
            mounted.identity.diskID = ownDiskID(mounted.identity, all);
        for (const CatalogRef &catalog : replaced) {
            if (isCertainlyOf(mounted.identity, *catalog))
                mounted.replaced << formerIdentityOf(*catalog);
        }
        volumes << mounted;
    }
    return volumes;
}

VolumeOfCatalog aCDCheckForVolume(const MountedVolumes &volumes, const Catalog &catalog)
{
    const quint32 wanted = AudioDisc::decode(catalog.field(CatalogField::AudioDisc)).discID;
    for (const MountedVolume &volume : volumes) {
        if (wanted != 0 && volume.discID == wanted)
            return {volume.path, true};
    }
    return {};
}

bool hasReplaced(const MountedVolume &volume, const VolumeIdentity &disk)
{
    return std::ranges::any_of(volume.replaced,
        [&](const VolumeIdentity &former) { return likeness(disk, former) > Likeness::CopiedDiskID; });
}

// A copy can replace the catalog's disk. But if another catalog records the same folder of the copy, or all
// of it, the copy is a backup, whose files may differ.
bool isBackup(const VolumeIdentity &copy, const Catalog &original)
{
    const QByteArray wanted = original.field(CatalogField::FolderPath) + ':';
    return std::ranges::any_of(CatalogList::singleton().all(), [&](const CatalogRef &other) {
        const QByteArray folder = other->field(CatalogField::FolderPath); // empty for a whole volume
        return (folder.isEmpty() || wanted.startsWith(folder + ':')) && isCertainlyOf(copy, *other);
    });
}

// If people have already said for another catalog that this volume replaces the disk, it counts as a copy,
// even if the disk had no ID.
Likeness likenessTo(const Catalog &catalog, const VolumeIdentity &wanted, const MountedVolume &volume)
{
    const Likeness found = likeness(wanted, volume.identity);
    if (found > Likeness::CopiedDiskID)
        return found;
    if (hasReplaced(volume, wanted))
        return Likeness::CopiedDiskID;
    return found == Likeness::CopiedDiskID && isBackup(volume.identity, catalog) ? Likeness::None : found;
}

// A share or a partition can be mounted in several places.
bool areTwoDisks(const MountedVolume &one, const MountedVolume &other)
{
    return one.identity.address.isEmpty() && other.identity.address.isEmpty() && one.device != other.device;
}

// A disk and its clone can't be told apart. The one in the drive where the catalog was made comes first, but
// that isn't certain, because all disks in a dock have the dock's serial number.
VolumeOfCatalog volumeAmong(
    const MountedVolumes &volumes, const Catalog &catalog, const QList<ChosenDisk> &chosen)
{
    if (catalog.block().mVolumeType == VolumeType::AudioCD)
        return aCDCheckForVolume(volumes, catalog);
    const VolumeIdentity wanted = identityOf(catalog);
    const QString drive = QString::fromUtf8(catalog.field(CatalogField::SerialNumber));
    const auto isInItsDrive = [&](const MountedVolume &volume) {
        return !drive.isEmpty() && volume.driveSerial == drive;
    };
    const auto isChosen = [&](const MountedVolume &volume, const MountedVolume &other) {
        return chosen.contains(ChosenDisk(volume.path, other.path));
    };
    const MountedVolume *best = nullptr, *twin = nullptr;
    Likeness highest = Likeness::None;
    for (const MountedVolume &volume : volumes) {
        const Likeness now = likenessTo(catalog, wanted, volume);
        if (now > highest) {
            highest = now;
            best = &volume;
            twin = nullptr;
        } else if (best && now == highest && isChosen(volume, *best)) {
            best = &volume;
        } else if (best && now == highest && areTwoDisks(*best, volume) && !isChosen(*best, volume)) {
            twin = &volume;
            if (isInItsDrive(volume) && !isInItsDrive(*best))
                std::swap(best, twin);
        }
    }
    if (!best || !isCertain(highest, wanted, best->identity))
        return {best ? best->path : QString()};
    return {best->path, !twin, false, twin ? twin->path : QString()};
}

VolumeOfCatalog findVolume(quint32 id, bool lookAgain)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return {};
    const bool hasVolume = !isCloudCatalog(id);
    MountCache &known = cache();
    std::unique_lock lock(known.mutex);
    if (!hasVolume)
        return *known.found.insert(id, VolumeOfCatalog());
    const quint64 changes = known.changes;
    std::optional<MountedVolumes> volumes = lookAgain ? std::nullopt : known.volumes;
    const QList<ChosenDisk> chosen = known.chosen;
    lock.unlock();
    if (!volumes)
        volumes = volumesNow();
    const VolumeOfCatalog found = volumeAmong(*volumes, *catalog, chosen);
    lock.lock();
    if (known.changes != changes)
        return found;
    known.volumes = volumes;
    VolumeOfCatalog &kept = known.found[id];
    if (found.twin.isNull() || !kept.isConfirmed)
        kept = found;
    return kept;
}

std::optional<VolumeOfCatalog> knownVolume(quint32 catalog)
{
    MountCache &known = cache();
    const std::lock_guard lock(known.mutex);
    const auto volume = known.found.constFind(catalog);
    return volume == known.found.cend() ? std::nullopt : std::optional(*volume);
}

// While its server hangs, a share counts as unmounted. Notify::MountsChanged tells when it answers again.
VolumeOfCatalog unlessItHangs(const VolumeOfCatalog &volume)
{
    const bool isThere = volume.path.isNull() || platform::mayAskFor(fileSystemPath(volume.path));
    return isThere ? volume : VolumeOfCatalog();
}
}

QString soCheckForVolume(quint32 catalog)
{
    const QString path = unlessItHangs(knownVolume(catalog).value_or(VolumeOfCatalog())).path;
    return path.isNull() ? findVolume(catalog, true).path : path;
}

bool soIsVolumeForCatalogOnline(quint32 catalog)
{
    return !cachedVolumeOfCatalog(catalog).path.isNull();
}

VolumeOfCatalog cachedVolumeOfCatalog(quint32 catalog)
{
    const std::optional<VolumeOfCatalog> volume = knownVolume(catalog);
    return volume ? unlessItHangs(*volume) : findVolume(catalog, false);
}

VolumeOfCatalog findVolumeOfCatalog(quint32 catalog)
{
    return findVolume(catalog, true);
}

QString hangingVolumeOf(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    const VolumeIdentity wanted = catalog ? identityOf(*catalog) : VolumeIdentity();
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        const bool isAlike =
            volume.name == wanted.name || (!wanted.address.isEmpty() && volume.remountUrl == wanted.address);
        if (volume.network && isAlike && !platform::mayAskFor(fileSystemPath(volume.mountPath)))
            return volume.mountPath;
    }
    return {};
}

void soMountCacheAddCatalog(quint32 catalog, const QString &volumePath)
{
    MountCache &known = cache();
    const std::lock_guard lock(known.mutex);
    known.found.insert(catalog, {volumePath, true, true});
}

void soMountCacheRemoveCatalog(quint32 catalog)
{
    MountCache &known = cache();
    const std::lock_guard lock(known.mutex);
    // The other uncertain results may depend on this catalog, too: see isBackup().
    known.found.removeIf([=](const auto &each) { return each.key() == catalog || !each->isCertain; });
    known.volumes.reset(); // its volume may have a new ID
    ++known.changes;
}

void soMountCacheChooseDisk(const QString &mountPath, const QString &twin)
{
    MountCache &known = cache();
    const std::lock_guard lock(known.mutex);
    known.chosen << ChosenDisk(mountPath, twin);
    known.found.removeIf([](const auto &each) { return !each->isCertain; });
    ++known.changes;
}

void soMountOrUnmountHappened(const QStringList &unmounted)
{
    {
        MountCache &known = cache();
        const std::lock_guard lock(known.mutex);
        known.chosen.removeIf([&](const ChosenDisk &disks) {
            return unmounted.contains(disks.first) || unmounted.contains(disks.second);
        });
    }
    forgetMountedDiscs();
    forgetVolumes();
}
