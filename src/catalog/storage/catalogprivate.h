#pragma once

#include "catalog/contents/childrenindex.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/storage/catalog.h"
#include "catalog/storage/savededits.h"

#include <QDeadlineTimer>
#include <atomic>

struct Catalog::Private {
    mutable std::mutex mutex;
    CatalogContents now;
    quint64 edits = 0; // made so far
    quint64 savedEdits = 0; // how many of them the file has
    std::optional<QDeadlineTimer> pause; // after the last edit, until isQuickSaveDue() has told of its end
    std::shared_ptr<const ChildrenIndex> children;

    // Held while the file is read, written or moved, and taken before `mutex`. `stored` changes only under
    // both, so either is enough to read it.
    std::recursive_mutex fileWork;
    StoredCatalog stored;
    SavedEdits editsInFile;
    std::optional<platform::FileId> damagedFile; // in this state its items could not be read
    std::shared_ptr<BLOBWriterRef> newBlocks; // until a save has taken them into the file
    std::atomic<qint64> savingTook = 0; // the last time, in milliseconds
    std::atomic<bool> changesInPlace = false; // by a save of our own
    // Updates by others that were taken in, but of which windows have not heard yet. The items that people
    // have chosen there are other files now, so until then nothing is edited (Result::UpdateOvertaken).
    std::atomic<int> untoldUpdates = 0;

    std::atomic<int> uses[3] = {}; // by CatalogUse

    bool isDamaged() const { return damagedFile && isSameState(*damagedFile, stored.file); }
    bool isWritable() const { return now.block.mCatalogStatus == CatalogStatus::Writable && !isDamaged(); }
    int apply(const std::function<int(Catalog::Edit &)> &change);
};
