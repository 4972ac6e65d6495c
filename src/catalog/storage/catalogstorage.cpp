/*
 * Turns files into listed catalogs and lets callers load, save, reload and query them by ID. A
 * possible file passes the checks of openPossible() before open() reads it, while
 * lsReadTamblorHeader() goes to open() directly; either way addToList() then makes the catalog
 * findable. Functions that take an ID look it up in CatalogList, and an ID that isn't listed gives
 * an error, 0, false or no action. Work on a catalog's file is guarded by the lock from
 * lockFile(), to which CatalogFileHold adds the side file. Independently of that, CatalogInUse
 * counts uses, which lsCatalogIsBusy() reads.
 */
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/catalogprivate.h"

#include "catalog/storage/memorybudget.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"
#include "platform/system/memory.h"

#include <QHash>
#include <cerrno>
#include <thread>
#include <tuple>
#include <utility>

namespace {
// Smaller files can't be catalogs.
constexpr quint64 smallestCatalog = 216;
}

bool lsIsValidCatalogFile(const QString &path)
{
    int file;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return false;
    QByteArray header(CatalogHeader::currentSize, '\0');
    quint64 done = 0;
    feReadFromFile(file, 0, quint64(header.size()), header.data(), &done);
    feCloseFile(file);
    // Only the bytes that were really read are decoded, so the zeros that pad the buffer can't
    // pass for header data of a short file.
    return CatalogHeader::decode(header.first(qsizetype(done))).has_value();
}

// DamagedChain counts whatever the file is called; other errors count only with a catalog suffix.
// FileTooShort is true for "a.tavrolind" but false for "a.jpg".
bool CatalogStorage::isUnreadCatalog(const QString &path, int error)
{
    return (error == Result::DamagedChain || path.endsWith(".tavrolind7") || path.endsWith(".tavrolind"))
        && error != Result::Ok && error != Result::FileNotFound && error != Result::HiddenFile
        && error != Result::NoRegularFile;
}

// Logs why a catalog was ignored. Other files aren't logged, and neither is a file that hasn't changed since
// last time, because the synchronization tries it again and again.
static void logLeftOut(const QString &path, const platform::FileId &file, int error)
{
    static std::mutex mutex;
    static auto *logged =
        // Never deleted, because threads may still read files while the program quits.
        new QHash<QString, platform::FileId>;
    const std::lock_guard lock(mutex);
    // The error is tested first, so that other files get no entry in the hash. exchange() stores
    // the new state and returns the previous one in one step. A file in the same state stays
    // silent even if it now fails with a different error.
    if (!CatalogStorage::isUnreadCatalog(path, error)
        || isSameState(std::exchange((*logged)[path], file), file))
        return;
    TavForceLog(isDamage(error) || error == Result::FileTooShort
            ? formatText("damaged catalog file (2): %@", {path})
            : formatText("catalog file cannot be read (%i), ignored: %@", {error, path}));
}

int CatalogStorage::openPossible(
    const QString &path, const platform::FileId &file, quint32 folder, CatalogRef *catalog, quint32 id)
{
    if (!file.isRegular())
        return Result::NoRegularFile;
    if (path.sliced(path.lastIndexOf('/') + 1).startsWith('.'))
        return Result::HiddenFile;
    // Files below the minimum skip this test, because they are turned down as too short anyway.
    if (file.size >= smallestCatalog && feFileDataIsMissing(path)) {
        TavLog(formatText("Catalog file %@ not locally available, ignored", {path}));
        return Result::Failed;
    }
    // Only Busy ends the attempt here, and it isn't logged. After any other result the file is
    // still tried.
    if (SideFile::settle(path) == Result::Busy)
        return Result::Busy;
    // A file of 215 bytes gets FileTooShort without being opened; one of 216 bytes is opened.
    const int error =
        file.size < smallestCatalog ? int(Result::FileTooShort) : open(path, folder, catalog, id);
    if (error == Result::AccessDenied)
        TavLog(formatText("Catalog file 'read protected', ignored: %@", {path}));
    else if (error)
        logLeftOut(path, file, error);
    return error;
}

// The ID is 0 unless the catalog was opened and added to the list. The catalog reference is used
// only if there was no error, as it may be null otherwise.
static int addToList(int error, const CatalogRef &catalog, quint32 *id)
{
    *id = 0;
    if (error)
        return error;
    CatalogList::singleton().add(catalog);
    *id = catalog->id();
    return Result::Ok;
}

int lsReadPossibleCatalogFile(const QString &path, quint32 folder, quint32 *id)
{
    CatalogRef catalog;
    platform::FileId file;
    const QByteArray bytes = fileSystemPath(path);
    if (!bytes.isNull())
        platform::fileId(bytes, &file, true);
    return addToList(CatalogStorage::openPossible(path, file, folder, &catalog), catalog, id);
}

