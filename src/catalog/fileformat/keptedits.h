#pragma once

#include "catalog/contents/edittimes.h"
#include "platform/files/files.h"

#include <QHash>
#include <QString>
#include <optional>

// The unsaved edits of a catalog whose server doesn't respond, or a whole new catalog without its thumbnails.
// They stay in a file on this computer until they can be merged into the catalog, either by the running
// program or when the database is next opened. What others have written since isn't replaced. Where there are
// several disks or copies:
//   - A copy of the database gets the edits, too, unless its catalog has been saved since.
//   - If people open a backup of a damaged or missing catalog, it gets everything but the thumbnails from
//     this file (restoreKeptCatalog()). A backup that they copy into the database folder themselves gets only
//     the edits.
//   - If people exchange the disk for its backup before everything is saved, the edits wait for the disk on
//     which they were made (keepForOriginal()).
// The file also says which items the albums mean, because their files can have newer or older names than the
// catalog's file. So albums find their items before the merge and then follow it.
//
// Little-endian:
//    0  u64  "TAVKEPT6", first letter most significant
//    8  u64  file number of the database folder
//   16  u64  its date of creation in nanoseconds since 1970, or 0
//   24  its path, that of the catalog's file in it, the mark of a save that may have been finished, and that
//       of the file before it
//       u64 time of the last edit in seconds since 1970
//       u64 number of items whose own time is known, and for each its u32 ID and the u64 time
//       u64 number of references, and for each its text and the u32 ID of the item
//       the catalog without and with the edits
//       only for a new catalog: u64 file number of its folder, u64 that folder's date of creation
//    u32  CRC-32 of everything before it
// Texts and sections begin with their length as u64. A catalog consists of
//       u8   whether its items were loaded
//       u64  size of its content
//       its header, its own fields, its item records and its item fields, as in a catalog file
//       12 bytes for each data block: u32 item ID, u32 block type, u32 length. The data isn't needed.
struct KeptEdits {
    platform::FileId databaseFile; // only its inode and birth are kept
    QString database;
    QString file;
    // If the catalog's file has this saveMark, nobody else has saved it since these edits were made.
    QByteArray startedSave;
    QByteArray editedSave; // the saveMark of the file that has the contents `before`; null if unknown
    EditTimes editTimes; // older versions have kept only the last one, or none
    QHash<QByteArray, quint32> albumReferences; // Albums::References, with the items' IDs in `before`
    CatalogContents before;
    CatalogContents now;
    // The folder of a new catalog, for which `before` is what a save may have written. Only its
    // inode and birth are kept.
    std::optional<platform::FileId> folderOfNew;

    QByteArray encode() const;
    static std::optional<KeptEdits> decode(QByteArrayView bytes);
};
