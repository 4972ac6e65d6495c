/*
 * Makes an existing catalog belong to the volume or folder at another path, without reading its
 * files again. It first collects everything about the new place, so that most failures happen
 * before any field changes, and then replaces the details of the old volume in a single edit. A
 * mount remembered for the catalog is forgotten only after that edit succeeded.
 */
#include "catalog/hooks/volumes.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/desktop/fileinfo.h"
#include "platform/volumes/volumes.h"

namespace {
constexpr quint32 solidStateDisk = 31;

// Gives the path in the form with colons that the FolderPath field holds, or null if it can't be
// built.
QByteArray colonPath(const QString &path)
{
    dynArray bytes;
    if (feBuildPathForFolder(path, bytes, false) != 0)
        return {};
    QByteArray result;
    for (quint64 i = 0; i < memGetItemCount(bytes); ++i)
        result += *memItem<char>(bytes, i);
    return result;
}

void takeVolume(const feVolumeInfoBlock &volume, const QString &path, dbmemCatBlock &block)
{
    block.mVolumeCreated = convRemoveSecondsFromMacDate(volume.creationDate);
    block.mVolumeModified = convRemoveSecondsFromMacDate(volume.modificationDate);
    block.mSizeOfVolume = volume.totalCapacity;
    block.mFreeSpaceOnVolume = volume.availableCapacity;
    block.mVolumeType = volume.mediaType;
    block.mFSType = volume.fileSystem;
    // A type the volume reports itself is kept; only with 0 is the device asked whether it is an
    // SSD.
    if (block.mVolumeType == 0 && feBSDDeviceIsSSD(path))
        block.mVolumeType = solidStateDisk;
}
}

Result lsReconnectCatalog(quint32 id, const QString &path)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return Result::NotFound;
    // Receives the part of the path below the volume's root. It is empty for a whole volume, which
    // decides about the folder flag below.
    QString inside;
    const std::optional<platform::Volume> place = platform::volumeOf(path, &inside);
    if (!place)
        return Result::NoVolumeToReconnect;
    feVolumeInfoBlock volume;
    if (const int error = feGetVolumeInfo(path, &volume))
        return error;
    const QString name = feGetVolumeName(path);
    QByteArray volumeName;
    // Must come before the edit below, because it can edit the catalog itself to convert its texts
    // to UTF-8.
    if (const Result error = encodeForCatalog(*catalog, name, &volumeName))
        return error;
    const QString serial = feGetDiskSerialNumber(path);
    const QString diskID = ask<Volumes>()->volumeDiskID(path);
    const QByteArray folder = inside.isEmpty() ? QByteArray("") : colonPath(path);

    const int result = catalog->editFields([&](dbmemCatBlock &block, CatalogFields &fields) {
        takeVolume(volume, path, block);
        fields.insert(CatalogField::VolumeName, volumeName);
        fields.insert(CatalogField::MoreText, QSysInfo::machineHostName().toUtf8());
        // Unlike the IDs below, an old serial number stays if the new volume reports none.
        if (!serial.isEmpty())
            fields.insert(CatalogField::SerialNumber, serial.toUtf8());
        // Remove the IDs of the old volume, because they would take precedence over the new ones.
        fields.remove(CatalogField::DiskId);
        if (!diskID.isEmpty())
            fields.insert(CatalogField::DiskId, diskID.toUtf8());
        fields.remove(CatalogField::VolumeUuid);
        if (!place->uuid.isEmpty())
            fields.insert(CatalogField::VolumeUuid, place->uuid.toUtf8());
        // The old address leads to the old volume.
        const bool hadAddress = fields.remove(CatalogField::VolumeAlias);
        // Only a catalog that had an address gets a new one. If the new volume has none, the field
        // stays removed, since the old one would mount the wrong volume.
        if (hadAddress && !place->remountUrl.isEmpty())
            fields.insert(CatalogField::VolumeAlias, place->remountUrl.toUtf8());
        else if (hadAddress)
            TavLog(formatText("lsReconnectCatalog->FSNewAlias failed for: %@", {path}));
        const QString server = QString::fromUtf8(fields.value(CatalogField::MountInformation));
        // A local volume has no server, so the entry goes. If the server is "nas", an entry such
        // as "NAS, second floor" stays, because it contains that name.
        if (place->server.isEmpty())
            fields.remove(CatalogField::MountInformation);
        else if (!server.contains(place->server, Qt::CaseInsensitive)) // people may have entered a longer one
            fields.insert(CatalogField::MountInformation, place->server.toUtf8());
        fields.insert(CatalogField::FolderPath, folder);
        // Cleared first, because a catalog of a folder can become one of a whole volume, and the
        // other way round.
        block.mMoreFlags &= ~CatalogFlag::FolderCatalog;
        if (!inside.isEmpty())
            block.mMoreFlags |= CatalogFlag::FolderCatalog;
        return int(Result::Ok);
    });
    if (!result)
        ask<Volumes>()->forgetMount(id);
    return result;
}