int lsReadTamblorHeader(const QString &path, quint32 folder, quint32 *id)
{
    CatalogRef catalog;
    return addToList(CatalogStorage::open(path, folder, &catalog), catalog, id);
}

int lsLoadCatData(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    ItemData data;
    return catalog ? catalog->load(&data) : int(Result::Failed);
}

void lsSetupMemoryQuota()
{
    MemoryBudget::setLimit(platform::physicalMemory() / 2);
}

quint64 lsGetCatalogMemorySize(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    return catalog ? MemoryBudget::memoryOf(*catalog) : 0;
}

void lsMemoryQuotaCatalogLoaded(quint32 id)
{
    if (const CatalogRef catalog = CatalogList::singleton().find(id)) {
        // While the memory is being accounted, the catalog counts as shown, so lsCatalogIsBusy()
        // reports it for this use.
        const CatalogInUse use(catalog, CatalogUse::Show);
        MemoryBudget::account(MemoryBudget::memoryOf(*catalog));
    }
}

void lsCleanUpMemory(quint64 bytesWanted)
{
    MemoryBudget::release(bytesWanted);
}

bool lsCatalogNeedsSave(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    return catalog && catalog->needsSave();
}

Result lsSaveOneCatalog(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    return catalog ? CatalogStorage::save(*catalog) : Result::UnknownCatalog;
}

// A failure doesn't keep the remaining catalogs from being saved. The first error is returned:
// results of 0, 5, 0 and 7 give 5.
Result lsSaveCatalogs()
{
    int result = Result::Ok;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        const int error = CatalogStorage::save(*catalog);
        if (error && !result)
            result = error;
    }
    return result;
}

int lsRealodCatalogIfNeeded(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    return catalog ? CatalogStorage::reload(*catalog) : int(Result::Failed);
}

// Tries every 10 ms instead of blocking, so that the wait can end as soon as mayAskFor() refuses
// the path. The returned lock may therefore not be held, and callers must test it. The mutex is
// recursive: a thread that already holds it, such as saveNew() calling save(), gets it at once.
CatalogStorage::FileLock CatalogStorage::lockFile(const Catalog &catalog)
{
    constexpr auto betweenTries = std::chrono::milliseconds(10);
    FileLock lock(of(catalog).fileWork, std::try_to_lock);
    while (!lock && platform::mayAskFor(fileSystemPath(catalog.path()))) {
        std::this_thread::sleep_for(betweenTries);
        std::ignore = lock.try_lock();
    }
    return lock;
}

// A damaged file still counts as this catalog's, so that people can move it to the Trash.
static bool holdsAnotherCatalog(const QString &path, const Catalog &catalog)
{
    StoredCatalog found;
    // An unchanged file needs no reading. A file that can't be read gives false, so only a
    // readable file with a different catalog counts.
    return !isUnchanged(path, catalog.file()) && readStoredCatalog(path, false, &found) == 0
        && !CatalogStorage::isSameAs(catalog, found.contents);
}

// The lock comes before the side file, which isn't taken at all if the lock timed out. Members are
// initialized in the order of their declaration, so m_lock and m_side must be declared before
// m_result.
CatalogFileHold::CatalogFileHold(const CatalogRef &catalog)
    : m_catalog(catalog)
    , m_lock(CatalogStorage::lockFile(*catalog))
    , m_result(m_lock ? m_side.take(catalog->path()) : ETIMEDOUT)
{
    // If the disk is full, the lock can't be created. Continue anyway: removing a catalog frees space, and
    // nobody else can save on this disk.
    if (m_result == Result::DiskFull)
        m_result = Result::Ok;
    if (!m_result && holdsAnotherCatalog(catalog->path(), *catalog))
        m_result = Result::FileNotFound;
}

// Uses are counted, not flagged: with two objects for the same use, the catalog stays busy until
// both are destroyed.
CatalogInUse::CatalogInUse(const CatalogRef &catalog, CatalogUse use)
    : m_catalog(catalog)
    , m_use(use)
{
    ++CatalogStorage::of(*m_catalog).uses[int(m_use)];
}

CatalogInUse::~CatalogInUse()
{
    --CatalogStorage::of(*m_catalog).uses[int(m_use)];
}

bool lsCatalogIsBusy(quint32 id, CatalogUse use)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    // This is only a snapshot, since another thread may begin or end a use right afterwards.
    return catalog && CatalogStorage::of(*catalog).uses[int(use)] > 0;
}

int dbGetBlock(quint32 catalog, quint32 item, quint32 type, QByteArray *bytes)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    return found ? CatalogStorage::dbBlockIndexReadBlock(found, item, type, bytes) : int(Result::Failed);
}

int dbPrepareBLOBData(quint32 catalog)
{
    return lsLoadCatData(catalog); // this reads the index of the blocks, too
}
