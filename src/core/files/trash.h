#pragma once

#include "core/base/results.h"

#include <QList>
#include <QString>

struct TrashedItem {
    QString path; // where it was
    QString inTrash; // where it lies now
};

// Moves one of people's files or folders to the Trash. The sidecars of a file go with it, unless another file
// uses them. After a failure everything is where it was. `trashed` gets one more entry for each item that
// went, the file itself first. Any thread.
Result trashWithSidecars(const QString &path, QList<TrashedItem> *trashed = nullptr);

// Brings them back to where they were: all, or after a failure none. Nothing is overwritten
// (Result::FileExistsAlready). Any thread.
Result putBackFromTrash(const QList<TrashedItem> &trashed);
