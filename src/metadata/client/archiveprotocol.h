#pragma once

#include "core/values/dates.h"

#include <QByteArrayList>
#include <optional>
#include <vector>

// What the main program and Glintwick say about archives and disk images. A request is a simple one whose
// parameter is the length of the ArchiveOrder that follows the path. It has any number of simple replies,
// each an ArchivePortion, and the last has the outcome. Work that gets on sends portions all the time, if
// need be empty ones, so silence means that it has stalled.
//
// Numbers are little-endian. A text is a u32 with its length and its bytes.

// As catalogues store it (ItemFlag::ContainerKind).
enum class ArchiveKind : quint8 {
    None = 0,
    StuffIt = 1,
    Zip = 4,
    Tar = 8,
    DiskImage = 9,
    Rar = 10,
    StuffItX = 11
};

//    0  u8   type      1  u64  size      9  u32  created      13  u32  modified
//   17  u32  type code    21  u32  creator code    25  text  path
struct ArchiveEntry {
    enum Type : quint8 { File, Folder, Link }; // only disk images tell links apart

    QByteArray path; // with "/", and not to be trusted; UTF-8, but in a disk image whatever bytes it has
    Type type = File;
    quint64 size = 0; // unpacked
    TMTime created = 0;
    TMTime modified = 0;
    quint32 typeCode = 0; // as ItemRecord holds these two
    quint32 creatorCode = 0;
};

// Where the files of a disk image can be unpacked from.
struct ImageVolume {
    QString file; // the image, or what was made of it in the order's folder
    QString format; // as which the tool must open it; mostly empty
    QByteArray top; // what the tool puts before all paths; empty, or ends with "/"
};

//    0  u8  error    1  texts  detail, comment, the volume's file, format and top
struct ArchiveOutcome {
    enum Error : quint8 {
        None,
        Unreadable,
        UnknownFormat,
        Damaged,
        Encrypted,
        MissingTool,
        NoRoom,
        // Only the client knows of these.
        TooManyMembers,
        HelperFailed,
        Cancelled,
    };

    Error error = None;
    QString detail; // what a library or tool has said; the name of a missing one
    QString comment;
    ImageVolume volume;

    QString reason() const; // for the log
    // Whether the file may well be sound, so that another try is worth it.
    bool isPassing() const;
};

//    0  u8  kind    1  texts  folder, format, then a text for each member
struct ArchiveOrder {
    ArchiveKind kind = ArchiveKind::None;
    QString folder; // of a disk image: the only place where Glintwick writes. The client removes it
    QString format; // of the volume
    QByteArrayList members; // to unpack: files, by their paths with the volume's top

    QByteArray encode() const;
    static std::optional<ArchiveOrder> decode(QByteArrayView bytes);
};

//    0  u32  number of entries, which follow; in the last portion the outcome after them
struct ArchivePortion {
    std::vector<ArchiveEntry> entries;
    std::optional<ArchiveOutcome> outcome;

    QByteArray encode() const;
    static std::optional<ArchivePortion> decode(QByteArrayView bytes);
};
