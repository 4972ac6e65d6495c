#pragma once

#include "catalog/storage/token.h"
#include "core/base/results.h"

#include <QHash>
#include <QString>
#include <memory>
#include <utility>
#include <vector>

class ItemReader;
class NamesInFolder;

// False for items inside archives, for example. Their names can be changed only in the catalog.
bool canRenameFileOf(const ItemReader &item);

// Each name can be taken only once in a folder. While an object of this class exists, checking that doesn't
// read the names of the whole folder for each item. Main thread.
class ManyRenames {
public:
    // If several catalogs list a file, `sameFile` has all of its items for each of them. When one is renamed
    // with the file, the others get its new name, too.
    explicit ManyRenames(const QHash<pmrToken, QList<pmrToken>> &sameFile);
    ~ManyRenames();
    ManyRenames(const ManyRenames &) = delete;

private:
    std::unique_ptr<NamesInFolder> m_names;
};

// Call this if somebody else has renamed the item's file. Sets the name in the catalog and the name on disk.
// Doesn't post a notification.
Result dbCatItemFileWasRenamed(quint32 catalog, quint32 item, const QString &name);
// The same for many items in one edit, with a notification for each. If people gave an item its own name in
// the catalog, it keeps that name. `names` must be UTF-8 in their stored form.
Result dbCatItemFilesWereRenamed(quint32 catalog, const std::vector<std::pair<quint32, QByteArray>> &names);
