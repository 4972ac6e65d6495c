#pragma once

#include "catalog/items/itemref.h"

#include <QString>
#include <functional>
#include <optional>

// Commands on catalogues and the folders that hold them. They tell people what goes wrong. Main thread.

// The catalogue folder that an item stands for or, being a catalogue, lies in; null is the database folder.
std::optional<quint32> catalogFolderFor(const ItemRef &item);

ItemRef newCatalogFolder(const ItemList &selection); // beside or in the one selected item, else at the top
// Copies in the background, and asks before it replaces. `done` gets the catalogue, also one that was there.
void addCatalogFile(const QString &path, quint32 folder, std::function<void(const ItemRef &)> done);

void updateCatalogs(const ItemList &items); // also those in folders, and those that the items lie in
void updateFolders(const ItemList &folders); // of catalogues, and whole ones
QString ejectableVolume(const VextalItem &item); // null: not mounted, or fixed

// On disk and in the catalogue, inside a catalogue or one of its folders. A "/" makes folders in folders.
void askForNewFolder(const ItemRef &location);
bool createFolder(const QString &name, const VextalItem &location);
