#pragma once

#include "catalog/records/archivekind.h"
#include "core/values/dates.h"

#include <QByteArrayList>
#include <optional>
#include <vector>

// The protocol between the main program and Glintwick for archives and disk images. A request is a simple one
// whose parameter is the length of the ArchiveOrder that follows the path. Glintwick sends any number of
// simple replies, each with an ArchivePortion; the last one has the outcome. While it makes progress,
// Glintwick keeps sending portions, even empty ones, so silence means that it has stalled.
//
// Numbers are little-endian. A text is its length as a u32, then its bytes.

//    0  u8   type      1  u64  size      9  u32  created      13  u32  modified
//   17  u32  type code    21  u32  creator code    25  text  path
struct ArchiveEntry {
    enum Type : quint8 { File, Folder, Link }; // only disk images report links

    QByteArray path; // separated by "/". Don't trust it. UTF-8, but paths in disk images can have any bytes
    Type type = File;
    quint64 size = 0; // unpacked
    TMTime created = 0;
    TMTime modified = 0;
    quint32 typeCode = 0; // both codes as in ItemRecord
    quint32 creatorCode = 0;
};

// What is needed to unpack files of a disk image.
struct ImageVolume {
    QString file; // the image, or a plain copy of it in the order's folder
    QString format; // the format to open it as; usually empty
    QByteArray top; // the folder that the tool puts before all paths; empty, or ends with "/"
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
        // Only the client sets these.
        TooManyMembers,
        HelperFailed,
        Cancelled,
    };

    Error error = None;
    QString detail; // the message of a library or tool, or the name of a missing tool
    QString comment;
    ImageVolume volume;

    QString reason() const; // for the log
    // Whether the error may be temporary, so that it's worth trying again. The file may be fine.
    bool isPassing() const;
};

//    0  u8  kind    1  texts  folder, format, then a text for each member
struct ArchiveOrder {
    ArchiveKind kind = ArchiveKind::None;
    QString folder; // for disk images: the only folder that Glintwick writes to. The client deletes it
    QString format; // ImageVolume::format
    QByteArrayList members; // files to unpack, by their paths including the volume's top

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
