#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogprivate.h"
#include "catalog/storage/catalogstorage.h"

#include "catalog/contents/readagain.h"
#include "catalog/contents/updatemark.h"
#include "catalog/fileformat/catalogmerge.h"
#include "catalog/fileformat/catalogwriting.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/folderplace.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"

#include <QDateTime>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QThread>
#include <QThreadPool>
#include <cerrno>

namespace {

bool isRefusal(int result)
{
    return result == Result::AccessDenied || result == Result::WritePermission;
}

// Other file systems may not allow some characters or long names.
bool isRefusedName(int result)
{
    return result == EINVAL || result == ENAMETOOLONG || result == EILSEQ;
}

// If an update has found the same files, gigabytes of thumbnails can stay where they are. If there are no
// thumbnails, writing a new file is faster than changing all items in the old one.
bool canKeepBlocks(const CatalogContents &stored, const NewCatalog &fresh)
{
    const ItemData &old = stored.data;
    return stored.itemsLoaded && fresh.blocks && fresh.blocks->hasOnlyTakenOver(old.blocks)
        && (old.blocks.count() > 0 || fresh.data.fields.blocks.isCopyOf(old.fields.blocks));
}

// Until the first save, the thumbnails are in an open file on the share. If the share was disconnected and is
// mounted again, that file can't be read any more, and the catalog has to be saved without them.
bool forgetLostBlocks(Catalog::Private &d)
{
    std::unique_lock lock(d.mutex);
    const std::shared_ptr<BLOBWriterRef> blocks = d.newBlocks;
    const ItemData data = d.now.data;
    lock.unlock();
    bool isLost = false;
    for (quint64 i = 0; blocks && !isLost && i < data.count(); ++i) {
        if (!(data.recordAt(i)->flags & ItemFlag::HasBlocks))
            continue;
        for (const quint32 type : {BlockType::Thumbnail, BlockType::AudioPreview}) {
            QByteArray bytes;
            const int error = blocks->dbBlockStoreReadBlock(data.recordAt(i)->id, type, &bytes);
            if (!error)
                return false;
            isLost = isLost || error == ENOTCONN || error == ESTALE;
        }
    }
    lock.lock();
    if (!isLost || forgetBlocks(d.now.data) != 0)
        return false;
    d.newBlocks.reset();
    return true;
}
}

Result CatalogStorage::save(Catalog &catalog)
{
    constexpr qint64 longestNormalSave = 10; // seconds
    Catalog::Private &d = of(catalog);
    const qint64 start = QDateTime::currentSecsSinceEpoch();
    if (d.lateSince == 0 && catalog.needsSave())
        d.lateSince = start + longestNormalSave;
    const FileLock work = lockFile(catalog);
    if (!work)
        return ETIMEDOUT;
    const dbmemCatBlock block = catalog.block();
    if (!catalog.needsSave())
        return Result::Ok;
    if (block.mCatalogStatus == CatalogStatus::NewerVersion)
        return Result::NewerVersion;
    const QString path = catalog.path();
    // Don't save a new file in the empty folder that an unmounted share leaves behind.
    const bool isNew = !d.stored.exists() && catalog.field(CatalogField::FullPath).isEmpty();
    if (path.isNull())
        return Result::NoCatalogFolder;
    if (isNew && placeOf(block.mCatFolderID) != FolderPlace::There)
        return Result::FileNotFound;
    if (block.mCatalogStatus == CatalogStatus::Locked) { // it has edits from before it was locked
        if (isWriteProtected(path))
            return Result::WritePermission;
        setStatus(catalog, CatalogStatus::Writable);
    }

    int error = write(catalog, path);
    if (error && !d.stored.exists() && forgetLostBlocks(d))
        error = write(catalog, path);
    const int result = savingResult(error);
    if (result && result != Result::Busy)
        d.lateSince = start;
    else if (result && d.lateSince > start) // others are saving, and ours weren't late before
        d.lateSince = 0;
    const QString name = QFileInfo(path).completeBaseName();
    const bool isRefused = isRefusedName(result) && !name.startsWith(Text::Untitled());
    if (!d.stored.exists() && (result == Result::FileExists || isRefused)
        && findFreeName(catalog, path, isRefused ? Text::Untitled() : name))
        return save(catalog);
    if (isRefusal(result))
        setStatus(catalog, CatalogStatus::Locked);
    return result;
}

