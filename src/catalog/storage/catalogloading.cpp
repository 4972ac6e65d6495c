/*
 * Brings catalogs from their files into memory, keeps them up to date with the files and drops
 * their items again. open() and restore() make a catalog without items; these are read on the
 * first load, and unload() frees them once they are saved and unused. When a known catalog is read
 * again, lsReloadTamblorCatalog() merges the unsaved edits into the file's contents. `stored` is
 * what the file last said and `now` is that with the edits made here. `fileWork` is held for the
 * whole work with the file, but `mutex` only while values are copied or exchanged.
 */
#include "catalog/storage/catalogprivate.h"
#include "catalog/storage/catalogstorage.h"

#include "catalog/contents/updatemark.h"
#include "catalog/fileformat/catalogmerge.h"
#include "catalog/fileformat/othersaves.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/awaitedfiles.h"
#include "catalog/storage/memorybudget.h"
#include "catalog/storage/snapshot.h"
#include "catalog/versions/lostedits.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/text/macroman.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QThreadPool>
#include <cerrno>

// The ID, folder and file name describe the catalog's place here, so the file's own values don't
// count. A name that `known` lacks is removed from `fresh`, too.
void adopt(const CatalogContents &known, CatalogContents *fresh)
{
    fresh->block.mCatID = known.block.mCatID;
    fresh->block.mCatFolderID = known.block.mCatFolderID;
    for (quint32 code : {CatalogField::FileName, CatalogField::FullPath}) {
        fresh->fields.remove(code);
        if (known.fields.contains(code))
            fresh->fields.insert(code, known.fields.value(code));
    }
}

namespace {
// From now on, the file isn't written at all, not even the catalog's own values, so that people can try to
// repair it.
void noteDamage(Catalog::Private &d, const QString &path, const platform::FileId &file)
{
    // Logged once for each state of the file, however often somebody tries to load it.
    if (!d.damagedFile || !isSameState(*d.damagedFile, file))
        TavForceLog(formatText("damaged catalog file (3): %@", {path}));
    const std::lock_guard lock(d.mutex);
    d.damagedFile = file;
}
}

int CatalogStorage::lsLoadTamblorData(Catalog &catalog, ItemData *data)
{
    Catalog::Private &d = of(catalog);
    const auto read = [&]() -> int {
        const FileLock work = lockFile(catalog);
        if (!work)
            return ETIMEDOUT;
        // Checked only after locking: another thread may have loaded the items while this one
        // waited.
        if (!catalog.isLoaded()) {
            if (catalog.block().mMoreFlags & CatalogFlag::NotLoadable)
                return Result::NotLoadable;
            const QString path = catalog.path();
            if (path.isNull())
                return Result::NoStorage;
            // The header tells the size, so room is made before anything is read.
            if (!MemoryBudget::makeRoom(d.stored.header.itemsSize() + d.stored.header.mSizeOfItemNames))
                return Result::StoreOutOfMemory;
            StoredCatalog fresh;
            const int error = readSettledCatalog(path, true, &fresh);
            if (isDamage(error))
                noteDamage(d, path, fresh.file);
            if (error)
                return error;
            // The path may now lead to a different catalog, whose items must not get into this
            // one.
            if (!isSameCatalog(fresh.contents, d.stored.contents))
                return Result::FileNotFound;
            lsReloadTamblorCatalog(catalog, std::move(fresh));
        }
        // `fileWork` doesn't keep edits out, so copying the items needs this mutex.
        const std::lock_guard lock(d.mutex);
        *data = d.now.data;
        return Result::Ok;
    };
    const int error = readOnceSaved(catalog.path(), read);
    const CatalogRef listed = CatalogList::singleton().find(catalog.id());
    // awaitFile() needs a shared reference, which only the list can give here. The comparison
    // makes sure that the list still has this very catalog under the ID.
    if (error == Result::Busy && listed.get() == &catalog)
        awaitFile(listed, error);
    return error;
}

