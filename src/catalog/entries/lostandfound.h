#pragma once

#include "catalog/database/sharedfile.h"
#include "catalog/entries/lostitem.h"

// Keeps what people wrote about files and folders that are gone from their disk, and their places in albums.
// If an update finds one of them again, it gets these back. Nobody is asked, because there is nothing to
// guess: a file must be on the same disk, with the same size and dates, and have its old number there or its
// old path in the catalog. If it's in another catalog now, and its number isn't known, it must be new there
// and, if the disk has no creation dates, have its old name. A folder must have its old number, or else its
// old path and creation date or, if the disk doesn't know that, one of its old files. The sidecars that a
// file has left behind follow it.
//
// The items are kept for a year, in a file that all computers share. It isn't part of any catalog, so
// searches don't find the texts, and nobody gives them away with a catalog. Main thread.
class LostAndFound {
public:
    static LostAndFound &singleton();

    // Call this before items leave the catalog because their files are gone, but not if people only remove
    // them from the catalog. Skips items that people wouldn't miss. After an error, they are kept only until
    // people quit, so updates must leave the items in the catalog, and call giveBack(). Another computer may
    // be saving the file; waiting for it handles events.
    // `heirs` have the texts of files that may be in another catalog, by the IDs of those; see
    // ValuedItems::replacedIn(). If it turns out to have such a file, that gets its texts back.
    // `movedFolders` tells where the folders of these items are now, because their sidecars may still be
    // there.
    Result keep(quint32 catalog, const std::vector<quint32> &items, const QHash<quint32, quint32> &heirs = {},
        const QHash<quint32, QString> &movedFolders = {});
    // Call this after an update, and after people have brought items back. Texts that people have written
    // since aren't replaced. Items before `firstNew` were already in the catalog; 0 if it wasn't updated.
    void giveBack(quint32 catalog, quint32 firstNew = 0);

private:
    LostAndFound();
    using Items = std::vector<LostItem>;
    Result replace(const Items &old, const Items &lost);
    Result forget(const Items &found);
    Result saveUnsaved();
    SharedFile::Take take();

    SharedFile m_file{"Lost and Found", quint64(1) << 30};
    Items m_items;
    Items m_unsaved; // while the database's server is away, or its folder is full
};
