#include "helper/archives/hfsdisc.h"

#include "core/files/readcache.h"

#include <QHash>

namespace {
constexpr quint64 hfsBlock = 512;

ByteReader bigEndianAt(QByteArrayView bytes, qsizetype position)
{
    return readerAt(bytes, position, ByteReader::BigEndian);
}

using TakeHfsRecord = std::function<void(QByteArrayView key, QByteArrayView data)>;

// A node of a B-tree ends with a list of the places of its records (u16, backwards). Those with the contents
// of the tree have:
//    0  u32  the next one    8  u8  kind    10  u16  number of records
// A record starts with the length of its key (u8). What follows the key starts at an even place.
bool takeHfsNode(QByteArrayView node, const TakeHfsRecord &take)
{
    constexpr quint8 hasContents = 0xFF;
    const int records = quint8(node[8]) == hasContents ? bigEndianAt(node, 10).u16() : 0;
    for (int number = 0; number < records; ++number) {
        ByteReader ends = bigEndianAt(node, qMax(0, qsizetype(hfsBlock) - 2 * (number + 2)));
        const qsizetype end = ends.u16(), start = ends.u16();
        if (start >= end || end > node.size())
            return false;
        const QByteArrayView record = node.sliced(start, end - start);
        const qsizetype keyEnd = quint8(record[0]) + 1, data = keyEnd + keyEnd % 2;
        if (data < record.size())
            take(record.sliced(1, keyEnd - 1), record.sliced(data));
    }
    return records > 0;
}

// The first node has the number of the first one with contents at 24 (u32). If the way from there is damaged,
// this takes all others, too, and returns false.
bool forEachHfsRecord(QByteArrayView tree, const TakeHfsRecord &take)
{
    const auto nodes = quint32(tree.size() / qsizetype(hfsBlock));
    const auto node = [&](quint32 number) { return tree.sliced(number * qsizetype(hfsBlock), hfsBlock); };
    std::vector<bool> isTaken(nodes);
    const auto takeOnce = [&](quint32 number) {
        if (number >= nodes || isTaken[number])
            return false;
        isTaken[number] = true;
        return takeHfsNode(node(number), take);
    };
    bool isWhole = nodes > 0 && node(0)[8] == 1;
    for (quint32 next = bigEndianAt(tree, 24).u32(); isWhole && next != 0;) {
        isWhole = takeOnce(next);
        next = isWhole ? bigEndianAt(node(next), 0).u32() : 0;
    }
    for (quint32 number = 1; !isWhole && number < nodes; ++number)
        takeOnce(number);
    return isWhole;
}

class HfsVolume {
public:
    HfsVolume(DiscImage &disc, quint64 start);
    bool isValid() const { return m_blockSize > 0; }
    DiscTree read(ArchiveReply &reply);

private:
    struct Member {
        QByteArray name;
        DiscMember member;
        quint32 id = 0; // of a folder
    };

    DiscExtents extents(ByteReader reader) const;
    DiscExtents content(ByteReader firstExtents, quint32 file, quint64 size);
    void takeExtents(QByteArrayView key, QByteArrayView data);
    void takeMember(QByteArrayView key, QByteArrayView data);

