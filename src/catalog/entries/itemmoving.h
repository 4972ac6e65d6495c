#pragma once

#include "core/base/results.h"

#include <QString>

struct Alert;

// Moving a file or folder to another folder of its catalog (0: the top), on disk and in the catalog.

// What can be told without the disk: the catalog takes edits, neither lies in an archive, and the folder is
// another one than the item's own and not inside it.
bool canMoveItem(quint32 catalog, quint32 item, quint32 folder);
// Takes away what is replaced; `entry` is noID when the catalog doesn't list it.
using TrashReplaced = Result (*)(const QString &path, quint32 catalog, quint32 entry);
// Asks for the medium and before it replaces something, on the main thread. `why` gets the words for a
// failure, for the caller to show; none after Result::Cancelled, or Result::BadParameter for what
// canMoveItem() refuses.
Result moveItemWithFile(quint32 catalog, quint32 item, quint32 folder, bool withSidecars,
    Alert *why = nullptr, TrashReplaced trash = nullptr);

bool mayReplace(const QString &name); // asks people
