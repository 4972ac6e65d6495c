#pragma once

#include "catalog/items/itemref.h"

#include <QHash>

// Tells whether items of several catalogs stand for the same file. Use it only during a command, because it
// remembers the folders. Any thread, but only one at a time.
class FilePlaces {
public:
    // The same for all items in a folder, whatever links lead there. In archives and on disks that aren't
    // connected, each catalog has folders of its own.
    QString folderOf(const VextalItem &item);
    // The same for all items that stand for a file. But a link and its target are two files, and so are hard
    // links.
    QString of(const VextalItem &item);

private:
    QHash<std::pair<quint32, quint32>, QString> m_folders; // by catalog and item
};
