/*
 * Fills the block and fields of a new catalog from the cataloging request, the volume and the
 * finished list of items. describeSource() needs only the request and the volume, whereas
 * describeContents() counts the cataloged items and so must run after they have been collected.
 * bindToVolume() stores the address and disk ID by which reconnecting and identityOf() later find
 * the volume again. For a catalog of a folder, the folder's path and content size are added.
 */
#include "cataloging/volumes/volumefacts.h"

#include "catalog/database/serialnumbers.h"
#include "catalog/storage/cataloglist.h"
#include "cataloging/request/importertools.h"
#include "cataloging/volumes/diskid.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "core/formats/imagedata.h"
#include "core/text/common.texts.h"
#include "platform/files/attributes.h"
#include "platform/volumes/volumes.h"

#include <QFileInfo>
#include <QSysInfo>

static QString volumeName(const catSettingsBlock &request)
{
    const QString name = feGetVolumeName(request.volumePath);
    return name.isEmpty() ? Text::Untitled() : name;
}

QString sourceName(const catSettingsBlock &request)
{
    if (request.sourceIsVolumeRoot)
        return volumeName(request);
    // If the path can't be resolved, the name comes from the path as requested.
    const QString folder = feRealPath(request.sourcePath);
    return QFileInfo(folder.isEmpty() ? request.sourcePath : folder).fileName();
}

// The icon is in the resource fork of a file in the folder, after its length.
static QByteArray customFolderIcon(const QString &folder)
{
    const QByteArray fork = platform::resourceFork(fileSystemPath(folder + "/Icon\r")).value_or(QByteArray());
    const qsizetype start = fork.indexOf("icns");
    // Drops what precedes the icon, since caIconForCatalogingProcess() accepts only data that
    // starts with "icns".
    return start < 0 ? QByteArray() : fork.sliced(start);
}

QImage caIconForCatalogingProcess(const catSettingsBlock &request)
{
    // 16 << 20 is 16 MB. The limit keeps a huge file with this name from being loaded into memory.
    constexpr quint64 largestFile = 16 << 20;
    constexpr int size = 256;
    QByteArray icon = customFolderIcon(request.sourcePath);
    // The folder's own icon comes first, and the volume's is only used if there is none.
    if (icon.isEmpty())
        feLoadFile(request.volumePath + "/.VolumeIcon.icns", &icon, largestFile);
    return icon.startsWith("icns") ? imageFromData(icon, size) : QImage();
}

static void describeVolume(const feVolumeInfoBlock &volume, bool isSolidState, dbmemCatBlock &block)
{
    constexpr quint32 solidStateDisk = 31;
    block.mSizeOfVolume = volume.totalCapacity;
    block.mFreeSpaceOnVolume = volume.availableCapacity;
    block.mVolumeCreated = convRemoveSecondsFromMacDate(volume.creationDate);
    block.mVolumeModified = convRemoveSecondsFromMacDate(volume.modificationDate);
    // Only a media type of 0 is replaced. An SSD for which the system reports another type keeps
    // that type.
    block.mVolumeType = volume.mediaType == 0 && isSolidState ? solidStateDisk : volume.mediaType;
    block.mFSType = volume.fileSystem;
}

void describeSource(const catSettingsBlock &request, NewCatalog &catalog)
{
    constexpr quint32 hasFileChecks = 1;
    dbmemCatBlock &block = catalog.block;
    describeVolume(request.volumeInfo, feBSDDeviceIsSSD(request.volumePath), block);
    block.mCatFolderID = request.targetFolderID;
    block.mTheLabel = request.label;
    block.mFeatureFlags1 = request.fileCheck ? hasFileChecks : 0;

    const std::optional<platform::Volume> volume = platform::volumeOf(request.volumePath);
    // MoreText gets the computer's name, because identityOf() compares it with the volume's name
    // to see whether the volume was named after the computer.
    const std::pair<quint32, QString> texts[] = {
        {CatalogField::Name, sourceName(request)},
        {CatalogField::VolumeName, volumeName(request)},
        {CatalogField::Comment, request.comment},
        {CatalogField::Location, request.location},
        {CatalogField::SerialNumber, feGetDiskSerialNumber(request.volumePath)},
        {CatalogField::VolumeUuid, volume ? volume->uuid : QString()},
        {CatalogField::MoreText, QSysInfo::machineHostName()},
        {CatalogField::MountInformation, feGetServerNameOfVolume(request.volumePath)},
    };
    for (const auto &[field, text] : texts)
        importerToolsAddCFString(text, field, catalog.fields);
    if (request.sourceIsVolumeRoot)
        return;
    block.mMoreFlags |= CatalogFlag::FolderCatalog;
    dynArray path;
    // If the path can't be built, the catalog is still marked as one of a folder, but has no
    // FolderPath.
    if (feBuildPathForFolder(request.sourcePath, path, false) == 0)
        catalog.fields.insert(
            CatalogField::FolderPath, QByteArray(memItem<char>(path, 0), qsizetype(memGetItemCount(path))));
}

void describeContents(const catSettingsBlock &request, quint64 totalSize, NewCatalog &catalog)
{
    dbmemCatBlock &block = catalog.block;
    const tmCatalogStatsRecord statistics = countCatalogStatistics(catalog.data);
    // The first number is converted so that the whole sum has 64 bits.
    block.mNumberOfFiles = quint64(statistics.numVideos) + statistics.numSongs + statistics.numPhotos
        + statistics.numPDFs + statistics.numOtherFiles;
    // Whatever isn't counted as a file is a folder: 120 items with 100 files make 20 folders. The
    // number of files must therefore be set first.
    block.mNumberOfFolders = catalog.data.count() - block.mNumberOfFiles;
    block.mCatalogModified = KVGetDateTime();
    block.mCatalogUpdated = convRemoveSecondsFromMacDate(block.mCatalogModified);
    block.mLastUpdatedVersionInfo = thisVersionInfo;
    catalog.fields.insert(CatalogField::Statistics, statistics.encode());
    catalog.fields.insert(CatalogField::Settings, request.encode());
    if (request.sourceIsVolumeRoot)
        return;
    // Stored twice, in the block and as the first of two numbers in ContentSize.
    block.mRealContentSize = totalSize;
    catalog.fields.insert(CatalogField::ContentSize, ByteWriter().u64(totalSize).u64(0).result());
}

void giveSerialNumber(NewCatalog &catalog)
{
    importerToolsAddCFString(newSerialNumber(), CatalogField::OwnSerialNumber, catalog.fields);
}

void bindToVolume(const catSettingsBlock &request, NewCatalog &catalog)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(request.volumePath);
    // If the requested path lies inside a volume instead of being its mount path, nothing is
    // stored, as the address and ID would describe another place.
    if (!volume || volume->mountPath != request.volumePath)
        return;
    // Only for servers, because mountAddressOfCatalog() uses this address to connect again.
    if (request.volumeInfo.server)
        importerToolsAddCFString(volume->remountUrl, CatalogField::VolumeAlias, catalog.fields);
    importerToolsAddCFString(soWriteOrGetDiskID(request.volumePath), CatalogField::DiskId, catalog.fields);
}
