#pragma once

#include "cataloging/listings/listedcatalog.h"
#include "core/feedback/progress.h"

// What a function that reads foreign files is given and answers.

struct ImportRequest {
    QString path;
    quint32 targetFolder = 0; // of the database; 0 is its top
    bool ignoresInvisible = false; // only where the format can
};

struct ImportOutcome {
    enum Kind {
        OtherFormat, // nothing happens, and the next format is tried
        Imported,
        Trouble, // of this format, but damaged, cut off or empty
        Settled, // the function did all by itself, down to the messages
    };
    Kind kind = Imported;
    // Of another format: shown only to people who chose this one. Of trouble: always, once. There is a
    // general text for either.
    QString message = {};
};

// Reads a file into catalogues, on a thread of its own. It saves nothing, and shows at most a question: what
// stands in `volumes` afterwards is saved, also after Stop and with Trouble, unless it is cleared. A file
// that holds nothing needs no word, nor does memory that runs out.
using ReadForeignFile = ImportOutcome (*)(
    const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

// After each item. False: people have stopped it.
bool goesOn(Progress &progress, quint64 itemsSoFar, const QString &name);
