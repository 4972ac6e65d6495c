#pragma once

#include "catalog/versions/thumbnails.h"

#include <memory>
#include <vector>

// Tells which file was which, after a catalog was made again from its volume. Meanwhile, people may have
// renamed, moved, exchanged and edited files and folders, or put new photos where others were.
//   - Folders are recognized by the files in them (FolderMatches).
//   - If files have numbers on the disk, these tell which one was edited and renamed, and which of several
//     that look the same is which.
//   - Otherwise, an unchanged file in its old place is the same one.
//   - If it isn't there, it's the one that is most like it: in size and dates, in its picture, in its name
//     (FileMatches).
//   - If that isn't clear, it's the one in its old place, unless that must be another one.
//   - A file that has nothing else in common with the old ones is the only missing one with its comment.
class MovedItems {
public:
    // Only compares the sizes of thumbnails.
    MovedItems(const ItemData &before, const ItemData &now);
    // `updated` is when the catalog was updated the time before.
    MovedItems(const ItemData &before, const Thumbnails &thumbnailsBefore, const ItemData &now,
        const Thumbnails &thumbnailsNow, MacSeconds updated);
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
    std::unique_ptr<Comparison> m_comparison;
};
