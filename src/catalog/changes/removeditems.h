#pragma once

#include "catalog/changes/remembereditems.h"
#include "catalog/contents/catalogcontents.h"
#include "catalog/contents/updatemark.h"

#include <functional>
#include <memory>
#include <vector>

// Saves the catalog after items were removed or restored. If it has more items now, all thumbnails in its
// file may have to be moved. So a panel opens if this takes long, and events are handled.
Result saveBehindPanel(Catalog &catalog);

// Files and folders that people have removed from one catalog, with all their values and contents, so that
// they can be restored. Their thumbnails are stored in a temporary file. Main thread.
class RemovedItems {
public:
    // Create this before you remove the items. Copying many thumbnails takes long, and this handles events in
    // the meantime.
    RemovedItems(quint32 catalog, const std::vector<quint32> &items);

    // For restoring only some of the items that people selected. The contents of a folder always come with
    // it.
    RemovedItems only(const std::function<bool(quint32 item)> &isWanted) const;

    // Returns the present ID of each item's folder, or 0 for the top of the catalog. Leaves out items whose
    // folder is gone.
    QHash<quint32, quint32> foldersNow() const;

    struct Restored {
        std::vector<quint32> oldIDs;
        RememberedItems items; // in the same order
        bool haveThumbnails = false; // the catalog's file still has them
    };

    // Restores all items in one edit, and puts them back in their albums and among the search results. If an
    // update has found an item again, it only gets the values it's missing. An item isn't restored if its
    // folder is gone or its name is taken. Call saveRestored() afterward.
    Result bringBack(Restored *restored) const;
    // Saves the catalog and restores the thumbnails. Returns the restored items, but not those inside
    // restored folders. Handles events if it takes long.
    ItemList saveRestored(const Restored &restored) const;
    quint32 catalog() const { return m_catalog; }
    qsizetype count() const { return qsizetype(m_outermost.size()); }
    qint64 memory() const;

private:
    struct Blocks;

    struct Outermost {
        quint32 item;
        qsizetype folder; // in m_folders
    };

    void keepBlocks(const ItemData &data, const QString &catalogFile);
    Result storeBlocks(const Catalog &catalog, const QHash<quint32, quint32> &newIDs) const;

    quint32 m_catalog;
    UpdateMark m_mark; // as long as this is the same, the catalog's file still has the thumbnails
    dynArray m_items; // of ItemRecord
    flexDynArray m_fields; // with texts in UTF-8
    std::vector<Outermost> m_outermost;
    RememberedItems m_folders;
    std::shared_ptr<Blocks> m_blocks; // null if there are no thumbnails
    std::function<void()> m_putIntoLists; // into albums and search results
    quint32 m_removal = 0; // its number in RememberedItems
};
