#include "importers/binary/binary.h"
#include "importers/binary/binary.texts.h"
#include "importers/binary/disktracker.h"
#include "importers/binary/macrecord.h"

// The file begins with
//    0   8  "disktrak"
//   16  u32  offset of the first disk; 0: none
//  402  u32  number of disks
//  616   4  "mark"
// A disk:
//    0  u32  number; all bits set: end of the list
//   12  u64  free bytes
//   62       custom name
//   94  u32  offset of the next disk; 0: this is the last one
//  108  u64  bytes of the volume
//  116  u32  kind of medium
//  120  u32  volume created    124  u32  modified
//  130  u32  number of entries at the top level
//  138       volume name
//  178       more data if the length of the name says so, then the entries
// An entry:
//    0  u16  flags
//    2  u32  type, 6  u32  creator; folder: 2  u16  kind
//   10  u64  bytes, also for folders
//   22  u32  created    26  u32  modified
//   32  u32  folder: number of entries in it
//   40       name, for folders followed by 4 more bytes; then more data
// More data:
//    0  u16  total size in bytes    2  u16  number of chunks: u16 length, u16 type, the data

namespace {
// The byte before a name. If its highest bit is set, the length is 256 minus the byte, and more data follows.
struct NameLength {
    explicit NameLength(quint8 byte)
        : hasMoreData(byte & 0x80)
        , length(hasMoreData ? 256 - byte : byte)
    {
    }

    bool hasMoreData;
    int length;
};

struct MoreData {
    QByteArrayView comment, secondText, longName;
};
}

static std::optional<MoreData> nextMoreData(RecordRun &data)
{
    enum { Comment = 1, SecondText = 2, LongName = 4, OtherLongName = 5 };
    constexpr int longest = 255;
    const MacRecord block = data.next(data.look(2).u16(0));
    if (block.isEmpty())
        return {};
    MoreData found;
    qsizetype chunk = 4;
    for (int left = block.u16(2); left > 0 && chunk < block.size(); --left) {
        const quint16 length = block.u16(chunk);
        const QByteArrayView text = block.bytes(chunk + 4, qMin<int>(length, longest));
        switch (block.u16(chunk + 2)) {
        case Comment:
            found.comment = text;
            break;
        case SecondText:
            found.secondText = text;
            break;
        case LongName:
        case OtherLongName: // the name comes after a byte that isn't its length
            found.longName = text.sliced(qMin<qsizetype>(1, text.size()));
            break;
        }
        chunk += 4 + length;
    }
    return found;
}

static std::optional<DiskTrackerEntry> nextEntryOf2(RecordRun &entries)
{
    enum : quint16 { LeftOut = 1, Alias = 1u << 12, Folder = 1u << 15 };
    constexpr int behindFolderName = 4;
    constexpr quint64 entrySize = 41; // not including the name
    const MacRecord start = entries.look(entrySize);
    const NameLength name(start.u8(40));
    DiskTrackerEntry entry;
    entry.isFolder = start.u16(0) & Folder;
    const MacRecord record = entries.next(entrySize + name.length + (entry.isFolder ? behindFolderName : 0));
    const std::optional<MoreData> more = name.hasMoreData ? nextMoreData(entries) : MoreData();
    if (record.isEmpty() || !more)
        return {};
    entry.isLeftOut = record.u16(0) & LeftOut;
    const QByteArrayView shortName = record.bytes(entrySize, name.length);
    entry.item.name = macFileName(more->longName.isEmpty() ? shortName : more->longName);
    entry.item.comment = macText(more->comment);
    entry.item.found.add(ItemField::Version, macText(more->secondText).toUtf8());
    entry.item.flags = flagIf(record.u16(0) & Alias, ItemFlag::Alias);
    entry.item.size = record.u64(10);
    entry.item.created = record.date(22);
    entry.item.modified = record.date(26);
    if (entry.isFolder) {
        entry.item.hasOwnSize = true;
        entry.folderKind = record.u16(2);
        entry.count = record.u32(32);
    } else {
        entry.item.type = record.code(2);
        entry.item.creator = record.code(6);
    }
    return entry;
}

static quint32 volumeType(quint32 kindOfMedium)
{
    constexpr quint32 types[] = {0, 0, 1, 4, 10, 10, 6, 9, 13};
    return kindOfMedium < std::size(types) ? types[kindOfMedium] : 0;
}

static void describe(const MacRecord &disk, const MoreData &more, ListedCatalog &catalog)
{
    constexpr int longestName = 31;
    const QString volume = macText(disk.bytes(139, NameLength(disk.u8(138)).length));
    catalog.setText(CatalogField::VolumeName, volume);
    // The last text that isn't empty is used.
    for (const QString &name : {volume, macText(disk.text(62, longestName)), macText(more.longName)})
        catalog.setText(CatalogField::Name, name);
    if (more.secondText.isEmpty())
        catalog.setText(CatalogField::Comment, Text::FromDiskTracker());
    catalog.setText(CatalogField::Comment, macText(more.comment));
    catalog.setText(CatalogField::Extra1, macText(more.secondText));
    catalog.setText(CatalogField::OwnSerialNumber, QString::number(qint32(disk.u32(0))));
    dbmemCatBlock &block = catalog.block();
    block.mSizeOfVolume = disk.u64(108);
    block.mFreeSpaceOnVolume = disk.u64(12);
    block.mVolumeType = volumeType(disk.u32(116));
    block.mVolumeCreated = disk.u32(120);
    block.mVolumeModified = disk.u32(124);
}

bool isDiskTracker2(QByteArrayView beginning)
{
    const MacRecord header(beginning);
    return header.has(0, "disktrak") && header.has(616, "mark");
}

ImportOutcome readDiskTracker2(
    QByteArrayView bytes, const ImportRequest &, ListedVolumes &volumes, Progress &progress)
{
    constexpr quint64 headerSize = 624, diskSize = 178;
    constexpr quint32 endOfList = 0xFFFFFFFF;
    if (!isDiskTracker2(bytes))
        return {ImportOutcome::OtherFormat};
    RecordFile file(bytes);
    const MacRecord header = file.take(0, headerSize);
    progress.setTotal(header.u32(402));
    bool isWhole = true;
    quint32 place = header.u32(16);
    for (quint32 done = 1; place != 0; ++done) {
        const MacRecord disk = file.take(place, diskSize);
        if (disk.isEmpty())
            return {ImportOutcome::Trouble};
        if (disk.u32(0) == endOfList)
            break;
        const quint32 next = disk.u32(94);
        RecordRun data(file, place + diskSize, next > place ? next : file.size());
        const bool hasMoreData = NameLength(disk.u8(138)).hasMoreData;
        const std::optional<MoreData> more = hasMoreData ? nextMoreData(data) : MoreData();
        ListedCatalog &catalog = volumes.add();
        describe(disk, more.value_or(MoreData()), catalog);
        const auto read = [&] { return nextEntryOf2(data); };
        isWhole = more && addDiskTrackerEntries(disk.u32(130), read, catalog) && isWhole;
        progress.setDone(done);
        progress.setItemName(catalog.text(CatalogField::Name));
        if (progress.isCancelled())
            break;
        place = next;
    }
    return {isWhole ? ImportOutcome::Imported : ImportOutcome::Trouble};
}
