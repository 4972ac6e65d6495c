#include "core/files/fileengine.h"
#include "importers/binary/binary.h"
#include "importers/binary/binary.texts.h"
#include "importers/binary/macrecord.h"

// The file begins with
//    2       volume name of n characters
//  n+3  u32  kilobytes of the volume    n+11  u32  free kilobytes
// n+15  u32  volume created    n+19  u32  modified
// n+23       the items, each folder before its contents
// An item:
//    0  u16  flags
//    2       name of m characters, 1 to 31
//  m+3  u32  folder: number of items in it; file: kilobytes
//  m+7  u32  created    m+11  u32  modified
// m+15 u8 folder: mark; file: creator, m+19 type, m+23 u8 mark m+24 file of the second generation: text, for
// some marks
namespace {
enum class Generation { First, Second };

struct CatalogueItem {
    ListedItem item;
    bool isFolder = false;
    quint32 count = 0; // for a folder: number of items directly in it
    bool isContinued = false; // the next item isn't included in the folder's number of items
};

struct CatalogueFolder {
    quint32 id = 0;
    quint32 left = 0; // number of items still to be read
};

bool isFolder(const MacRecord &record)
{
    return record.u8(1) == 0x84;
}

// Returns 0 if no item begins here. `record` extends to the end of the file.
qsizetype lengthOf(const MacRecord &record, Generation generation)
{
    constexpr int longestName = 31;
    const quint8 name = record.u8(2);
    if (name < 1 || name > longestName)
        return 0;
    if (isFolder(record))
        return name + 16;
    const quint8 mark = record.u8(name + 23), text = record.u8(name + 24);
    if (generation == Generation::First || (mark && text))
        return name + 24;
    return name + 25 + (mark ? 0 : text);
}

qsizetype endOfItems(QByteArrayView file, qsizetype place, Generation generation)
{
    while (place < file.size()) {
        const qsizetype length = lengthOf(MacRecord(file.sliced(place)), generation);
        if (length == 0 || length > file.size() - place)
            break;
        place += length;
    }
    return place;
}

// Uses the file's type codes, or else tries which generation reads more items. If the file has no codes and
// the items don't fill even half of it, it is neither.
std::optional<Generation> generationOf(QByteArrayView file, qsizetype firstItem, const QString &path)
{
    quint32 type = 0, creator = 0;
    if (feGetFileTypeAndCreator(path, &type, &creator) == 0 && qbswap(type) == fileCode("catd"))
        return qbswap(creator) == fileCode("cat3") ? Generation::Second : Generation::First;
    const qsizetype first = endOfItems(file, firstItem, Generation::First);
    const qsizetype second = endOfItems(file, firstItem, Generation::Second);
    if (qMax(first, second) <= file.size() / 2)
        return {};
    return second > first ? Generation::Second : Generation::First;
}

CatalogueItem itemOf(const MacRecord &record, Generation generation)
{
    const bool isSecond = generation == Generation::Second;
    const quint16 invisible = isSecond ? 1u << 11 : 1u << 10;
    const qsizetype name = record.u8(2);
    CatalogueItem found;
    found.isFolder = isFolder(record);
    found.item.name = macFileName(record.text(2));
    found.item.flags = flagIf(record.u16(0) & invisible, ItemFlag::Invisible);
    found.item.created = record.date(name + 7);
    found.item.modified = record.date(name + 11);
    if (found.isFolder) {
        found.count = record.u32(name + 3);
        found.isContinued = isSecond && record.u8(name + 15) >= 5;
        return found;
    }
    found.item.size = quint64(record.u32(name + 3)) * 1024;
    found.item.creator = record.code(name + 15);
    found.item.type = record.code(name + 19);
    const quint8 mark = record.u8(name + 23);
    const QByteArrayView text = isSecond ? record.text(name + 24) : QByteArrayView();
    found.isContinued = mark >= 4 && !text.isEmpty();
    if (mark == 0)
        found.item.found.add(ItemField::SecondVersion, macText(text).toUtf8());
    return found;
}

// Returns false if the file ends too early.
bool addItems(
    QByteArrayView file, qsizetype place, Generation generation, ListedCatalog &catalog, Progress &progress)
{
    std::vector<CatalogueFolder> folders;
    bool isContinuation = false;
    while (place < file.size()) {
        const MacRecord record(file.sliced(place));
        const qsizetype length = lengthOf(record, generation);
        if (length == 0 || length > record.size())
            return false;
        const CatalogueItem found = itemOf(record, generation);
        const quint32 parent = folders.empty() ? 0 : folders.back().id;
        if (!folders.empty() && !isContinuation && --folders.back().left == 0)
            folders.pop_back();
        if (!found.isFolder)
            catalog.addFile(found.item, parent);
        else if (const quint32 id = catalog.addFolder(found.item, parent); found.count)
            folders.push_back({id, found.count});
        isContinuation = found.isContinued;
        place += length;
        if (!goesOn(progress, catalog.count(), found.item.name))
            return true;
    }
    return folders.empty();
}
}

ImportOutcome readCatalogue(
    QByteArrayView bytes, const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const MacRecord header(bytes);
    const qsizetype name = header.u8(2);
    const qsizetype firstItem = name + 23;
    const std::optional<Generation> generation = generationOf(bytes, firstItem, request.path);
    if (!generation)
        return {ImportOutcome::OtherFormat};
    ListedCatalog &catalog = addOnlyDisk(request, volumes, header.text(2), Text::FromCatalogue());
    catalog.block().mSizeOfVolume = quint64(header.u32(name + 3)) * 1024;
    catalog.block().mFreeSpaceOnVolume = quint64(header.u32(name + 11)) * 1024;
    catalog.block().mVolumeCreated = header.u32(name + 15);
    catalog.block().mVolumeModified = header.u32(name + 19);
    const bool isWhole = addItems(bytes, firstItem, *generation, catalog, progress);
    return {isWhole ? ImportOutcome::Imported : ImportOutcome::Trouble};
}
