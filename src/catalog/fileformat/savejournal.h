#pragma once

#include <QByteArray>
#include <functional>
#include <optional>
#include <vector>

// The changes that a save is going to make to an existing catalog file. They are written completely to the
// side file before the catalog is changed, so any computer can finish the save after a crash. Little-endian:
//    0  u64  "TAVSAVE1", first letter most significant; written last
//    8  u32  CRC-32 of all that follows
//   12  u32  size of a catalog header h
//   16  u64  size of the catalog file after the save
//   24  u64  number of pieces n
//   32  h    the catalog's old header
//    +  h    the catalog's new header
//    +  n pieces: u64 offset in the catalog, u64 length
//    +  the bytes of the pieces
struct SaveJournal {
    struct Piece {
        quint64 offset = 0;
        QByteArray bytes;
    };

    QByteArray oldHeader;
    QByteArray newHeader; // also one of the pieces if it has changed
    std::vector<Piece> pieces;
    quint64 fileSize = 0;

    [[nodiscard]] int write(int sideFile) const;
    // Both functions call this before each piece, and return EBUSY if the catalog may no longer be changed:
    // this computer may have been asleep, and another one may have taken over.
    using Permission = std::function<bool()>;
    // Writes the part after the catalog's current end, which doesn't change the catalog yet. If the disk is
    // full, this fails and leaves the file as it was.
    [[nodiscard]] int grow(int catalog, const Permission &isAllowed) const;
    [[nodiscard]] int apply(int catalog, const Permission &isAllowed) const; // writes the rest

    // Whether the file is a journal, even an incomplete one. Side files can also contain a whole new catalog.
    static bool isJournal(int sideFile);
    // Whether the journal is complete, both headers are valid, and the catalog has one of them.
    static bool belongsTo(int sideFile, int catalog);
    [[nodiscard]] static int recover(int sideFile, int catalog); // finishes an interrupted save
    static quint64 sizeAfterwards(int sideFile); // of the catalog; 0 if the journal isn't complete
};
