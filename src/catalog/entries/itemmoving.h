#pragma once

#include "core/base/results.h"

#include <QString>

struct Alert;

// Moving a file or folder to another folder of its catalog, on disk and in the catalog. Folder 0 is the top.

// Checks what is possible without looking at the disk: the catalog can be edited, neither the item nor the
// folder is in an archive, and the item isn't moved into itself or to where it is.
bool canMoveItem(quint32 catalog, quint32 item, quint32 folder);
// Removes a file that is going to be replaced. `entry` is noID if the catalog doesn't list it.
using TrashReplaced = Result (*)(const QString &path, quint32 catalog, quint32 entry);
// May ask people to insert the medium or to confirm a replacement. Main thread. After a failure, `why`
// contains the message that the caller should show. It stays empty for Result::Cancelled, and for
// Result::BadParameter, which means that canMoveItem() is false.
Result moveItemWithFile(quint32 catalog, quint32 item, quint32 folder, bool withSidecars,
    Alert *why = nullptr, TrashReplaced trash = nullptr);

bool mayReplace(const QString &name); // asks people