// Loads somebody else's changes first, then applies ours to them.
int CatalogStorage::catchUp(Catalog &catalog, const QString &path)
{
    Catalog::Private &d = of(catalog);
    if (!d.stored.exists())
        return feFileExists(path) ? int(Result::FileExists) : int(Result::Ok);
    keepForOriginal(catalog); // also if the files on both disks have the same number and date
    if (!d.stored.headerBytes.isEmpty() && isAsStored(path, d.stored))
        return Result::Ok;
    StoredCatalog fresh;
    const int error = readStoredCatalog(path, catalog.isLoaded(), &fresh);
    if (isDamage(error)) {
        TavForceLog(formatText("damaged catalog file, not saved: %@", {path}));
        return Result::CatalogRemoved;
    }
    if (error)
        return error;
    if (!isSameCatalog(fresh.contents, d.stored.contents))
        return Result::FileNotFound;
    if (fresh.contents.block.mCatalogStatus == CatalogStatus::NewerVersion) {
        TavForceLog(formatText("cat file replaced by newer MajorFileVersion, can't save %@", {path}));
        return Result::NewerVersion;
    }
    lsReloadTamblorCatalog(catalog, std::move(fresh));
    return Result::Ok;
}

int CatalogStorage::write(Catalog &catalog, const QString &path)
{
    Catalog::Private &d = of(catalog);
    SideFile side;
    int error = side.take(path);
    if (!error)
        error = catchUp(catalog, path);
    if (!error && d.isDamaged())
        error = Result::CatalogRemoved;
    if (error)
        return error;
    CatalogContents contents;
    quint64 edits;
    {
        const std::lock_guard lock(d.mutex);
        contents = d.now;
        edits = d.edits;
        d.startedSave = newSaveMark(!contents.block.mCatalogIs64);
        if (!d.stored.exists())
            d.firstContents = contents;
    }
    using Blocks = CatalogWriting::Blocks;
    StoredCatalog written;
    d.changesInPlace = true;
    error = CatalogWriting(&side, path, d.stored, d.startedSave)
                .write(contents, d.newBlocks ? Blocks::Replace : Blocks::Keep, d.newBlocks.get(), &written);
    if (!error)
        finish(catalog, std::move(written), edits);
    d.changesInPlace = false;
    return error;
}

// Edits made since the snapshot was taken are kept and remain unsaved.
void CatalogStorage::finish(Catalog &catalog, StoredCatalog &&written, quint64 edits)
{
    Catalog::Private &d = of(catalog);
    {
        const std::lock_guard lock(d.mutex);
        const dbmemCatBlock &block = written.contents.block;
        d.now.block.mCatalogModified = block.mCatalogModified;
        d.now.block.mModificationVersionInfo = block.mModificationVersionInfo;
        d.now.block.mMoreFlags =
            (d.now.block.mMoreFlags & ~CatalogFlag::ByteOrder) | (block.mMoreFlags & CatalogFlag::ByteOrder);
        d.now.data.blocks = written.contents.data.blocks;
        if (d.edits == edits)
            d.now.block = block;
        d.editsInFile.add(d.stored.contents, written.contents);
        d.stored = std::move(written);
        d.savedEdits = edits;
        d.newBlocks.reset();
        d.firstContents.reset();
    }
    d.lateSince = 0;
    forgetSavedEdits(d);
    CatalogList::singleton().refresh(catalog.id());
}

bool CatalogStorage::findFreeName(Catalog &catalog, const QString &path, const QString &name)
{
    const QFileInfo file(path);
    const QString freeName = feGetUniqueFileName(file.path(), name, file.suffix());
    if (feFileExists(file.path() + '/' + freeName))
        return false;
    catalog.setPlace(catalog.block().mCatFolderID, freeName);
    return true;
}

void CatalogStorage::followRights(Catalog &catalog)
{
    // Unsaved edits tell more than permissions: the next save finds out whether the file can be written.
    if (catalog.block().mCatalogStatus != CatalogStatus::Locked || catalog.needsSave()
        || isWriteProtected(catalog.path()))
        return;
    setStatus(catalog, CatalogStatus::Writable);
    announce(Notify::CatalogDataChanged, dbGetCatalogToken(catalog.id()));
}

void CatalogStorage::setStatus(Catalog &catalog, CatalogStatus status)
{
    Catalog::Private &d = of(catalog);
    const std::lock_guard lock(d.mutex);
    d.now.block.mCatalogStatus = status;
}

void CatalogStorage::fill(Catalog &catalog, const ItemData &data, std::unique_ptr<BLOBWriterRef> blocks)
{
    Catalog::Private &d = of(catalog);
    const std::lock_guard lock(d.mutex);
    d.now.data = data;
    d.now.itemsLoaded = true;
    d.newBlocks = std::move(blocks);
    d.children.reset();
    ++d.edits;
}