// Lock `fileWork` before you call this.
void CatalogStorage::lsReloadTamblorCatalog(Catalog &catalog, StoredCatalog fresh)
{
    Catalog::Private &d = of(catalog);
    keepForOriginal(catalog);
    // startsWith() and endsWith() also accept an empty stored value, as after restore(), which
    // sets neither the header bytes nor the mark.
    const bool changed = !isSameState(fresh.file, d.stored.file)
        || !fresh.headerBytes.startsWith(d.stored.headerBytes) || !fresh.saveMark.endsWith(d.stored.saveMark);
    const bool isUpdated = UpdateMark::of(fresh.contents) != UpdateMark::of(d.stored.contents);
    const bool hasNewIDs = UpdateMark::ofIDs(fresh.contents) != UpdateMark::ofIDs(d.stored.contents);
    const CatalogRef known = CatalogList::singleton().find(catalog.id());
    // Only set if there is an update to tell windows about and the list still has this catalog.
    // All steps for untold updates below depend on it.
    const CatalogRef shown = changed && isUpdated && known.get() == &catalog ? known : nullptr;
    for (const QString &item : d.editsInFile.takeReplaced(fresh.contents)) {
        if (!isUpdated) // an update may have read the file again
            TavForceLog(
                formatText("'%@': another computer has undone the edit of '%@'", {catalog.name(), item}));
    }
    // Edits that are saved at once are newer than whatever others have saved.
    constexpr qint64 longestPause = 2 * 60; // seconds; if it was longer, this computer was asleep
    const qint64 time = QDateTime::currentSecsSinceEpoch();
    const bool areLate = d.isSavingLate(time);
    LostEdits lost;
    // The merge may take long, so it runs on copies without the mutex. If the number of edits has
    // changed by then, it starts again with new copies. `fresh` is moved from only after this
    // check, so it's still complete for another round.
    for (;;) {
        CatalogContents mine;
        quint64 edits;
        bool unsaved;
        NewerByItem newer = mineIsNewer;
        {
            const std::lock_guard lock(d.mutex);
            mine = d.now;
            edits = d.edits;
            unsaved = d.edits != d.savedEdits;
            // Normally the edits made here win. The dates decide if saving is late or the last
            // edit is over 120 seconds old: with an edit at 1000, that's from 1121 on, not yet at
            // 1120. A save that was started here is exempt from this.
            if ((areLate || d.editTimes.last < time - longestPause) && fresh.saveMark != d.startedSave)
                newer = newerByDate(fresh.contents.block, fresh.file, d.editTimes);
        }
        adopt(mine, &fresh.contents);
        lost = {};
        // `stored` is the common base that shows which side has changed a value. Without unsaved
        // edits, the file's contents are taken as they are.
        CatalogContents merged =
            unsaved ? mergeCatalogs(d.stored.contents, mine, fresh.contents, &lost, newer) : fresh.contents;

        const std::lock_guard lock(d.mutex);
        if (d.edits != edits) // somebody has edited the catalog in the meantime
            continue;
        // If a second update comes before the first is told, the older contents stay, because
        // windows still show those.
        if (shown && !d.toldContents)
            d.toldContents = std::move(d.now);
        d.now = std::move(merged);
        d.stored = std::move(fresh);
        // The times are kept by item ID and would now belong to other items.
        if (hasNewIDs)
            d.editTimes.items.clear();
        d.untoldUpdates += shown != nullptr;
        // Reading without the items doesn't prove that they are intact, so the damage stays noted
        // until they are loaded.
        if (d.now.itemsLoaded)
            d.damagedFile.reset();
        d.children.reset();
        break;
    }
    // The mutex is unlocked again here. refresh() needs that, because it locks the list first and
    // then the catalog.
    reportLostEdits(catalog, lost);
    CatalogList::singleton().refresh(catalog.id());
    if (changed)
        announce(Notify::CatalogDataChanged, dbGetCatalogToken(catalog.id()));
    // Another computer has updated the catalog. An older version gives all items new IDs, so those that
    // windows remember may belong to others. Tell them later, because a window may be loading the catalog now.
    if (changed && isUpdated) {
        // The order matters: the old contents stay available to beforeUntoldUpdate() during the
        // first announcement, and the update counts as untold until the second one is made. Until
        // then, blocks can't be replaced. The captured reference keeps the catalog alive.
        const auto tell = [shown, token = dbGetCatalogToken(catalog.id())] {
            if (shown) {
                announce(Notify::CatalogUpdatedElsewhere, token);
                const std::lock_guard lock(of(*shown).mutex);
                of(*shown).toldContents.reset();
            }
            announce(Notify::CatalogUpdated, token);
            if (shown)
                --of(*shown).untoldUpdates;
        };
        RunLoop::after(0, QCoreApplication::instance(), tell, RunLoop::During::Always);
    }
}

