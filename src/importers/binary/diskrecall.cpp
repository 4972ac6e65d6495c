#include "importers/binary/binary.h"

#include "catalog/records/archivekind.h"
#include "importers/binary/binary.texts.h"
#include "importers/binary/macrecord.h"

#include <QHash>

// The file begins with "0400". Disks can only be found by what they look like, starting at offset 576. The
// header of a disk:
//   -4  u32  only before the first disk: number of disks
//    4  u32  0
//   14       volume name, 1 to 27 characters
//   54       name
//  134  u32  all bits set
// The properties of its volume:
//    6   4   kind: 'hard', 'cdro' ...
//   10  u32  not less than the numbers at 54 and 58
//   22  u32  modified    26  u32  created
//   30  u32  bytes in use
//   38  u32  all bits set
//   58  u32  number of items
//   66       a text, followed by the items
// Between the two, the volume name is repeated, after the number of free bytes.
//
// An item. If it begins with 0x78660014, skip 24 bytes first:
//    0  u32  flags
//    4  u32  modified    8  u32  created
//   12  u32  bytes
//   16  u32  folder: its number
//   20  u32  number of its folder; 0: none
//   28   4   file: creator, 32   4  type
//   36       file: name; 48  folder: name
// After some items, there are blocks that begin with their kind and length: "fs" for a folder that is an
// archive, and "if" with a comment.
namespace {
constexpr quint64 firstPlace = 576;
constexpr QByteArrayView allBits = "\xFF\xFF\xFF\xFF";

// What a record looks like. The four bytes at `mark` always have all bits set.
struct Look {
    quint64 size, mark;
    bool (*fits)(const MacRecord &);
};

constexpr Look headOfDisk = {138, 134, [](const MacRecord &record) {
                                 constexpr int longestName = 27;
                                 return record.u32(4) == 0 && record.u8(14) >= 1
                                     && record.u8(14) <= longestName;
                             }};

constexpr Look factsOfVolume = {
    102, 38, [](const MacRecord &record) {
        constexpr QByteArrayView kinds[] = {"audi", "cart", "cdro", "fold", "hard", "shar"};
        return record.u32(10) >= record.u32(54) && record.u32(10) >= record.u32(58)
            && std::ranges::count(kinds, record.bytes(6, 4)) > 0;
    }};

std::optional<quint64> findRecord(QByteArrayView file, quint64 from, const Look &look)
{
    qsizetype mark = file.indexOf(allBits, qsizetype(from + look.mark));
    for (; mark >= 0; mark = file.indexOf(allBits, mark + 1)) {
        const quint64 place = quint64(mark) - look.mark;
        if (place + look.size > quint64(file.size()))
            return {};
        if (look.fits(MacRecord(file.sliced(qsizetype(place), qsizetype(look.size)))))
            return place;
    }
    return {};
}

// Between the two records, the name is repeated after the number of free bytes.
quint32 freeBytes(QByteArrayView file, quint64 behindHead, quint64 facts, QByteArrayView name)
{
    constexpr quint64 lastPlace = 17; // in the volume's properties
    const QByteArrayView between = file.sliced(qsizetype(behindHead));
    const qsizetype text = between.lastIndexOf(
        char(name.size()) + name.toByteArray(), qsizetype(facts + lastPlace - behindHead));
    return text >= 4 ? MacRecord(between).u32(text - 4) : 0;
}

struct RecalledItem {
    ListedItem item;
    bool isFolder = false;
    quint32 number = 0;
    quint32 parent = 0;
};

MacRecord nextBlock(RecordRun &records, QByteArrayView kind)
{
    const MacRecord head = records.look(4);
    return head.has(0, kind) ? records.next(quint64(4) + head.u16(2)) : MacRecord();
}

quint32 itemFlags(quint32 flags)
{
    enum : quint32 { Invisible = 1u << 3, Alias = 1u << 4 };
    const quint32 color = flags >> 5 & 7;
    return flagIf(flags & Invisible, ItemFlag::Invisible) | flagIf(flags & Alias, ItemFlag::Alias)
        | (color ? 8 - color : 0) << ItemFlag::LabelShift;
}

std::optional<RecalledItem> nextItem(RecordRun &records)
{
    enum : quint32 { Folder = 1, HasArchiveBlock = 1u << 2 };
    constexpr quint32 longItem = 0x78660014;
    constexpr quint16 longestComment = 255;
    const quint64 begin = records.look(4).u32(0) == longItem ? 24 : 0;
    const quint32 flags = records.look(begin + 4).u32(qsizetype(begin));
    const quint64 name = begin + (flags & Folder ? 48 : 36);
    const MacRecord whole = records.next(name + 1 + records.look(name + 1).u8(qsizetype(name)));
    if (whole.isEmpty())
        return {};
    const MacRecord record(whole.bytes(qsizetype(begin), whole.size()));
    RecalledItem found;
    found.isFolder = flags & Folder;
    found.parent = record.u32(20);
    found.item.name = macFileName(whole.text(qsizetype(name)));
    found.item.flags = itemFlags(flags);
    found.item.modified = record.date(4);
    found.item.created = record.date(8);
    found.item.size = record.u32(12);
    if (found.isFolder) {
        found.number = record.u32(16);
        found.item.hasOwnSize = found.item.size != 0;
        if (flags & HasArchiveBlock && !nextBlock(records, "fs").isEmpty())
            found.item.flags |= ItemFlag::ArchiveFile | quint32(ArchiveKind::StuffIt);
    } else {
        found.item.creator = record.code(28);
        found.item.type = record.code(32);
    }
    const MacRecord comment = nextBlock(records, "if");
    if (comment.u16(2) <= longestComment)
        found.item.comment = macText(comment.bytes(4, longestComment));
    return found;
}

// Returns false if there are fewer items than `count`.
bool addItems(RecordRun &records, quint32 count, ListedCatalog &disk, Progress &progress)
{
    constexpr quint32 itemsBetweenNames = 128;
    if (count == 0)
        disk.keepEmpty();
    QHash<quint32, quint32> folders{{0, 0}}; // IDs by folder number
    for (quint32 i = 0; i < count && !progress.isCancelled(); ++i) {
        const std::optional<RecalledItem> found = nextItem(records);
        if (!found)
            return false;
        const bool isInvisible = found->item.flags & ItemFlag::Invisible || found->item.name.startsWith('.');
        const quint32 parent = isInvisible ? ListedCatalog::leftOut : folders.value(found->parent);
        if (!found->isFolder)
            disk.addFile(found->item, parent);
        else if (const quint32 id = disk.addFolder(found->item, parent); !folders.contains(found->number))
            folders.insert(found->number, id);
        if (i % itemsBetweenNames == 0)
            progress.setItemName(found->item.name);
    }
    return true;
}

void describe(const MacRecord &head, const MacRecord &facts, quint32 free, ListedCatalog &disk)
{
    const QString volume = macText(head.text(14));
    disk.setText(CatalogField::VolumeName, volume);
    disk.setText(CatalogField::Name, volume); // replaced below if people gave the disk another name
    disk.setText(CatalogField::Name, macText(head.text(54)));
    disk.setText(CatalogField::Comment, Text::FromDiskRecall());
    disk.block().mVolumeModified = facts.u32(22);
    disk.block().mVolumeCreated = facts.u32(26);
    disk.block().mFreeSpaceOnVolume = free;
    disk.block().mSizeOfVolume = quint64(facts.u32(30)) + free;
}
}