Result CatalogStorage::saveNew(
    const CatalogRef &catalog, const ItemData &data, std::unique_ptr<BLOBWriterRef> blocks)
{
    const std::lock_guard work(of(*catalog).fileWork);
    fill(*catalog, data, std::move(blocks));
    // Another computer may be creating a catalog with the same name.
    constexpr int longestWait = 10'000; // milliseconds
    const QDeadlineTimer deadline(longestWait);
    Result result;
    while ((result = save(*catalog)) == Result::Busy && !deadline.hasExpired())
        QThread::msleep(20);
    return result;
}

Result CatalogStorage::replace(const CatalogRef &catalog, const NewCatalog &contents, const KeepValues &keep)
{
    Catalog::Private &d = of(*catalog);
    const FileLock work = lockFile(*catalog);
    if (!work)
        return ETIMEDOUT;
    const QString path = catalog->path();
    if (path.isNull())
        return Result::NoCatalogFolder;
    if (catalog->block().mCatalogStatus == CatalogStatus::NewerVersion)
        return Result::NewerVersion;
    SideFile side;
    int error = side.take(path);
    if (!error)
        error = catchUp(*catalog, path);
    if (error)
        return savingResult(error);
    const CatalogContents before = catalog->contents();
    CatalogContents now = {contents.block, contents.fields, contents.data, true};
    if (const Result refusal = keep ? keep(before, now) : Result())
        return refusal;
    if (!contents.onlyThumbnailsAreNew || !now.data.isCopyOf(contents.data)) // merged edits can change IDs
        UpdateMark::renew(now.fields);
    // Others may have added items during the update, which get new IDs then.
    if (contents.firstNewID && before.data.nextItemID() <= contents.firstNewID)
        UpdateMark::keepIDs(before, now);
    now.storeHighestUsedID();

    using Blocks = CatalogWriting::Blocks;
    const bool keepsBlocks = !d.newBlocks && canKeepBlocks(d.stored.contents, contents);
    if (keepsBlocks)
        now.data.blocks = d.stored.contents.data.blocks;
    d.changesInPlace = keepsBlocks;
    StoredCatalog written;
    error = CatalogWriting(&side, path, d.stored, newSaveMark(!now.block.mCatalogIs64))
                .write(now, keepsBlocks ? Blocks::Keep : Blocks::Replace,
                    keepsBlocks ? nullptr : contents.blocks.get(), &written);
    if (!error)
        finishReplacing(*catalog, before, std::move(written));
    d.changesInPlace = false;
    return savingResult(error);
}

// Writing gigabytes takes a while, and people may edit the catalog's comment in the meantime.
void CatalogStorage::finishReplacing(Catalog &catalog, const CatalogContents &before, StoredCatalog &&written)
{
    Catalog::Private &d = of(catalog);
    quint64 saved;
    LostEdits lost;
    {
        const std::lock_guard lock(d.mutex);
        const CatalogContents own = d.now;
        saved = ++d.edits;
        d.now = written.contents;
        if (own.block != before.block || own.fields != before.fields || !own.data.isCopyOf(before.data)) {
            d.now = mergeCatalogs(before, own, written.contents, &lost);
            ++d.edits;
        }
        d.children.reset();
    }
    finish(catalog, std::move(written), saved);
    reportLostEdits(catalog, lost);
}

void CatalogStorage::saveInBackground(const CatalogRef &catalog, std::function<void(int result)> done)
{
    static QThreadPool *const saver = [] {
        auto *pool = new QThreadPool; // never deleted, so that quitting doesn't wait for it
        pool->setMaxThreadCount(2); // one of them may wait for minutes while an update writes its catalog
        return pool;
    }();
    saver->start([catalog, done = std::move(done)] {
        QElapsedTimer time;
        time.start();
        // People may have opened another database meanwhile, and a new catalog would be saved there.
        const bool isListed = CatalogList::singleton().find(catalog->id()) == catalog;
        const int result = isListed ? int(save(*catalog)) : int(Result::FileNotFound);
        of(*catalog).savingTook = time.elapsed();
        RunLoop::onMain([done, result] { done(result); }, false);
    });
}

bool CatalogStorage::isQuickSaveDue(Catalog &catalog)
{
    constexpr qint64 longestUnnoticed = 100; // milliseconds
    Catalog::Private &d = of(catalog);
    const std::lock_guard lock(d.mutex);
    const bool isDue = d.saveSoon && d.saveSoon->hasExpired();
    if (isDue)
        d.saveSoon.reset();
    return isDue && d.savingTook <= longestUnnoticed;
}
