#include "importers/binary/binary.h"
#include "importers/binary/binary.texts.h"
#include "importers/binary/disktracker.h"
#include "importers/binary/macrecord.h"

// The file begins with
//    0   8  "disktrak"
//   14  u16  version: 1
//  362  u32  number of disks
//  422   4  "1.00"
//  582   4  "mark"
//  586       the first disk
// A disk:
//    0  u32  number
//   48       comment
//  276       name
//  304  u32  offset of the next disk; 0: this is the last one
//  318  u32  bytes of the volume
//  326  u32  volume created    330  u32  modified
//  336  u32  number of entries at the top level
//  344       volume name, up to 27 characters
//  372  u32  free bytes
//  384       the entries, up to the next disk
// An entry:
//    0  u16  flags
//    2  u32  type, 6  u32  creator; folder: 2  u16  kind
//   10  u32  bytes of a file
//   18  u32  created    22  u32  modified
//   28  u32  folder: number of entries in it
//   36       name, up to 31 bytes

static std::optional<DiskTrackerEntry> nextEntryOf1(RecordRun &entries)
{
    enum : quint16 { LeftOut = 1, Folder = 1u << 15 };
    constexpr quint64 entrySize = 37; // not including the name
    constexpr int longestName = 31;
    const MacRecord record = entries.next(entrySize + entries.look(entrySize).u8(36));
    if (record.isEmpty())
        return {};
    DiskTrackerEntry entry;
    entry.isFolder = record.u16(0) & Folder;
    entry.isLeftOut = record.u16(0) & LeftOut;
    entry.item.name = macFileName(record.text(36, longestName));
    entry.item.created = record.date(18);
    entry.item.modified = record.date(22);
    if (entry.isFolder) {
        entry.folderKind = record.u16(2);
        entry.count = record.u32(28);
    } else {
        entry.item.type = record.code(2);
        entry.item.creator = record.code(6);
        entry.item.size = record.u32(10);
    }
    return entry;
}

static void describe(const MacRecord &disk, ListedCatalog &catalog)
{
    constexpr int longestComment = 227, longestName = 27;
    const QString volume = macText(disk.text(344, longestName));
    catalog.setText(CatalogField::VolumeName, volume);
    // setText() replaces the first text with the second, unless that is empty.
    catalog.setText(CatalogField::Name, volume);
    catalog.setText(CatalogField::Name, macText(disk.text(276, longestName)));
    catalog.setText(CatalogField::Comment, Text::FromDiskTracker());
    catalog.setText(CatalogField::Comment, macText(disk.text(48, longestComment)));
    catalog.setText(CatalogField::OwnSerialNumber, QString::number(qint32(disk.u32(0))));
    catalog.block().mSizeOfVolume = disk.u32(318);
    catalog.block().mFreeSpaceOnVolume = disk.u32(372);
    catalog.block().mVolumeCreated = disk.u32(326);
    catalog.block().mVolumeModified = disk.u32(330);
}

bool isDiskTracker1(QByteArrayView beginning)
{
    const MacRecord header(beginning);
    return header.has(0, "disktrak") && header.u16(14) == 1 && header.has(422, "1.00")
        && header.has(582, "mark");
}

ImportOutcome readDiskTracker1(
    QByteArrayView bytes, const ImportRequest &, ListedVolumes &volumes, Progress &progress)
{
    constexpr quint64 headerSize = 586, diskSize = 384;
    if (!isDiskTracker1(bytes))
        return {ImportOutcome::OtherFormat};
    RecordFile file(bytes);
    const quint32 count = file.take(0, headerSize).u32(362);
    progress.setTotal(count);
    bool isWhole = true;
    quint32 place = headerSize;
    for (quint32 i = 0; i < count && place != 0; ++i) {
        const MacRecord disk = file.take(place, diskSize);
        if (disk.isEmpty())
            return {ImportOutcome::Trouble};
        ListedCatalog &catalog = volumes.add();
        describe(disk, catalog);
        const quint32 next = disk.u32(304);
        RecordRun entries(file, place + diskSize, next > place ? next : file.size());
        const auto read = [&] { return nextEntryOf1(entries); };
        isWhole = addDiskTrackerEntries(disk.u32(336), read, catalog) && isWhole;
        progress.setDone(i + 1);
        progress.setItemName(catalog.text(CatalogField::Name));
        if (progress.isCancelled())
            break;
        place = next;
    }
    return {isWhole ? ImportOutcome::Imported : ImportOutcome::Trouble};
}