bool CatalogStorage::hasUntoldUpdate(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    return catalog && of(*catalog).untoldUpdates > 0;
}

// Returns the contents that windows still know. Empty if no update is pending or the old contents
// have already been dropped.
std::optional<CatalogSnapshot> CatalogStorage::beforeUntoldUpdate(const CatalogRef &catalog)
{
    if (!catalog || of(*catalog).untoldUpdates == 0)
        return std::nullopt;
    const std::lock_guard lock(of(*catalog).mutex);
    const std::optional<CatalogContents> &told = of(*catalog).toldContents;
    return told ? std::optional(CatalogSnapshot(catalog, *told)) : std::nullopt;
}

void CatalogStorage::reportLostEdits(const Catalog &catalog, const LostEdits &lost)
{
    for (const QString &edit : lost.log)
        TavForceLog(formatText("'%@' has changed meanwhile; %@", {catalog.name(), edit}));
    if (!lost.replaced.isEmpty())
        RunLoop::onMain(
            [replaced = lost.replaced] {
                Notifications::center().post(Notify::TextsReplacedInMerge, replaced);
            },
            false);
    if (lost.texts.isEmpty())
        return;
    // The catalog's name is the first line, followed by one line or more for each lost text.
    const QString texts = catalog.name() + '\n' + lost.texts.join('\n');
    RunLoop::onMain([texts] { Notifications::center().post(Notify::TextsLost, texts); }, false);
}

void CatalogStorage::reportUnsavedEdits(const Catalog &catalog)
{
    if (!catalog.needsSave())
        return;
    TavForceLog(formatText("deleted with unsaved changes: %@", {catalog.name()}));
    const Catalog::Private &d = of(catalog);
    CatalogContents saved, now;
    {
        // Both are copied under one lock so that they match; the comparison then runs without it.
        const std::lock_guard lock(d.mutex);
        saved = d.stored.contents;
        now = d.now;
    }
    reportLostEdits(catalog, editsOfDeletedCatalog(saved, now));
}

bool CatalogStorage::isSameAs(const Catalog &catalog, const CatalogContents &found)
{
    const Catalog::Private &d = of(catalog);
    const std::lock_guard lock(d.mutex);
    // A catalog that was never saved has no stored contents, so its current ones are compared.
    return isSameCatalog(d.stored.exists() ? d.stored.contents : d.now, found);
}

// With `wait` off, this returns ETIMEDOUT at once if somebody else is working with the file. An
// unchanged file isn't read again and gives Ok.
int CatalogStorage::reload(Catalog &catalog, bool wait)
{
    Catalog::Private &d = of(catalog);
    const auto read = [&]() -> int {
        const FileLock work = wait ? lockFile(catalog) : FileLock(d.fileWork, std::try_to_lock);
        if (!work)
            return ETIMEDOUT;
        const QString path = catalog.path();
        if (path.isNull())
            return Result::NoStorage;
        if (!d.stored.exists() || isAsStored(path, d.stored))
            return Result::Ok;
        StoredCatalog fresh;
        // The items are read only if they are in memory now; otherwise the new header and fields
        // are enough.
        if (const int error = readSettledCatalog(path, catalog.isLoaded(), &fresh))
            return error;
        if (!isSameCatalog(fresh.contents, d.stored.contents))
            return Result::FileNotFound;
        lsReloadTamblorCatalog(catalog, std::move(fresh));
        return Result::Ok;
    };
    return readOnceSaved(catalog.path(), read);
}

void CatalogStorage::reloadInBackground(const CatalogRef &catalog)
{
    static QThreadPool *const loader = [] {
        auto *pool = new QThreadPool; // never deleted, so that quitting doesn't wait for it
        pool->setMaxThreadCount(1); // if a share hangs, only this thread hangs
        return pool;
    }();
    // Doesn't wait for the lock, so one busy catalog can't hold up the others on this single
    // thread. The copied reference keeps the catalog alive until its turn.
    loader->start([catalog] { reload(*catalog, false); });
}

