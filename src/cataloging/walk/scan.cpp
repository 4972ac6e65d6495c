/*
 * Runs one cataloging from the request to the finished result. scanSource() turns exceptions into
 * result codes around scanInto(), which first lets catalogingPreFlight() open the block store and,
 * for an update, read the old catalog. FolderWalk then fills the CatalogBuild, whose data and
 * blocks go into the ScanResult together with what the walk noted. Only after that are IDs matched
 * and unchanged data shared with the old catalog, since both steps work on the ScanResult.
 */
#include "cataloging/walk/scan.h"

#include "catalog/entries/knownfile.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/request/importertools.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/volumes/volumefacts.h"
#include "cataloging/walk/folderwalk.h"
#include "cataloging/walk/keptids.h"
#include "core/feedback/progress.h"
#include "core/formats/imagedata.h"
#include "metadata/client/helperclient.h"
#include "platform/volumes/volumes.h"

#include <QFileInfo>
#include <cerrno>

// An exceeded quota counts as a full disk too. Other values, including Result codes, pass through
// unchanged.
static int withNamedFullDisk(int error)
{
    return error == ENOSPC || error == EDQUOT ? Result::DiskFull : error;
}

// The items refer to blocks in the catalog's current file, which a save could replace. Once that file is held
// open, saves no longer matter, because they never move blocks within a file.
int readPreviousVersion(Catalog &catalog, CatalogContents *previous, BLOBWriterRef &blocks)
{
    CatalogStorage::save(catalog).ignore("the periodic save tries again, and tells people");
    int error = 0;
    // The file could be replaced between load() and holdFile(). So after an error, the next try
    // begins with reload() again instead of only repeating the step that failed.
    for (int tries = 3; tries > 0; --tries) {
        CatalogStorage::reload(catalog);
        *previous = catalog.contents();
        error = catalog.load(&previous->data);
        previous->itemsLoaded = true;
        // A catalog without blocks has nothing that must be held.
        if (!error && previous->data.blocks.count() > 0)
            error = blocks.holdFile(previous->data.blocks, catalog.path());
        if (!error)
            break;
    }
    return isDamage(error) ? int(Result::DamagedChain) : error; // the others have no text of their own
}

static int catalogingPreFlight(const catSettingsBlock &request, ScanResult &scan, CatalogBuild &build)
{
    if (const int error = importerToolsPrepareMemBlock(scan.catalog, true))
        return error;
    // The walk works on build.data, and scanInto() puts it back afterwards. If an error ends the
    // work before that, scan.catalog.data stays empty.
    build.data = std::exchange(scan.catalog.data, ItemData());
    memNewFlexDynArray(build.catalogSets, 0);
    const CatalogRef old = request.isUpdate ? CatalogList::singleton().find(request.catalogID) : nullptr;
    if (request.isUpdate && !old)
        return Result::FileNotFound;
    const QString folder = old ? QFileInfo(old->path()).path() : lsGetCatFolderPath(request.targetFolderID);
    build.blocks = BLOBWriterRef::dbBlockStoreOpen(folder, request.extendedFormat);
    if (!build.blocks) {
        const std::optional<platform::Volume> volume = platform::volumeOf(folder);
        // Only a writable volume without a single free byte is reported as full. In other cases,
        // also if the volume is unknown, the error is about access.
        return volume && !volume->readOnly && volume->freeBytes == 0 ? Result::DiskFull
                                                                     : Result::AccessDenied;
    }
    if (!old)
        return 0;
    const int error = readPreviousVersion(*old, &scan.previous, *build.blocks);
    scan.isOldCatalogUnread = error != 0;
    // Points into scan, which therefore has to outlive build.
    build.previous = &scan.previous.data;
    build.wasFromList = isFromList(request.catalogID);
    build.previousFile = old->path();
    return error;
}

// Failures give a null image, so that the caller can keep the icon it already has.
static QImage coverOf(const QString &path, Progress &progress)
{
    constexpr int size = 256;
    const CrashGuard helper = crashGuardInit([&] { return progress.isCancelled(); });
    cgSimpleResult found;
    return crashGuardAddThumbnail(*helper, path, size, false, &found) == 0
        ? imageFromData(found.visualThumbnail, size)
        : QImage();
}

// Unchanged data keeps sharing its memory with the old catalog. Then only the file's header has to be
// written.
static void shareWhatIsUnchanged(const ItemData &before, ItemData &now)
{
    // Items and fields are compared separately, so the items can still be shared if only the
    // fields have changed.
    if (now.items.blocks.hasBytesOf(before.items.blocks))
        now.items = before.items;
    if (now.fields.blocks.hasBytesOf(before.fields.blocks))
        now.fields = before.fields;
}

static int scanInto(const catSettingsBlock &request, Progress &progress, ScanResult &scan)
{
    CatalogBuild build;
    if (const int error = catalogingPreFlight(request, scan, build))
        return error;
    describeSource(request, scan.catalog);
    QImage icon = caIconForCatalogingProcess(request);
    if (!icon.isNull())
        progress.setPicture(icon);

    const ScanSource source(request);
    std::optional<PreviousVersion> previous;
    if (request.isUpdate) // the catalog is in memory now, so the main thread needn't load it
        previous.emplace(scan.previous, source, itemsInAlbums(request.catalogID, progress));
    FolderWalk walk(source, previous ? &*previous : nullptr, progress, build);
    // The result is only returned at the end. Even if the walk was cancelled or failed, the steps
    // below run, so that the catalog gets what was found until then.
    const int result = walk.run();

    if (!walk.disc().cover().isNull()) {
        const QImage cover = coverOf(walk.disc().cover(), progress);
        icon = cover.isNull() ? icon : cover;
    }
    importerToolsAddNSImageAsIcon(scan.catalog.fields, icon);
    walk.disc().describe(scan.catalog.block);
    scan.leftOut = walk.leftOut();
    scan.endedAt = walk.endedAt();
    scan.unreadArchives = walk.unreadArchives();
    scan.missed = walk.missed();
    scan.elsewhere = walk.elsewhere();
    scan.foundOnlyOthers = walk.foundOnlyOthers();
    scan.missingOnOlderDisk = walk.missingOnOlderDisk();
    scan.thumbnailError = withNamedFullDisk(build.blockError);
    for (const quint32 item : build.withLastTexts)
        scan.lostTexts << PMRStringFromUTF8(itemName(build.data, item));
    scan.catalogSets = build.catalogSets;
    scan.catalog.data = build.data;
    scan.catalog.blocks = std::move(build.blocks);
    if (!walk.formerItems().empty()) {
        // An error here takes the place of the walk's own result.
        if (const int error = keepIDs(walk.formerItems(), walk.knowsAllFormer(), scan))
            return error;
    }
    // keepIDs() gets the whole scan to work on, so the bytes are compared only after it is done.
    if (request.isUpdate)
        shareWhatIsUnchanged(scan.previous.data, scan.catalog.data);
    describeContents(request, walk.totalSize(), scan.catalog);
    return result;
}

ScanResult scanSource(const catSettingsBlock &request, Progress &progress)
{
    // Declared outside the try block, so that whatever was stored before an exception is still
    // returned.
    ScanResult scan;
    try {
        scan.result = withNamedFullDisk(scanInto(request, progress, scan));
    } catch (const std::bad_alloc &) {
        scan.result = Result::OutOfMemory;
    } catch (const std::system_error &error) { // no more threads available
        scan.result = error.code().value();
    }
    return scan;
}