ImportOutcome readDiskRecall(
    QByteArrayView bytes, const ImportRequest &, ListedVolumes &volumes, Progress &progress)
{
    constexpr quint64 stepBack = 20;
    std::optional<quint64> headPlace = findRecord(bytes, firstPlace, headOfDisk);
    if (!bytes.startsWith("0400") || !headPlace)
        return {ImportOutcome::OtherFormat};
    RecordFile file(bytes);
    const quint32 count = file.look(*headPlace - 4, 4).u32(0);
    progress.setTotal(count);
    bool isWhole = true;
    quint32 done = 0;
    for (; headPlace; ++done) {
        const quint64 behindHead = *headPlace + headOfDisk.size;
        const std::optional<quint64> factsPlace = findRecord(bytes, behindHead, factsOfVolume);
        if (!factsPlace)
            break;
        const MacRecord head = file.look(*headPlace, headOfDisk.size);
        const MacRecord facts = file.look(*factsPlace, factsOfVolume.size);
        const quint64 items = *factsPlace + 67 + facts.u8(66);
        RecordRun records(file, items, file.size());
        ListedCatalog &disk = volumes.add();
        describe(head, facts, freeBytes(bytes, behindHead, *factsPlace, head.text(14)), disk);
        progress.setDone(done);
        progress.setCaption(disk.text(CatalogField::Name));
        isWhole = addItems(records, facts.u32(58), disk, progress) && isWhole;
        if (progress.isCancelled()) {
            volumes.removeLast();
            return {ImportOutcome::Imported};
        }
        headPlace = findRecord(bytes, records.position() - stepBack, headOfDisk);
    }
    return {isWhole && done >= count ? ImportOutcome::Imported : ImportOutcome::Trouble};
}
