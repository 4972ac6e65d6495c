#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>

namespace platform {
struct Application;
}

// Opens the files of items and shows them on the desktop. Main thread.

// These tell people about errors.
namespace VXWorkspace {
bool canOpen(const VextalItem &item); // true for files and packages
void revealVXItemInFinder(const VextalItem &item);
void openFiles(const ItemList &items); // opens each with its own application; asks first if there are many
void openFiles(const ItemList &items, const platform::Application &application);
void openFilesWithSelectApp(const ItemList &items);
}

// A text that says which disk or folder of a catalog is missing; null while its files can be reached.
QString whyOffline(quint32 catalog);
