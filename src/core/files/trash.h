#pragma once

#include "core/base/results.h"
#include "platform/files/files.h"

#include <QList>
#include <QString>

struct TrashedItem {
    QString path; // where it was
    QString inTrash; // where it is now
    platform::FileId file = {};
};

// Moves one of people's files or folders to the Trash, together with a file's sidecars unless another file
// uses them too. After a failure, everything is back where it was. `trashed` gets an entry for each item that
// was moved, the file itself first. Any thread.
Result trashWithSidecars(const QString &path, QList<TrashedItem> *trashed = nullptr);

// For memory cards, where the Trash would take up the space of new photos. Any thread.
Result deleteWithSidecars(const QString &path);

// Makes sure that these items stay in the Trash even if their disk is pulled out now. Any thread.
Result flushTrash(const QList<TrashedItem> &trashed);

// For the program's own files. `trashed` can be null.
Result moveToTrash(const QString &path, TrashedItem *trashed);

// Moves items from the Trash back to where they were: all of them, or none after a failure. People may
// already have restored some in their file manager. Never overwrites anything (Result::FileExistsAlready),
// and never restores another item that has got the same name in the Trash. Any thread.
Result putBackFromTrash(const QList<TrashedItem> &trashed);
