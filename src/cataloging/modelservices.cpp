/*
 * Connects the model's questions about volumes, disk images, sidecars, metadata and settings to
 * the code that can answer them. Small adapter classes override the hook methods and forward the
 * calls, through the main thread where people are asked or a volume is mounted. ModelServices
 * keeps these hooks installed for as long as it lives. Its constructor also subscribes to changes
 * of mounts, servers, databases and catalogs, with one watcher object as the context. The handlers
 * report mounts and unmounts, remove unfinished files and pass on what waits for a catalog.
 */
#include "cataloging/modelservices.h"

#include "catalog/entries/changecheck.h"
#include "catalog/entries/itempaths.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/hooks/sharedsettings.h"
#include "catalog/hooks/volumes.h"
#include "catalog/storage/token.h"
#include "cataloging/archives/imagemounts.h"
#include "cataloging/handover.h"
#include "cataloging/request/databasesettings.h"
#include "cataloging/update/metadataupdater.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "metadata/client/helperpicture.h"
#include "metadata/ondisk/diskfile.h"
#include "metadata/readers/readers.h"
#include "metadata/writing/metadatawriter.h"
#include "metadata/xmp/exiftoolreading.h"
#include "metadata/xmp/xmpsidecar.h"
#include "platform/files/hangingservers.h"
#include "platform/files/unfinished.h"
#include "platform/volumes/volumes.h"

namespace {
// pleaseInsert() and volumeIsCertain() have the same names as the free functions they call, so the
// `::` is needed there. Without it, the methods would call themselves without end.
class MountedVolumes : public Volumes {
public:
    QString mountedPath(quint32 catalog) override
    {
        // The volume is looked up only if it is online. Otherwise, the path is a null string.
        return soIsVolumeForCatalogOnline(catalog) ? soCheckForVolume(catalog) : QString();
    }
    bool hasTwin(quint32 catalog) override { return !cachedVolumeOfCatalog(catalog).twin.isNull(); }
    bool isHanging(quint32 catalog) override { return !hangingVolumeOf(catalog).isNull(); }
    QString pleaseInsert(quint32 catalog) override
    {
        QString path;
        // The lambda writes to a local variable by reference, so the call must have finished
        // before this method returns.
        RunLoop::onMain([&] { path = ::pleaseInsert(catalog); }, true);
        return path;
    }
    bool offerToReconnect(quint32 catalog) override
    {
        bool wasTold = false;
        RunLoop::onMain([&] { wasTold = soAskForReconnect(catalog); }, true);
        return wasTold;
    }
    void mountVolume(quint32 catalog) override
    {
        RunLoop::onMain([catalog] { mountAVolumeFromCatalog(catalog); }, true);
    }
    bool volumeIsCertain(quint32 catalog, bool mayAsk) override { return ::volumeIsCertain(catalog, mayAsk); }
    void forgetMount(quint32 catalog) override { soMountCacheRemoveCatalog(catalog); }
    QString volumeDiskID(const QString &path) override
    {
        // The path can lie deep inside a volume, but the ID is kept for the volume as a whole, so
        // the mount path is used. A path without a volume gives a null string.
        const std::optional<platform::Volume> volume = platform::volumeOf(path);
        return volume ? soWriteOrGetDiskID(volume->mountPath) : QString();
    }
};

class ExifToolAnswers : public MetadataTool {
public:
    bool canWrite(const QString &fileName) override { return exifToolCanWrite(fileName); }
    int captureMilliseconds(const QString &path) override { return exifToolGetCaptureDateMilliseconds(path); }
    PhotoFacts photoFacts(const QString &path) override
    {
        DiskFile file = DiskFile::at(path);
        QByteArray thumbnail;
        // The thumbnail is the result of the read and has to be carried out of the lambda. The
        // facts are taken from file.values only after that, and the thumbnail is added last, since
        // photoFactsOf() returns a new object.
        withIdleHelper({}, [&](crashGuardBlock &helper) { thumbnail = file.read({}, helper, {}); });
        PhotoFacts facts = photoFactsOf(file.values);
        facts.thumbnail = thumbnail;
        return facts;
    }
    MetadataWritten write(const QString &path, const MetadataChange &change) override
    {
        return tryToWriteMetadata(path, change);
    }
    MetadataRecords read(quint32 catalog, const QString &path) override
    {
        return readMetadata(path, catalogStartPath(catalog));
    }
    // Returns a function and not a result: the Result comes when the caller runs that function.
    std::function<Result()> readAgain(
        quint32 catalog, quint32 item, const QString &path, bool withComment) override
    {
        return VXMetadataUpdater::readAgain(catalog, item, path, withComment);
    }
};

class SettingsOfDatabase : public SharedSettings {
public:
    // If the folder's server hangs, loading goes on in another thread, so databaseSettings() can
    // still return the former values after this call.
    void load(const QString &databaseFolder) override { dbSettingsLoadSettings(databaseFolder); }
};
}

struct ModelServices::Private {
    Installed<MountedVolumes> volumes;
    Installed<ImageMounts> diskImages;
    Installed<XmpSidecars> sidecars;
    Installed<ExifToolAnswers> metadataTool;
    Installed<SettingsOfDatabase> settings;
    // Declared last and therefore destroyed first, while the hooks above are still installed.
    QObject watcher;
};

// Waits a moment, since others may have to take in the same change first. A new catalog whose file couldn't
// be saved yet has to wait for that, because until then, other computers may use its serial number.
static void passOnSoon(QObject *context, const std::function<CatalogList::List()> &catalogs)
{
    RunLoop::after(0, context, [catalogs] {
        // The list is requested when the delayed call runs, not when it is ordered, so it includes
        // catalogs that were added in between.
        for (const CatalogRef &catalog : catalogs()) {
            // A catalog without a saved file is skipped and not queued. A later notification has
            // to bring it here again.
            if (catalog->file().inode != 0)
                passOnWhatWaits(catalog);
        }
    });
}

ModelServices::ModelServices()
    : d(std::make_unique<Private>())
{
    platform::watchVolumes(&d->watcher,
        [](const QStringList &, const QStringList &unmounted) { soMountOrUnmountHappened(unmounted); });
    // A change of servers names no unmounted volumes, so the handler is called without a list.
    platform::watchServers(&d->watcher, [] { soMountOrUnmountHappened(); });
    Notifications::center().observe(Notify::MountsChanged, &d->watcher, platform::UnfinishedFile::removeLeft);
    Notifications::center().observe({Notify::DatabaseLoaded, Notify::MountsChanged}, &d->watcher,
        [this] { passOnSoon(&d->watcher, [] { return CatalogList::singleton().all(); }); });
    // Names that were kept can also come to a catalog that is there already.
    for (const auto &name : {Notify::ItemAdded, Notify::CatalogDataChanged}) {
        // Only tokens of a catalog itself count, not those of items inside it, and an ID that
        // isn't in the list is ignored. The inner lambda returns just this one catalog, while the
        // observer above goes through the complete list.
        Notifications::center().observe(name, &d->watcher, [this](const pmrToken &item) {
            if (const CatalogRef catalog = CatalogList::singleton().find(item.catID);
                catalog && item.theClass == ItemClass::Catalog)
                passOnSoon(&d->watcher, [catalog] { return CatalogList::List{catalog}; });
        });
    }
}

// Defined here because Private is incomplete in the header, and unique_ptr needs the complete type
// to delete it.
ModelServices::~ModelServices() = default;
