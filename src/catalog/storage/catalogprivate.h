#pragma once

#include "catalog/contents/childrenindex.h"
#include "catalog/contents/edittimes.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/records/valuemerge.h"
#include "catalog/storage/catalog.h"
#include "catalog/storage/savededits.h"

#include <QDeadlineTimer>
#include <atomic>

struct KeptEdits;

struct Catalog::Private {
    mutable std::mutex mutex;
    CatalogContents now;
    quint64 edits = 0; // number of edits made so far
    quint64 savedEdits = 0; // how many of them are in the file
    EditTimes editTimes;
    platform::FileId editedDatabase; // the database folder when the first of the unsaved edits was made
    // Runs out some time after the first edit that isn't saved. isQuickSaveDue() clears it.
    std::optional<QDeadlineTimer> saveSoon;
    std::shared_ptr<const ChildrenIndex> children;

    // Locked while the file is read, written or moved. Lock it before `mutex`. `stored` changes only while
    // both are locked, so either one is enough to read it.
    std::recursive_mutex fileWork;
    StoredCatalog stored;
    SavedEdits editsInFile;
    // The saveMark of the latest save that was started here. If the server hangs, the file may have it
    // although we never hear that the save was finished.
    QByteArray startedSave;
    // What that save was to write, but only as long as the catalog is new.
    std::optional<CatalogContents> firstContents;
    std::optional<platform::FileId> damagedFile; // the file's state in which its items couldn't be read
    std::shared_ptr<BLOBWriterRef> newBlocks; // until a save writes them to the file
    std::atomic<qint64> savingTook = 0; // duration of the last save in milliseconds
    // From this time on, the unsaved edits are late, because saving has failed or the disk doesn't respond.
    // In seconds since 1970; 0 after a save that worked.
    std::atomic<qint64> lateSince = 0;
    std::atomic<bool> changesInPlace = false; // one of our own saves is changing the file in place
    // The number of updates by others that were loaded, but that windows haven't been told about. Until then,
    // the IDs that people have selected there may belong to other files, so edits are refused
    // (Result::UpdateOvertaken).
    std::atomic<int> untoldUpdates = 0;
    std::optional<CatalogContents> toldContents; // from before these updates; its items may not be loaded

    // Files on this computer that contain edits until they are saved; see CatalogStorage::keepEdits().
    // `edits` is the number of edits that must be saved before the file can go.
    struct KeptFile {
        QString path;
        quint64 edits;
    };
    std::vector<KeptFile> keptEdits;

    std::atomic<int> uses[3] = {}; // indexed by CatalogUse

    bool isDamaged() const { return damagedFile && isSameState(*damagedFile, stored.file); }
    bool isWritable() const { return now.block.mCatalogStatus == CatalogStatus::Writable && !isDamaged(); }
    bool isSavingLate(qint64 time) const;
    void noteEditTimes(const CatalogContents &before);
    int apply(const std::function<int(Catalog::Edit &)> &change);
};

// Keeps values that aren't in the file, or that are wrong there after it was renamed.
void adopt(const CatalogContents &known, CatalogContents *fresh);
// What CatalogStorage::keepEdits() has last kept of the catalog with this file, and where.
std::optional<KeptEdits> lastKeptOf(const QString &catalogFile, QString *path);
// Whose texts count if our edits had to wait, and others have saved the catalog meanwhile.
NewerByItem newerByDate(
    const dbmemCatBlock &theirs, const platform::FileId &file, const EditTimes &editTimes);
