#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "importers/binary/macrecord.h"
#include "importers/folders/folders.h"

// A catalog file of version 2.8, big-endian. Dates are in seconds since 1904. Texts are MacRoman, with their
// length before them:
//      0  u32  1
//     12       volume name       44       another name       76       catalog name
//    112  u32  kilobytes of the volume       116  u32  free kilobytes
//    120  u32  volume created                124  u32  modified
//    128  u16  files     130  u16  folders, in older files
//    134       comment   390  u16  label     396       1281 bytes of its icon
//   1696  u32  marks that 1704 has the number of files and 1708 that of folders, both u32
//   1832  u32  marks that the catalog is loaded at startup
//   2192       records of 60 bytes, the first of them empty
//
// A record:
//      0  u16  flags     4  u32  number of its folder's record; 0: none       8       name
//     40  u32  created  44  u32  modified
//     48  u32  kilobytes of a file    52       its creator; for an archive that is a folder, its kind
//     56       type
namespace {
constexpr qsizetype headerSize = 2192, recordSize = 60;
constexpr quint64 bytesInKilobyte = 1024;

struct PellimorHeader {
    QString volume, name, comment;
    quint64 size = 0, free = 0;
    MacSeconds created = 0, modified = 0;
    quint16 label = 0;
    QByteArray icon;
    quint64 items = 0;
    bool isLoadedAtStart = false;

    static std::optional<PellimorHeader> decode(QByteArrayView bytes);
};

struct PellimorRecord {
    enum Flag : quint16 {
        Label = 7,
        InArchive = 1 << 12,
        Invisible = 1 << 13,
        Alias = 1 << 14,
        Folder = 1 << 15
    };

    quint16 flags = 0;
    quint32 parent = 0;
    QString name; // null if the record is damaged
    TMTime created = 0, modified = 0;
    quint32 kilobytes = 0, creator = 0, type = 0;

    static PellimorRecord decode(QByteArrayView bytes);
};

// Returns null if the text claims to be longer than its field, as in a damaged file.
QString textAt(const MacRecord &record, qsizetype offset, int longest)
{
    return record.u8(offset) > longest ? QString() : macText(record.text(offset));
}

constexpr int longestName = 31;

std::optional<PellimorHeader> PellimorHeader::decode(QByteArrayView bytes)
{
    constexpr quint32 loadedAtStart = 0x07CB930E;
    constexpr quint16 lastLabel = 15;
    const MacRecord record(bytes);
    if (bytes.size() < headerSize || record.u32(0) != 1)
        return {};
    for (const qsizetype name : {12, 44, 76}) {
        if (textAt(record, name, longestName).isEmpty())
            return {};
    }
    const quint32 mark = record.u32(1696);
    const bool isNewer = mark == 0x5E76C700 || mark == 0x7C76C700;
    PellimorHeader header;
    header.volume = textAt(record, 12, longestName);
    header.name = textAt(record, 76, longestName);
    header.size = record.u32(112) * bytesInKilobyte;
    header.free = record.u32(116) * bytesInKilobyte;
    header.created = convRemoveSecondsFromMacDate(record.u32(120));
    header.modified = convRemoveSecondsFromMacDate(record.u32(124));
    header.items =
        isNewer ? quint64(record.u32(1704)) + record.u32(1708) : quint64(record.u16(128)) + record.u16(130);
    header.comment = macText(record.text(134));
    header.label = record.u16(390) <= lastLabel ? record.u16(390) : 0;
    header.icon = record.bytes(396, 1281).toByteArray();
    header.isLoadedAtStart = record.u32(1832) == loadedAtStart;
    return header;
}

PellimorRecord PellimorRecord::decode(QByteArrayView bytes)
{
    const MacRecord record(bytes);
    return {
        .flags = record.u16(0),
        .parent = record.u32(4),
        .name = textAt(record, 8, longestName),
        .created = record.date(40),
        .modified = record.date(44),
        .kilobytes = record.u32(48),
        .creator = record.code(52),
        .type = record.code(56),
    };
}

quint32 archiveKindOf(quint32 creator)
{
    constexpr quint32 kinds[] = {fileCode("SIT!"), fileCode("CPCT"), fileCode("TOME"), fileCode("ZIP!")};
    const auto kind = std::ranges::find(kinds, creator);
    return kind == std::end(kinds) ? 0 : quint32(kind - kinds) + 1;
}

class PellimorItems {
public:
    PellimorItems(QByteArrayView records, ListedCatalog &catalog)
        : m_records(records)
        , m_ids(size_t(records.size() / recordSize))
        , m_catalog(catalog)
    {
    }
    bool add(Progress &progress); // false if some records were damaged

private:
    PellimorRecord record(size_t number) const
    {
        return PellimorRecord::decode(m_records.sliced(qsizetype(number) * recordSize, recordSize));
    }
    quint32 flagsOf(const PellimorRecord &record) const;