    DiscImage &m_disc;
    quint64 m_firstBlock = 0, m_blockSize = 0;
    DiscExtents m_catalog;
    QHash<quint32, DiscExtents> m_moreExtents; // of fragmented files
    QHash<quint32, std::vector<Member>> m_members; // by folder
};

// The description of a volume is at 1024 and has:
//    0  "BD"    20  u32  size of its blocks    28  u16  where they start, in units of 512 bytes
//  124  "H+" if it only contains a volume of HFS+    130, 146  u32 and extents of two trees: that of further
//  extents and that of files and folders
HfsVolume::HfsVolume(DiscImage &disc, quint64 start)
    : m_disc(disc)
{
    const QByteArray bytes = disc.read(start + 1024, hfsBlock);
    if (bytes.size() < qsizetype(hfsBlock) || !bytes.startsWith("BD") || bytes.mid(124, 2) == "H+")
        return;
    m_blockSize = bigEndianAt(bytes, 20).u32();
    m_firstBlock = start + bigEndianAt(bytes, 28).u16() * hfsBlock;
    constexpr quint32 treeOfExtents = 3, treeOfMembers = 4;
    const QByteArray tree =
        content(bigEndianAt(bytes, 134), treeOfExtents, bigEndianAt(bytes, 130).u32()).readAll(disc);
    if (!forEachHfsRecord(tree, [this](QByteArrayView key, QByteArrayView data) { takeExtents(key, data); }))
        m_moreExtents.clear(); // or files could seem sound whose pieces are in the wrong order
    m_catalog = content(bigEndianAt(bytes, 150), treeOfMembers, bigEndianAt(bytes, 146).u32());
}

// Three extents, each with its first block and its number of blocks (u16).
DiscExtents HfsVolume::extents(ByteReader reader) const
{
    DiscExtents extents;
    for (int extent = 0; extent < 3; ++extent) {
        const quint64 first = reader.u16(), blocks = reader.u16();
        extents.add(m_firstBlock + first * m_blockSize, blocks * m_blockSize);
    }
    return extents;
}

// On damaged disks, many files can have the same number. Only the first one gets its further extents, or they
// could fill the memory.
DiscExtents HfsVolume::content(ByteReader firstExtents, quint32 file, quint64 size)
{
    DiscExtents content = extents(firstExtents);
    content.add(m_moreExtents.take(file));
    return content.part(0, size);
}

// The key has the fork at 0 (0 for data), the file's number at 1 (u32), and the extents' place in the file.
void HfsVolume::takeExtents(QByteArrayView key, QByteArrayView data)
{
    if (!key.isEmpty() && key[0] == 0) {
        const quint32 file = bigEndianAt(key, 1).u32();
        m_moreExtents[file].add(extents(bigEndianAt(data, 0)));
    }
}

// The key has the folder's number at 1 (u32) and the name from 5 on, with its length first. For folders and
// files follow:
//    0  u8  1             6  u32  number     10  u32 each for the dates of creation and modification
//    0  u8  2             8  creator         20  u32  number     26  u32  size     44  dates     74  extents
void HfsVolume::takeMember(QByteArrayView key, QByteArrayView data)
{
    enum Kind : quint8 { Folder = 1, File = 2 };
    const quint8 kind = quint8(data[0]);
    const QByteArrayView creator = data.sliced(qMin<qsizetype>(8, data.size()));
    const bool isDesktop = kind == File && (creator.startsWith("DMGR") || creator.startsWith("ERIK"));
    if ((kind != Folder && kind != File) || isDesktop) // the Finder's own lists
        return;
    ByteReader reader = bigEndianAt(key, 1);
    const quint32 folder = reader.u32();
    Member found{decodedText(reader.take(reader.u8()), TextEncoding::MacRoman).toUtf8().replace('/', ':')};
    ByteReader dates = bigEndianAt(data, kind == Folder ? 10 : 44);
    found.member.entry.created = convMacTime2TamblorTime(dates.u32());
    found.member.entry.modified = convMacTime2TamblorTime(dates.u32());
    if (kind == Folder) {
        found.member.entry.type = ArchiveEntry::Folder;
        found.id = bigEndianAt(data, 6).u32();
    } else {
        found.member.entry.size = bigEndianAt(data, 26).u32();
        found.member.content =
            content(bigEndianAt(data, 74), bigEndianAt(data, 20).u32(), found.member.entry.size);
    }
    m_members[folder].push_back(std::move(found));
}

DiscTree HfsVolume::read(ArchiveReply &reply)
{
    constexpr quint32 topFolder = 2;
    DiscTree tree;
    tree.isWhole = forEachHfsRecord(m_catalog.readAll(m_disc),
                       [this](QByteArrayView key, QByteArrayView data) { takeMember(key, data); })
        && !m_members.isEmpty();
    std::vector<Member> folders{{{}, {}, topFolder}};
    for (size_t at = 0; at < folders.size(); ++at) {
        reply.getsOn();
        const DiscMember folder = folders[at].member;
        for (Member &found : m_members.take(folders[at].id)) {
            if (!nameMember(found.member, folder, found.name))
                continue;
            tree.isWhole &= found.member.content.size() == found.member.entry.size
                && found.member.content.areWithin(m_disc.size());
            tree.members.push_back(found.member);
            if (found.member.entry.type == ArchiveEntry::Folder)
                folders.push_back(std::move(found));
        }
    }
    return tree;
}

// Partitions are listed from the second block on. Each has:
//    0  "PM"    4  u32  number of partitions    8  u32  its first block    48  "Apple_HFS" or another kind
// Only the first "Apple_HFS" counts. It can also have HFS+, which 7zz reads.
std::vector<quint64> startsOfHfs(DiscImage &disc)
{
    constexpr quint64 most = 64;
    std::vector<quint64> starts{0};
    for (const quint64 size : {hfsBlock, DiscImage::sectorSize}) {
        for (quint64 number = 1; number < most; ++number) {
            const QByteArray partition = disc.read(number * size, hfsBlock);
            if (!partition.startsWith("PM"))
                break;
            if (partition.mid(48).startsWith("Apple_HFS")) {
                starts.push_back(bigEndianAt(partition, 8).u32() * size);
                break;
            }
        }
    }
    return starts;
}
}

std::optional<DiscTree> readHfsVolume(DiscImage &disc, ArchiveReply &reply)
{
    for (const quint64 start : startsOfHfs(disc)) {
        if (HfsVolume volume(disc, start); volume.isValid())
            return volume.read(reply);
    }
    return {};
}
