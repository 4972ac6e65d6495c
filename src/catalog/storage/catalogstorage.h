#pragma once

#include "catalog/fileformat/catalogfile.h"
#include "catalog/fileformat/sidefile.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// Reads, loads and saves catalog files. A crash never leaves half a file. If the loaded catalogs need more
// than half of the computer's memory, some are unloaded.
bool lsIsValidCatalogFile(const QString &path);
int lsReadPossibleCatalogFile(const QString &path, quint32 folder, quint32 *id);
int lsReadTamblorHeader(const QString &path, quint32 folder, quint32 *id);
int lsLoadCatData(quint32 id);
void lsSetupMemoryQuota();
quint64 lsGetCatalogMemorySize(quint32 id);
// Call this if the items didn't come from the file. It unloads other catalogs to make room.
void lsMemoryQuotaCatalogLoaded(quint32 id);
void lsCleanUpMemory(quint64 bytesWanted); // 0 unloads everything that isn't in use
bool lsCatalogNeedsSave(quint32 id);
Result lsSaveOneCatalog(quint32 id); // Result::Busy if another computer is saving it: try again later
Result lsSaveCatalogs(); // saves all that need it, then returns the first failure
// Loads what others have changed in the file and keeps our own unsaved changes.
int lsRealodCatalogIfNeeded(quint32 id);

class CatalogSnapshot;
enum class CatalogUse { Show, Find, Update };
struct KeptEdits;
struct LostEdits;
struct StoredCatalog;

// The link between catalogs and their files. All functions return a Result, and any thread may call them.
class CatalogStorage {
public:
    // Saves the items and blocks of a new catalog, which must be in the list already. If its file name is
    // taken, the catalog gets the next free name. The catalog can be used even if this fails; every later
    // save tries again.
    static Result saveNew(
        const CatalogRef &catalog, const ItemData &data, std::unique_ptr<BLOBWriterRef> blocks);
    // Only sets the items and blocks of a new catalog, and leaves saving to the next save.
    static void fill(Catalog &catalog, const ItemData &data, std::unique_ptr<BLOBWriterRef> blocks);
    // Replaces contents and blocks, or leaves everything as it was. Once nobody else can change the file any
    // more, `keep` copies the old values that should stay to the new contents, or returns an error to refuse.
    // After a failure, you can call this again with the same `contents`.
    using KeepValues = std::function<Result(const CatalogContents &old, CatalogContents &fresh)>;
    static Result replace(const CatalogRef &catalog, const NewCatalog &contents, const KeepValues &keep = {});
    // The new block can't be longer than the old one. If it's shorter, it's padded with zeros.
    static Result dbBlockIndexReplaceBlockData(
        const CatalogRef &catalog, quint32 item, quint32 type, QByteArray bytes);
    // `bytes` is null if there is no such block.
    static int dbBlockIndexReadBlock(
        const CatalogRef &catalog, quint32 item, quint32 type, QByteArray *bytes);

    static int lsLoadTamblorData(Catalog &catalog, ItemData *data);
    static Result save(Catalog &catalog);
    // Saves on another thread and calls `done` on the main thread.
    static void saveInBackground(const CatalogRef &catalog, std::function<void(int result)> done);
    // Returns true once, some seconds after the first edit that isn't saved. Always false if saving this
    // catalog takes so long that people would notice.
    static bool isQuickSaveDue(Catalog &catalog);
    // Loads what others have changed in the file and tells the windows that show the catalog. If `wait` is
    // false, it does nothing while this program reads or writes the file.
    static int reload(Catalog &catalog, bool wait = true);
    // Does the same on another thread. For catalogs that people are about to edit, so they see the latest
    // state.
    static void reloadInBackground(const CatalogRef &catalog);
    // Unlocks the catalog if people have got permission to write its file. The file's date doesn't change
    // then.
    static void followRights(Catalog &catalog);
    // Waits for a running save. While the returned lock exists, no code here reads or writes the file. It's
    // empty if the server hangs and this thread never waits for one (platform/files/hangingservers.h).
    using FileLock = std::unique_lock<std::recursive_mutex>;
    static FileLock lockFile(const Catalog &catalog);
    // For leaving a database in which the catalog can't be saved: keeps the unsaved edits in a file on this
    // computer, and what albums call the edited items, or a whole new catalog without its thumbnails, which
    // are on the server. Returns false if that isn't possible. Main thread.
    static bool keepEdits(const Catalog &catalog);
    // For a new catalog that people delete before it was ever saved. Also deletes what was kept of it.
    static void forgetEdits(const Catalog &catalog);
    // Merges what was kept of a catalog that was removed from the list into the copy that replaces it. If
    // that fails, it's tried again when the database is next opened. Main thread.
    static void passKeptEditsOn(const Catalog &replaced);
    // Merges what was kept into the catalogs of the open database and saves them, on another thread. Then it
    // calls `finish` on the main thread with the names of locked catalogs.
    static void mergeKeptEdits(const std::function<void(const QStringList &locked)> &finish);
    // Returns the number of bytes freed: 0 if the items are in use or can't be saved.
    static quint64 unload(Catalog &catalog);

