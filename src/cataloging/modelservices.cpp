#include "cataloging/modelservices.h"

#include "catalog/storage/services.h"
#include "cataloging/request/databasesettings.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "core/base/runloop.h"
#include "metadata/xmp/exiftoolreading.h"
#include "metadata/xmp/xmpsidecar.h"
#include "platform/volumes.h"

static QString pleaseInsertFromAnyThread(quint32 catalog)
{
    QString path;
    RunLoop::onMain([&] { path = pleaseInsert(catalog); }, true);
    return path;
}

static QString diskIDOfVolumeWith(const QString &path)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(path);
    return volume ? soWriteOrGetDiskID(volume->mountPath) : QString();
}

void provideCatalogServices(QObject *context)
{
    CatalogServices &services = catalogServices();
    services.mountedPath = [](quint32 catalog) {
        return soIsVolumeForCatalogOnline(catalog) ? soCheckForVolume(catalog) : QString();
    };
    services.pleaseInsert = pleaseInsertFromAnyThread;
    services.volumeIsCertain = volumeIsCertain;
    services.sidecarRenamed = xmpAdjustBelongsMetadata;
    services.mountVolume = [](quint32 catalog) {
        RunLoop::onMain([catalog] { mountAVolumeFromCatalog(catalog); }, true);
    };
    services.metadataToolCanWrite = exifToolCanWrite;
    services.captureMilliseconds = exifToolGetCaptureDateMilliseconds;
    services.forgetMount = soMountCacheRemoveCatalog;
    services.volumeDiskID = diskIDOfVolumeWith;
    services.loadDatabaseSettings = dbSettingsLoadSettings;
    platform::watchVolumes(
        context, [](const QStringList &, const QStringList &) { soMountOrUnmountHappened(); });
}
