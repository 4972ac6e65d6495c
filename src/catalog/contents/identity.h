#pragma once

#include "catalog/contents/catalogcontents.h"

namespace platform {
struct FileId;
}

// What makes a file or folder itself, wherever it is and whatever its name is. The dates are those of the
// catalog, so in another time zone they are different; see inCurrentZone().
struct Identity {
    bool isFile = true; // on the disk, even if the catalog shows its contents, as with an archive
    quint64 size =
        0; // of a file; a folder's size and modification date change with its contents, so both are 0
    TMTime created = 0;
    TMTime modified = 0;
    quint32 number = 0; // on the disk or in the cloud store (see foldernumber.h); 0 if it isn't known

    static Identity of(const ItemData &data, quint32 item);
    static Identity of(const ItemRecord &item); // without a file's number, which takes longer to find

    // The same one, although it may have been edited. False if a number isn't known.
    bool hasNumberOf(const Identity &other) const;
    bool hasNumberOf(const platform::FileId &file) const;
    // Nobody has edited it in between. It may be a copy, which has its own creation date.
    bool isUnchanged(const Identity &other) const;
    bool isUnchanged(const platform::FileId &file) const;
    // The same one, and nobody has edited it. Where numbers aren't known, the creation date must do.
    bool isItself(const Identity &other) const;
};