    // Opens a file from the database folder without adding it to the list. If `id` is 0, the catalog gets the
    // next free ID.
    static int open(const QString &path, quint32 folder, CatalogRef *catalog, quint32 id = 0);
    // The same for any file, as most of them aren't catalogs. If another computer is saving the catalog, this
    // returns Result::Busy at once: see unlistedcatalogs.h.
    static int openPossible(const QString &path, const platform::FileId &file, quint32 folder,
        CatalogRef *catalog, quint32 id = 0);
    // Whether openPossible() failed for a file that people know as a catalog.
    static bool isUnreadCatalog(const QString &path, int error);
    // Recreates a catalog from what an earlier run stored about it. The file is read again only if its state
    // differs from `file`, which includes its date in nanoseconds.
    static CatalogRef restore(
        const CatalogHeader &header, const CatalogFields &fields, const platform::FileId &file);
    // Whether a file contains this catalog. Ignores a UUID that was created here and isn't saved yet.
    static bool isSameAs(const Catalog &catalog, const CatalogContents &found);
    // Logs them, and posts Notify::TextsLost if there are texts that people would miss.
    static void reportLostEdits(const Catalog &catalog, const LostEdits &lost);
    // The same for a catalog that was deleted before all edits were saved.
    static void reportUnsavedEdits(const Catalog &catalog);
    // Whether another computer's update was loaded, but windows haven't been told yet. Until then, the IDs of
    // items that people have chosen may belong to others.
    static bool hasUntoldUpdate(quint32 id);
    // The version before that update, to which the IDs in windows belong. Null if there is none. Its items
    // are missing if they had been dropped from memory.
    static std::optional<CatalogSnapshot> beforeUntoldUpdate(const CatalogRef &catalog);
    // From the file when it was last read or saved.
    static CatalogHeader header(const Catalog &catalog);
    static QByteArray saveMark(const Catalog &catalog);

private:
    friend class CatalogInUse;
    friend bool lsCatalogIsBusy(quint32 id, CatalogUse use);
    static Catalog::Private &of(const Catalog &catalog) { return *catalog.d; }

    static void lsReloadTamblorCatalog(Catalog &catalog, StoredCatalog fresh);
    static int catchUp(Catalog &catalog, const QString &path);
    static int write(Catalog &catalog, const QString &path);
    static void finish(Catalog &catalog, StoredCatalog &&written, quint64 edits);
    static void finishReplacing(Catalog &catalog, const CatalogContents &before, StoredCatalog &&written);
    static bool keepEditsFor(const platform::FileId &databaseFile, const Catalog &catalog);
    // People may pull out the disk before everything is saved, and then connect its backup. Call this before
    // the backup gets the edits, so that they also wait here for the disk on which they were made.
    static void keepForOriginal(const Catalog &catalog);
    static void forgetSavedEdits(Catalog::Private &d);
    // Whether this program has kept or merged these edits itself. People may have undone them since.
    static bool hasEditsOf(const Catalog &catalog, const QString &keptFile);
    static bool mergeKeptFile(const QString &path, QStringList *busy, QStringList *locked);
    static Result addKept(const KeptEdits &kept, CatalogRef *catalog);
    static bool findFreeName(Catalog &catalog, const QString &path, const QString &name);
    static void setStatus(Catalog &catalog, CatalogStatus status);
    static std::shared_ptr<BLOBWriterRef> newBlocks(const Catalog &catalog);
    static int changeBlock(Catalog &catalog, SideFile &side, const SaveJournal::Piece &piece);
};

// For renaming, moving and removing the file of a catalog. Waits for a running save. While this object
// exists, nobody else reads or writes the file, not even other computers.
class CatalogFileHold {
public:
    explicit CatalogFileHold(const CatalogRef &catalog);
    CatalogFileHold(const CatalogFileHold &) = delete;

    // Result::Busy if another computer is saving the catalog, Result::FileNotFound if the file now contains a
    // different one, ETIMEDOUT if the server hangs.
    int result() const { return m_result; }

private:
    CatalogRef m_catalog;
    // Must be released after m_side, otherwise our next save would find the side file taken.
    CatalogStorage::FileLock m_lock;
    SideFile m_side;
    int m_result;
};

// Keeps the items of a catalog in memory as long as it exists.
class CatalogInUse {
public:
    CatalogInUse(const CatalogRef &catalog, CatalogUse use);
    ~CatalogInUse();
    CatalogInUse(const CatalogInUse &) = delete;

private:
    CatalogRef m_catalog;
    CatalogUse m_use;
};
bool lsCatalogIsBusy(quint32 id, CatalogUse use);

int dbGetBlock(quint32 catalog, quint32 item, quint32 type, QByteArray *bytes);
int dbPrepareBLOBData(quint32 catalog);
