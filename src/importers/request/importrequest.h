#pragma once

#include "cataloging/listings/listedcatalog.h"
#include "core/feedback/progress.h"

// Parameters and result of functions that read other programs' files.

struct ImportRequest {
    QString path;
    quint32 targetFolder = 0; // ID in the database; 0 is the top level
    bool ignoresInvisible = false; // only if the format supports it
};

// Which of several lists of one medium a file is. A tape, for example, gets a new index after each change.
struct ListEdition {
    QString medium; // null if there can be only one list
    quint64 number = 0; // the highest is the newest
    bool isComplete = true; // not cut off
};

struct ImportOutcome {
    enum Kind {
        OtherFormat, // nothing was read; the next format is tried
        Imported,
        Trouble, // the format is right, but the file is damaged, incomplete or empty
        Settled, // the function has done everything, including messages
    };
    Kind kind = Imported;
    // With OtherFormat, only people who chose this format see the message. With Trouble, it is always shown,
    // once. If the message is empty, a general one is used.
    QString message = {};
};

// Reads a file into catalogs, on its own thread. The function saves nothing itself, and shows at most a
// question. Everything in `volumes` is saved afterwards, even after Stop or Trouble, so clear it if that
// would be wrong. The caller handles files without contents and running out of memory.
using ReadForeignFile = ImportOutcome (*)(
    const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

// Call this after each item. Returns false if people have clicked Stop.
bool goesOn(Progress &progress, quint64 itemsSoFar, const QString &name);
