#include "helper/archives/exfatdisc.h"

#include <QStringDecoder>

namespace {
// What a folder says about a member, in entries of 32 bytes, which have their kind at 0. The first one has:
//    1  u8  number of other entries    4  u16  attributes    8, 12  dates of creation and modification
//   22, 23  their time zones
// The second one has:
//    1  u8  flags    3  u8  length of the name    20  u32  first cluster    24  u64  size
// The others have 15 characters of the name each, from 2 on.
constexpr qsizetype exfatEntry = 32;

// As in ZIP archives. The time zone is in quarters of an hour, in 7 bits; the highest bit says if it is
// known.
TMTime exfatDate(ByteReader date, quint8 zone)
{
    constexpr int quarter = 15 * 60;
    const quint16 time = date.u16(), day = date.u16();
    const TMTime local = convDOZZTime2TamblorTime(time, day);
    if (local == 0 || !(zone & 128))
        return local;
    const int quarters = qint8(zone << 1) / 2;
    return convDarwinTimeToTamblorTime(convTMTimeToNSDate(local).toSecsSinceEpoch() - quarters * quarter);
}

class ExfatVolume {
public:
    static std::optional<ExfatVolume> at(DiscImage &disc);
    DiscTree read(ArchiveReply &reply);

private:
    explicit ExfatVolume(DiscImage &disc)
        : m_disc(disc)
    {
    }
    DiscExtents chain(quint32 cluster, quint64 size);
    bool readFolder(const DiscMember &folder, std::vector<DiscMember> &members);
    std::optional<DiscMember> member(QByteArrayView entries, const DiscMember &folder);

    DiscImage &m_disc;
    quint64 m_clusterSize = 0, m_clusters = 0; // where the first cluster is
    quint32 m_top = 0;
    QByteArray m_next; // the number of the cluster that follows each one (u32)
    qsizetype m_mayFollow = 0;
    bool m_isWhole = true;
};

// The first sector has "EXFAT   " at 3, and from 80 on, in sectors (u32): the place and size of the table of
// clusters, and the place of the clusters. The first cluster of the top folder is at 96 (u32). The numbers of
// bits of the sector size and of the number of sectors in a cluster are at 108 and 109 (u8).
std::optional<ExfatVolume> ExfatVolume::at(DiscImage &disc)
{
    constexpr quint64 largestTable = 64 << 20;
    constexpr quint8 mostSectorBits = 12, mostBits = 25;
    const QByteArray bytes = disc.read(0, 512);
    const quint8 sectorBits = readerAt(bytes, 108).u8(), clusterBits = readerAt(bytes, 109).u8();
    if (!bytes.mid(3).startsWith("EXFAT   ") || sectorBits > mostSectorBits
        || sectorBits + clusterBits > mostBits)
        return {};
    ByteReader reader = readerAt(bytes, 80);
    const quint64 table = quint64(reader.u32()) << sectorBits,
                  tableSize = quint64(reader.u32()) << sectorBits;
    ExfatVolume volume(disc);
    volume.m_clusters = quint64(reader.u32()) << sectorBits;
    volume.m_clusterSize = quint64(1) << (sectorBits + clusterBits);
    volume.m_top = readerAt(bytes, 96).u32();
    volume.m_next = disc.read(table, qMin(tableSize, largestTable));
    volume.m_mayFollow = volume.m_next.size() / 4;
    return volume;
}

// Clusters are numbered from 2. On damaged cards, files can share some or have endless ones. The size of the
// top folder is unknown, so only the mark at the end of its chain shows that nothing is missing.
DiscExtents ExfatVolume::chain(quint32 cluster, quint64 size)
{
    constexpr quint32 end = ~0u;
    DiscExtents extents;
    for (; cluster >= 2 && extents.size() < size && m_mayFollow > 0; --m_mayFollow) {
        const qsizetype place = qsizetype(cluster) * 4;
        if (place >= m_next.size())
            break;
        extents.add(m_clusters + (cluster - 2) * m_clusterSize, m_clusterSize);
        cluster = readerAt(m_next, place).u32();
    }
    m_isWhole &= extents.size() >= size || cluster == end;
    return extents.part(0, size);
}

std::optional<DiscMember> ExfatVolume::member(QByteArrayView entries, const DiscMember &folder)
{
    constexpr quint16 isFolder = 16;
    constexpr quint8 isInOnePiece = 2;
    constexpr qsizetype nameStart = 2 * exfatEntry, partOfName = 30;
    DiscMember member;
    member.entry.created = exfatDate(readerAt(entries, 8), quint8(entries[22]));
    member.entry.modified = exfatDate(readerAt(entries, 12), quint8(entries[23]));
    const QByteArrayView stream = entries.sliced(exfatEntry);
    const quint32 cluster = readerAt(stream, 20).u32();
    const quint64 size = readerAt(stream, 24).u64();
    if (size > 0 && (stream[1] & isInOnePiece) && cluster >= 2)
        member.content = {m_clusters + (cluster - 2) * m_clusterSize, size};
    else if (size > 0)
        member.content = chain(cluster, size);
    m_isWhole &= member.content.size() == size && member.content.areWithin(m_disc.size());
    if (readerAt(entries, 4).u16() & isFolder)
        member.entry.type = ArchiveEntry::Folder;
    else
        member.entry.size = size;
    QByteArray name;
    for (qsizetype at = nameStart; at < entries.size(); at += exfatEntry)
        name += entries.sliced(at + 2, partOfName);
    name.truncate(2 * quint8(stream[3]));
    const QString text = QStringDecoder(QStringDecoder::Utf16LE)(name);
    return nameMember(member, folder, text.toUtf8()) ? std::optional(member) : std::nullopt;
}

bool ExfatVolume::readFolder(const DiscMember &folder, std::vector<DiscMember> &members)
{
    enum Kind : quint8 { End = 0, File = 0x85, Stream = 0xC0 };
    const QByteArray list = folder.content.readAll(m_disc);
    // The top folder is never empty, because it lists the card's own tables, too.
    m_isWhole &= !folder.entry.path.isEmpty() || (!list.isEmpty() && list[0] != End);
    for (qsizetype at = 0; at + exfatEntry <= list.size() && list[at] != End; at += exfatEntry) {
        const qsizetype size = (1 + quint8(list[at + 1])) * exfatEntry;
        if (quint8(list[at]) != File || size <= exfatEntry || size > list.size() - at
            || quint8(list[at + exfatEntry]) != Stream)
            continue;
        if (std::optional<DiscMember> found = member(QByteArrayView(list).sliced(at, size), folder))
            members.push_back(std::move(*found));
        at += size - exfatEntry;
    }
    return true;
}

DiscTree ExfatVolume::read(ArchiveReply &reply)
{
    DiscMember top;
    top.content = chain(m_top, m_disc.size());
    DiscTree tree;
    tree.readFolders(
        m_disc, top, [&](const DiscMember &folder, auto &members) { return readFolder(folder, members); },
        reply);
    tree.isWhole &= m_isWhole && top.content.areWithin(m_disc.size());
    return tree;
}
}

std::optional<DiscTree> readExfatVolume(DiscImage &disc, ArchiveReply &reply)
{
    std::optional<ExfatVolume> volume = ExfatVolume::at(disc);
    return volume ? std::optional(volume->read(reply)) : std::nullopt;
}
