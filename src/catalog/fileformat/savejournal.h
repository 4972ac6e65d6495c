#pragma once

#include <QByteArray>
#include <functional>
#include <optional>
#include <vector>

// What a save is about to change in a catalog file that stays in place. It lies complete in the side file
// before the first byte of the catalog changes, so whoever comes after a crash can finish the work.
// Little-endian:
//    0  u64  "TAVSAVE1", first letter most significant; written last
//    8  u32  CRC-32 of all that follows
//   12  u32  size of a catalog header h
//   16  u64  size of the catalog file afterward
//   24  u64  number of pieces n
//   32  h    header of the catalog as it was
//    +  h    header of the catalog as it will be
//    +  n pieces: u64 offset in the catalog, u64 length
//    +  the bytes of the pieces
struct SaveJournal {
    struct Piece {
        quint64 offset = 0;
        QByteArray bytes;
    };

    QByteArray oldHeader;
    QByteArray newHeader; // one of the pieces too, when it differs
    std::vector<Piece> pieces;
    quint64 fileSize = 0;

    [[nodiscard]] int write(int sideFile) const;
    // Both ask before each piece whether the catalog may still be changed, and answer EBUSY when it may not:
    // a computer can fall asleep in the middle, and another one take over.
    using Permission = std::function<bool()>;
    // Writes what lies behind the catalog's present end and is no part of it yet. A full disk shows here,
    // and leaves the file as it was.
    [[nodiscard]] int grow(int catalog, const Permission &isAllowed) const;
    [[nodiscard]] int apply(int catalog, const Permission &isAllowed) const; // all the rest

    // Whether the file is a journal at all, complete or not; a new catalog on its way is none.
    static bool isJournal(int sideFile);
    // Whether the journal is complete, both its headers are a catalog's, and the file has one of them.
    static bool belongsTo(int sideFile, int catalog);
    [[nodiscard]] static int recover(int sideFile, int catalog); // finishes what the writer had begun
    static quint64 sizeAfterwards(int sideFile); // of the catalog; 0 when the journal isn't complete
};