    const QByteArrayView m_records;
    std::vector<quint32> m_ids; // IDs in the new catalog
    ListedCatalog &m_catalog;
};

quint32 PellimorItems::flagsOf(const PellimorRecord &item) const
{
    quint32 flags = quint32(item.flags & PellimorRecord::Label) << ItemFlag::LabelShift;
    if (item.flags & PellimorRecord::Alias)
        flags |= ItemFlag::Alias;
    if (item.flags & PellimorRecord::Invisible)
        flags |= ItemFlag::Invisible;
    if (!(item.flags & PellimorRecord::InArchive))
        return flags;
    const bool isFolder = item.flags & PellimorRecord::Folder;
    return flags | ItemFlag::Archive | archiveKindOf(isFolder ? item.creator : record(item.parent).creator);
}

bool PellimorItems::add(Progress &progress)
{
    bool isWhole = true;
    for (size_t number = 1; number < m_ids.size(); ++number) {
        const PellimorRecord read = record(number);
        if (read.parent >= number || read.name.isEmpty()) {
            isWhole = false;
            continue;
        }
        ListedItem item;
        item.name = read.name;
        item.created = read.created;
        item.modified = read.modified;
        item.creator = read.creator;
        item.flags = flagsOf(read);
        if (read.flags & PellimorRecord::Folder) {
            m_ids[number] = m_catalog.addFolder(item, m_ids[read.parent]);
        } else {
            item.size = read.kilobytes * bytesInKilobyte;
            item.type = read.type;
            m_ids[number] = m_catalog.addFile(item, m_ids[read.parent]);
        }
        if (!goesOn(progress, number, item.name))
            return true;
    }
    return isWhole;
}
}

ImportOutcome readPellimorCatalog(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    QByteArray file;
    if (const int error = feLoadFile(request.path, &file))
        return {ImportOutcome::Trouble, resultText(error)};
    const std::optional<PellimorHeader> header = PellimorHeader::decode(file);
    if (!header)
        return {ImportOutcome::OtherFormat};
    ListedCatalog &catalog = volumes.add();
    catalog.setText(CatalogField::Name, header->name);
    catalog.setText(CatalogField::Comment, header->comment);
    catalog.setText(CatalogField::VolumeName, header->volume);
    catalog.fields().insert(CatalogField::ForeignIconChanged, header->icon);
    dbmemCatBlock &block = catalog.block();
    block.mSizeOfVolume = header->size;
    block.mFreeSpaceOnVolume = header->free;
    block.mVolumeCreated = header->created;
    block.mVolumeModified = header->modified;
    block.mTheLabel = header->label;
    block.mLoadCatDataAtStartup = header->isLoadedAtStart;

    if (header->items == 0)
        catalog.keepEmpty();
    const quint64 there = quint64(file.size() - headerSize) / recordSize;
    const quint64 records = qMin(header->items + 1, there);
    const QByteArrayView bytes = QByteArrayView(file).sliced(headerSize, qsizetype(records) * recordSize);
    const bool isWhole = PellimorItems(bytes, catalog).add(progress) && records == header->items + 1;
    return {isWhole ? ImportOutcome::Imported : ImportOutcome::Trouble};
}
