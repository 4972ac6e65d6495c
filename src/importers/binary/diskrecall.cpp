#include "importers/binary/binary.h"
#include "importers/binary/binary.texts.h"
#include "importers/binary/macrecord.h"

#include <QHash>

// The file begins with "0400". Its disks are found by their looks, from offset 576 on. The head of one:
//   -4  u32  before the first: the number of disks
//    4  u32  0
//   14       volume name, 1 to 27 characters
//   54       name
//  134  u32  all bits set
// The facts of its volume:
//    6   4   kind: 'hard', 'cdro' ...
//   10  u32  not below those at 54 and 58
//   22  u32  modified    26  u32  created
//   30  u32  bytes in use
//   38  u32  all bits set
//   58  u32  number of items
//   66       a text; behind it begin the items
// Between them lies the volume name once more, behind the number of free bytes.
//
// An item, behind 24 more bytes when it begins with 0x78660014:
//    0  u32  flags
//    4  u32  modified    8  u32  created
//   12  u32  bytes
//   16  u32  of a folder: its number
//   20  u32  number of the folder that holds it; 0: none
//   28   4   of a file: creator, 32   4  type
//   36       of a file: name; 48  of a folder
// Behind some are blocks: "fs" in a folder that is an archive, "if" with a comment, both with their length.
namespace {
constexpr quint64 firstPlace = 576;
constexpr QByteArrayView allBits = "\xFF\xFF\xFF\xFF";

// What a record looks like, but for the four bytes at `mark`, which have all bits set.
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

// Between the two the name stands once more, behind the number of free bytes.
quint32 freeBytes(QByteArrayView file, quint64 behindHead, quint64 facts, QByteArrayView name)
{
    constexpr quint64 lastPlace = 17; // in the facts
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
    constexpr quint32 longItem = 0x78660014, archiveKind = 1;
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
            found.item.flags |= ItemFlag::ArchiveFile | archiveKind;
    } else {
        found.item.creator = record.code(28);
        found.item.type = record.code(32);
    }
    const MacRecord comment = nextBlock(records, "if");
    if (comment.u16(2) <= longestComment)
        found.item.comment = macText(comment.bytes(4, longestComment));
    return found;
}

// False when there are fewer than that.
bool addItems(RecordRun &records, quint32 count, ListedCatalog &disk, Progress &progress)
{
    constexpr quint32 itemsBetweenNames = 128;
    if (count == 0)
        disk.keepEmpty();
    QHash<quint32, quint32> folders{{0, 0}}; // IDs by their numbers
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
    disk.setText(CatalogField::Name, volume); // unless people gave it another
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
