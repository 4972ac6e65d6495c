#pragma once

#include "catalog/items/itemref.h"

#include <QString>
#include <functional>
#include <optional>

// Commands on catalogs and the folders that contain them. They tell people about errors. Main thread.

// The catalog folder that the item is, or that contains it if it's a catalog. Null means the database folder.
std::optional<quint32> catalogFolderFor(const ItemRef &item);

// Next to or in the selected item if there is one, or else at the top.
ItemRef newCatalogFolder(const ItemList &selection);
// Copies the file in the background. If it's a copy of a catalog in the library, people decide whether it
// replaces that one. `show` gets the catalog, even if it was already there, unless people no longer wait for
// it.
void addCatalogFile(const QString &path, quint32 folder, std::function<void(const ItemRef &)> show);

// Also updates catalogs in the folders, and the catalogs that contain the items.
void updateCatalogs(const ItemList &items);
void updateFolders(const ItemList &folders); // updates folders in catalogs, or whole catalogs
QString ejectableVolume(const VextalItem &item); // null if it isn't mounted or can't be ejected

// Creates a folder on disk and in the catalog. `location` is a catalog or one of its folders. A "/" in the
// name creates folders inside folders.
void askForNewFolder(const ItemRef &location);
bool createFolder(const QString &name, const VextalItem &location);
