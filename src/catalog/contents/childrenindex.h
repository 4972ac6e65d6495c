#pragma once

#include "core/stores/dynarray.h"

#include <span>
#include <vector>

// Who lies in which folder, worked out once from the top of a catalog. Stored files may hold items whose
// parents are gone or contain each other: what is not reached from the top is shown there, so nobody misses
// it, and every walk up or down ends.
class ChildrenIndex {
public:
    explicit ChildrenIndex(const dynArray &items); // ItemRecord

    // Item IDs in ascending order; holds while the index lives.
    std::span<const quint32> children(quint32 folder) const; // 0: the top
    qint64 position(quint32 folder, quint32 item) const; // -1: not there
    // The folder in which the item is shown, given the parent that its record names.
    quint32 parent(quint32 item, quint32 recordedParent) const;

private:
    struct Folder {
        quint32 id;
        quint32 first; // of its children
    };

    void sortIntoFolders(const dynArray &items, const std::vector<quint32> &parents);

    std::vector<quint32> m_children; // folder by folder
    std::vector<Folder> m_folders; // in the order of IDs, and one behind the last
    std::vector<quint32> m_strays; // shown at the top against their record
};
