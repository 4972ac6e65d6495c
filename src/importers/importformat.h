#pragma once

#include "cataloging/listings/listedcatalog.h"
#include "core/feedback/progress.h"

#include <span>

// The files of other cataloguing tools. A format is a row in importformats.cpp and a function that reads a
// file of it. VXImportManager has everything else: threads, panels, Stop, saving and messages.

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

// Reads a file into catalogues, on a thread of its own. It saves nothing and shows nothing: what stands in
// `volumes` afterwards is saved, also after Stop and with Trouble, unless it is cleared. A file that holds
// nothing needs no word, nor does memory that runs out.
using ReadForeignFile = ImportOutcome (*)(
    const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

// After each item. False: people have stopped it.
bool goesOn(Progress &progress, quint64 itemsSoFar, const QString &name);

struct ImportFormat {
    enum class Choice { OneFile, Files, Folders };
    struct Codes {
        quint32 type, creator; // as fileCode()
    };

    TextID name; // in the menu of formats; none: only for files that are opened or dropped
    TextID title; // of its progress
    Choice choice = Choice::Files; // in the panel for its files
    const char *folder = nullptr; // where the panel begins, if there is such a folder

    // By any of these a file may be of this format. Without one, people have to choose the format.
    QStringList suffixes = {}; // "xml"
    std::vector<Codes> codes = {};
    bool (*knowsBeginning)(QByteArrayView bytes) = nullptr; // of the first `beginningSize` bytes

    bool canIgnoreInvisible = false;
    ReadForeignFile read = nullptr;

    static constexpr quint64 beginningSize = 1024;
    bool mayRead(const QString &path) const; // whether it is worth a try
};

// In the order of the menu, in which they are tried too; a group ends where the menu has a line.
std::span<const std::vector<ImportFormat>> importFormats();
