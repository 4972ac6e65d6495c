#pragma once

#include "catalog/versions/thumbnails.h"

#include <memory>
#include <vector>

// Tells which file was which, after a catalog was made again from its volume. Meanwhile, people may have
// renamed, moved, exchanged and edited files and folders, or put new ones where others were. The first of
// these principles that applies decides:
//   - Folders are known by their numbers on the disk, or else by the files in them (FolderMatches).
//   - An unchanged file is the same one, wherever it is. Among equals, its number tells.
//   - What is certainly another file isn't the old one, even under its name (FileMatches::areDifferent()).
//   - Edited files are known by what survives an edit, and the most alike find each other first
//   (FileMatches).
//   - A file that has taken the name of one that is elsewhere now is new, unless that one is called like a
//     backup (core/files/backupnames.h).
//   - Otherwise, the name decides: in the old place or, for a text that is missing there, in another one.
//   - What is still equally likely is unclear.
class MovedItems {
public:
    // `updated` is when the catalog was updated the time before. If the update has let items keep their IDs,
    // those below `firstNewID` tell which is which, and both versions are compared only if one is missing.
    MovedItems(const ItemData &before, const Thumbnails &thumbnailsBefore, const ItemData &now,
        const Thumbnails &thumbnailsNow, MacSeconds updated, quint32 firstNewID = 0);
    // Only compares the sizes of thumbnails.
    MovedItems(const ItemData &before, const ItemData &now, quint32 firstNewID = 0);
    MovedItems(MovedItems &&) noexcept;
    ~MovedItems();

    // Returns the item's current ID, or 0 if it's gone. If a program has edited a file and kept the original
    // under another name, this is the edited one.
    quint32 find(quint32 item);
    std::vector<quint32> findAll(quint32 item); // also returns the original
    // Whether the item isn't found because several files that look the same were renamed.
    bool isUnclear(quint32 item);
    // Returns what the current item used to be, or 0 if it's new. `likely` is what it seems to be, if you
    // know that. It counts if nothing speaks against it.
    quint32 formerly(quint32 item, quint32 likely = 0);

private:
    class Comparison;
    Comparison &compared();

    const ItemData m_before, m_now;
    const Thumbnails m_thumbnailsBefore, m_thumbnailsNow;
    const MacSeconds m_updated;
    const quint32 m_firstNewID;
    std::unique_ptr<Comparison> m_comparison; // once it's needed, because it takes long
};
