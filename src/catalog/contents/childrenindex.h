#pragma once

#include "core/stores/dynarray.h"

#include <span>
#include <vector>

// The contents of every folder in a catalog. Items in damaged files can have parents that don't exist or that
// contain each other. Items that can't be reached from the top are shown there, so people still find them,
// and every walk up or down the tree ends.
class ChildrenIndex {
public:
    explicit ChildrenIndex(const dynArray &items); // `items` contains ItemRecords.

    // Sorted by ID, and valid as long as the index exists.
    std::span<const quint32> children(quint32 folder) const; // 0 is the top
    // Returns the folder in which the item is shown. `recordedParent` is the parent in its record.
    quint32 parent(quint32 item, quint32 recordedParent) const;

private:
    struct Folder {
        quint32 id;
        quint32 first; // index of its first child
    };

    void sortIntoFolders(const dynArray &items, const std::vector<quint32> &parents);

    std::vector<quint32> m_children; // sorted by folder
    std::vector<Folder> m_folders; // sorted by ID, with an extra entry at the end
    std::vector<quint32> m_strays; // items that are shown at the top, although their records say otherwise
};
