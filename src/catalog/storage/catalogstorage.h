#pragma once

#include "catalog/fileformat/catalogfile.h"
#include "catalog/fileformat/sidefile.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"

// Catalog files: read into the list, loaded, saved without ever leaving half a file, unloaded when the
// loaded catalogs outgrow half of the computer's memory.
bool lsIsValidCatalogFile(const QString &path);
int lsReadPossibleCatalogFile(const QString &path, quint32 folder, quint32 *id);
int lsReadTamblorHeader(const QString &path, quint32 folder, quint32 *id);
int lsLoadCatData(quint32 id);
void lsSetupMemoryQuota();
quint64 lsGetCatalogMemorySize(quint32 id);
void lsMemoryQuotaCatalogLoaded(quint32 id); // its items did not come from the file: others make room
void lsCleanUpMemory(quint64 bytesWanted); // 0 = everything that nobody uses
bool lsCatalogNeedsSave(quint32 id);
Result lsSaveOneCatalog(quint32 id); // Result::Busy: another computer is saving it, try again later
Result lsSaveCatalogs(); // all that need it; the first failure is answered when the rest has been saved
// Takes in what somebody else has changed in the file; what is unsaved here stays.
int lsRealodCatalogIfNeeded(quint32 id);

enum class CatalogUse { Show, Find, Update };
struct StoredCatalog;

// Where catalogs and their files meet. Results are those of core/base/results.h; any thread may call.
class CatalogStorage {
public:
    // Items and blocks of a new catalog that stands in the list. It is written under the name and in the
    // folder it has there; when something has that name, it gets the next free one. After a failure it can be
    // used all the same, and every save tries anew.
    static Result saveNew(
        const CatalogRef &catalog, const ItemData &data, std::unique_ptr<BLOBWriterRef> blocks);
    // Puts other contents and blocks in the place of the old, or leaves everything as it was. `keep` chooses
    // what stays, when nobody else can change the file any more, or refuses. After a failure `contents` can
    // be offered again.
    using KeepValues = std::function<Result(const CatalogContents &old, CatalogContents &fresh)>;
    static Result replace(const CatalogRef &catalog, const NewCatalog &contents, const KeepValues &keep = {});
    // A block of the same length or a shorter one, which is filled up with zeros.
    static Result dbBlockIndexReplaceBlockData(
        const CatalogRef &catalog, quint32 item, quint32 type, QByteArray bytes);
    // Null when there is none.
    static int dbBlockIndexReadBlock(
        const CatalogRef &catalog, quint32 item, quint32 type, QByteArray *bytes);

    static int lsLoadTamblorData(Catalog &catalog, ItemData *data);
    static Result save(Catalog &catalog);
    // On a thread of its own; `done` is called on the main thread.
    static void saveInBackground(const CatalogRef &catalog, std::function<void(int result)> done);
    // True once after each pause in the edits, unless saving this catalog takes so long that people may
    // notice.
    static bool isQuickSaveDue(Catalog &catalog);
    // Takes in what others have changed in the file. Whoever shows the catalog is told. Without waiting:
    // Result::Busy while the file is being read or written here.
    static int reload(Catalog &catalog, bool wait = true);
    // On a thread of its own, for people who are about to edit it: they should see the latest.
    static void reloadInBackground(const CatalogRef &catalog);
    // A catalog that people may write to again is no longer locked: its file's date does not tell of that.
    static void followRights(Catalog &catalog);
    // Waits for a running save. Nothing here touches the file while the answer lives.
    using FileLock = std::unique_lock<std::recursive_mutex>;
    static FileLock lockFile(const Catalog &catalog);
    // Answers the bytes that got free: 0 while the items are in use or cannot be saved.
    static quint64 unload(Catalog &catalog);

    // A file found in the database folder. The catalog is not in the list yet; without an ID it takes the
    // next one.
    static int open(const QString &path, quint32 folder, CatalogRef *catalog, quint32 id = 0);
    // The same for any file, most of which are no catalogs.
    static int openPossible(const QString &path, const platform::FileId &file, quint32 folder,
        CatalogRef *catalog, quint32 id = 0);
    // A catalog that an earlier run knew, and its file as it was then: if that is still the same to the
    // last nanosecond, nothing is read again.
    static CatalogRef restore(
        const CatalogHeader &header, const CatalogFields &fields, const platform::FileId &file);
    // Whether a file holds this catalog. A UUID that was given here and is not saved yet does not count.
    static bool isSameAs(const Catalog &catalog, const CatalogContents &found);
    static void logLostEdits(const Catalog &catalog, const QStringList &lost);
    static CatalogHeader header(const Catalog &catalog); // of the file as it was last read or saved

private:
    friend class CatalogInUse;
    friend bool lsCatalogIsBusy(quint32 id, CatalogUse use);
    static Catalog::Private &of(const Catalog &catalog) { return *catalog.d; }

    static void lsReloadTamblorCatalog(Catalog &catalog, StoredCatalog fresh);
    static int catchUp(Catalog &catalog, const QString &path);
    static int write(Catalog &catalog, const QString &path);
    static void finish(Catalog &catalog, StoredCatalog &&written, quint64 edits);
    static void finishReplacing(Catalog &catalog, const CatalogContents &before, StoredCatalog &&written);
    static bool findFreeName(Catalog &catalog, const QString &path, const QString &name);
    static void setStatus(Catalog &catalog, CatalogStatus status);
    static std::shared_ptr<BLOBWriterRef> newBlocks(const Catalog &catalog);
    static int changeBlock(Catalog &catalog, SideFile &side, const SaveJournal::Piece &piece);
};

// While it lives, nobody reads or writes the file of a catalog, here or on another computer: for renaming,
// moving and removing it. Waits for a running save.
class CatalogFileHold {
public:
    explicit CatalogFileHold(const CatalogRef &catalog);
    CatalogFileHold(const CatalogFileHold &) = delete;

    // Result::Busy while another computer saves it, Result::FileNotFound when its file holds another one now.
    int result() const { return m_result; }

private:
    CatalogRef m_catalog;
    CatalogStorage::FileLock m_lock; // outlives the side file, or the next save here would find it taken
    SideFile m_side;
    int m_result;
};

// Keeps the items of a catalog in memory while it lives.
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
