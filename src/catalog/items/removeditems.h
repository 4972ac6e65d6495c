#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/contents/updatemark.h"
#include "catalog/items/remembereditems.h"

#include <functional>
#include <memory>
#include <vector>

// Files and folders that people have removed from one catalog, with all their values and contents, so that
// they can be restored. Their thumbnails are stored in a temporary file. Main thread.
class RemovedItems {
public:
    // Create this before you remove the items. Copying many thumbnails takes long, and this handles events in
    // the meantime.
    RemovedItems(quint32 catalog, const std::vector<quint32> &items);

    // Restores all items in one edit and one save, and puts them back in their albums. If an update has found
    // an item again, it only gets the values it's missing. An item isn't restored if its folder is gone or
    // its name is taken. `back` receives the restored items, but not those inside restored folders.
    Result bringBack(ItemList *back) const;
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

    const quint32 m_catalog;
    UpdateMark m_mark; // as long as this is the same, the catalog's file still has the thumbnails
    dynArray m_items; // of ItemRecord
    flexDynArray m_fields; // with texts in UTF-8
    std::vector<Outermost> m_outermost;
    RememberedItems m_folders;
    std::shared_ptr<Blocks> m_blocks; // null if there are no thumbnails
    std::function<void()> m_putIntoAlbums;
};