// Reads all but the items. The caller must add the catalog to the list. If `id` is 0, it gets the
// next free one, but only after reading has succeeded.
int CatalogStorage::open(const QString &path, quint32 folder, CatalogRef *catalog, quint32 id)
{
    StoredCatalog stored;
    if (const int error = readOnceSaved(path, [&] { return readSettledCatalog(path, false, &stored); }))
        return error;
    dbmemCatBlock &block = stored.contents.block;
    CatalogFields &fields = stored.contents.fields;
    block.mCatID = id ? id : CatalogList::singleton().takeNextID();
    block.mCatFolderID = folder;
    const QString fileName = path.sliced(path.lastIndexOf('/') + 1);
    fields.insert(CatalogField::FileName, fileName.toUtf8());
    // A catalog without a name gets that of its file, in the catalog's own encoding. Latin-1 is
    // used if Mac Roman lacks a character.
    if (fields.value(CatalogField::Name).isEmpty()) {
        const bool utf8 = block.mMoreFlags & CatalogFlag::Utf8;
        fields.insert(CatalogField::Name,
            utf8 ? fileName.toUtf8() : toMacRoman(fileName).value_or(fileName.toLatin1()));
    }

    // If there is this much data after the catalog's end, it's a leftover that wastes disk space. The next
    // save removes it.
    constexpr quint64 longestLeftover = 20'971'520;
    // If the catalog ends at 100,000,000, a file of 120,971,520 bytes is left alone, and one more
    // byte marks it for cleaning up.
    if (stored.file.size > stored.header.fileSize() + longestLeftover)
        stored.repaired = true;

    *catalog = std::make_shared<Catalog>(block, fields);
    // `block` and `fields` refer to parts of `stored`, so move it only after the catalog has
    // copied them.
    of(**catalog).stored = std::move(stored);
    return Result::Ok;
}

// Makes a catalog from remembered values without touching the file. If the file's state differs
// from `file`, the next reload() reads it.
CatalogRef CatalogStorage::restore(
    const CatalogHeader &header, const CatalogFields &fields, const platform::FileId &file)
{
    auto catalog = std::make_shared<Catalog>(header.block, fields);
    StoredCatalog &stored = of(*catalog).stored;
    stored.file = file;
    stored.header = header;
    stored.contents.block = header.block;
    stored.contents.fields = fields;
    return catalog;
}

CatalogHeader CatalogStorage::header(const Catalog &catalog)
{
    const std::lock_guard lock(of(catalog).mutex);
    return of(catalog).stored.header;
}

QByteArray CatalogStorage::saveMark(const Catalog &catalog)
{
    const std::lock_guard lock(of(catalog).mutex);
    return of(catalog).stored.saveMark;
}

// Returns the size of the freed items, or 0 if they have to stay: because of work with the file, a
// failed save, a user of the items or a new edit.
quint64 CatalogStorage::unload(Catalog &catalog)
{
    Catalog::Private &d = of(catalog);
    // Whoever is reading or writing the file needs the items, and may be waiting for memory, too.
    const std::unique_lock work(d.fileWork, std::try_to_lock);
    if (!work || (catalog.needsSave() && save(catalog) != 0))
        return 0;
    const quint64 size = MemoryBudget::memoryOf(catalog);
    ItemData now, stored; // freed after unlocking
    const std::lock_guard lock(d.mutex);
    const bool used = std::any_of(std::begin(d.uses), std::end(d.uses), [](int count) { return count > 0; });
    // Checked again under the mutex, because somebody may have edited the catalog since it was
    // saved above.
    if (used || d.edits != d.savedEdits)
        return 0;
    // Both copies must go, because items that they share stay in memory as long as one of them is
    // left. The block and fields remain.
    std::swap(now, d.now.data);
    std::swap(stored, d.stored.contents.data);
    d.now.itemsLoaded = d.stored.contents.itemsLoaded = false;
    d.children.reset();
    return size;
}
