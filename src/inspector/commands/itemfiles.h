#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>

namespace platform {
struct Application;
}

// The files behind items, on the desktop. Main thread.

// These tell people what goes wrong.
namespace VXWorkspace {
bool canOpen(const VextalItem &item); // a file or a package
void revealVXItemInFinder(const VextalItem &item);
void openFiles(const ItemList &items); // each with its own application; many only after a question
void openFiles(const ItemList &items, const platform::Application &application);
void openFilesWithSelectApp(const ItemList &items);
}

// Tells people which medium or folder of a catalogue is away; null while its files can be reached.
QString whyOffline(quint32 catalog);
