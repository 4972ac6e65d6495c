#pragma once

#include "catalog/contents/catalogcontents.h"
#include "catalog/contents/updatemark.h"
#include "catalog/items/remembereditems.h"

#include <functional>
#include <memory>
#include <vector>

// Files and folders that people remove from one catalog: all that is known of them and of what lies in them,
// so that they can come back. Their thumbnails wait in a temporary file. Main thread.
class RemovedItems {
public:
    // While they are still there. Copying many thumbnails takes long, and events are handled meanwhile.
    RemovedItems(quint32 catalog, const std::vector<quint32> &items);

    // In one edit and one save, also into their albums. An item that an update has found again only gets what
    // it lacks. Where another one has the name, or the folder is gone, an item stays away. `back` gets the
    // outermost ones that are there again.
    Result bringBack(ItemList *back) const;
    qsizetype count() const { return qsizetype(m_outermost.size()); }
    qint64 memory() const;

private:
    struct Blocks;

    void keepBlocks(const ItemData &data, const QString &catalogFile);
    Result storeBlocks(const QHash<quint32, quint32> &newIDs) const;

    const quint32 m_catalog;
    UpdateMark m_mark; // until it changes, the catalog's file still holds the thumbnails
    dynArray m_items; // ItemRecord
    flexDynArray m_fields; // texts in UTF-8
    std::vector<quint32> m_outermost;
    RememberedItems m_folders; // of the outermost
    std::shared_ptr<Blocks> m_blocks; // null: without thumbnails
    std::function<void()> m_putIntoAlbums;
};
