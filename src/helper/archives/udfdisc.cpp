#include "helper/archives/udfdisc.h"

#include <QStringDecoder>

namespace {
// All descriptors start with a tag:
//    0  u16  kind    4  u8  sum of the tag's other bytes    12  u32  block of this descriptor
enum class UdfTag : quint16 {
    Damaged = 0,
    Anchor = 2,
    Partition = 5,
    Volume = 6,
    FileSet = 256,
    Member = 257,
    MoreExtents = 258,
    File = 261,
    ExtendedFile = 266,
};
constexpr qsizetype tagSize = 16, shortestBlock = 512;

UdfTag udfTag(QByteArrayView descriptor)
{
    if (descriptor.size() < tagSize)
        return UdfTag::Damaged;
    quint8 sum = 0;
    for (qsizetype at = 0; at < tagSize; ++at)
        sum += at == 4 ? 0 : quint8(descriptor[at]);
    return sum == quint8(descriptor[4]) ? UdfTag(ByteReader(descriptor).u16()) : UdfTag::Damaged;
}

// Minutes from UTC in the lower 12 bits, year, then a byte each for month, day, hour, minute and second.
TMTime udfDate(ByteReader reader)
{
    constexpr int unknownZone = -2047;
    const int zone = qint16(reader.u16() << 4) >> 4, year = reader.i16(), month = reader.u8(),
              day = reader.u8(), hour = reader.u8(), minute = reader.u8();
    const QDateTime date = civilDateTime(year, month, day, hour, minute, reader.u8());
    return date.isValid()
        ? convDarwinTimeToTamblorTime(date.toSecsSinceEpoch() - (zone == unknownZone ? 0 : zone * 60))
        : 0;
}

// The first byte says how many bits a character has.
QByteArray udfName(QByteArrayView name)
{
    if (name.isEmpty())
        return {};
    const QByteArrayView characters = name.sliced(1);
    return (name[0] == 16 ? QString(QStringDecoder(QStringDecoder::Utf16BE)(characters))
                          : QString::fromLatin1(characters))
        .toUtf8();
}

// The place of a descriptor. Partitions are counted in the order in which the volume lists them.
struct UdfAddress {
    quint32 block = 0;
    quint16 partition = 0;
};

UdfAddress udfAddress(ByteReader &reader)
{
    const quint32 block = reader.u32();
    return {block, reader.u16()};
}

struct UdfFile {
    // Devices, pipes and sockets are between Device and Socket.
    enum Kind : quint8 { Unspecified = 0, Folder = 4, Device = 6, Socket = 10, Link = 12, BlockTable = 248 };

    quint8 kind = Unspecified;
    DiscMember member;
};

class UdfVolume {
public:
    // `anchor` is the place of the descriptor that leads to all others.
    static std::optional<UdfVolume> at(DiscImage &disc, quint64 anchor, quint64 blockSize);
    static std::optional<UdfVolume> ofSession(DiscImage &disc, quint64 session);
    static std::optional<UdfVolume> atEnd(DiscImage &disc);

    std::optional<DiscTree> read(ArchiveReply &reply);
    quint64 end() const;

private:
    UdfVolume(DiscImage &disc, quint64 blockSize)
        : m_disc(disc)
        , m_blockSize(blockSize)
    {
    }
    void takeDescriptors(const QByteArray &descriptors);
    void addPartitions();
    DiscExtents withReplacedBlocks(const DiscExtents &whole, ByteReader map) const;
    void takeTableOfBlocks(quint16 partition);
    void replaceTableOfBlocks(quint16 partition, ArchiveReply &reply);
    DiscExtents metadataFile(quint16 partition, ByteReader map) const;

    DiscExtents place(UdfAddress address, quint64 size) const;
    QByteArray block(UdfAddress address) const { return place(address, m_blockSize).readAll(m_disc); }
    std::optional<UdfFile> file(UdfAddress address) const;
    DiscExtents extents(QByteArray descriptors, quint8 kind, quint16 partition) const;
    bool readFolder(const DiscMember &folder, std::vector<DiscMember> &members);

    DiscImage &m_disc;
    quint64 m_blockSize;
    QHash<quint16, DiscExtents> m_numbered; // the partitions by their own numbers
    QByteArray m_maps; // says how the volume uses them
    std::vector<DiscExtents> m_partitions;
    std::optional<quint16> m_withoutTable; // a partition whose table of blocks is missing
    UdfAddress m_fileSet;
    bool m_isWhole = true;
};

//   16  u32  size of the descriptors    20  u32  their first block    24  the same for a copy
std::optional<UdfVolume> UdfVolume::at(DiscImage &disc, quint64 anchor, quint64 blockSize)
{
    constexpr quint64 most = 1 << 20;
    const QByteArray bytes = disc.read(anchor, shortestBlock);
    ByteReader reader = readerAt(bytes, 12);
    if (udfTag(bytes) != UdfTag::Anchor || reader.u32() * blockSize != anchor)
        return {};
    UdfVolume volume(disc, blockSize);
    for (int copy = 0; copy < 2 && volume.m_maps.isEmpty(); ++copy) {
        const quint64 size = reader.u32(), place = reader.u32() * blockSize;
        volume.takeDescriptors(disc.read(place, qMin(size, most)));
    }
    volume.addPartitions();
    return volume.m_partitions.empty() ? std::nullopt : std::optional(volume);
}

std::optional<UdfVolume> UdfVolume::ofSession(DiscImage &disc, quint64 session)
{
    for (const quint64 blockSize : {2048, 512, 1024, 4096}) {
        for (const quint64 block : {256, 512}) { // the second one on write-once discs that aren't closed
            if (const auto volume = at(disc, session + block * blockSize, blockSize))
                return volume;
        }
    }
    return {};
}

std::optional<UdfVolume> UdfVolume::atEnd(DiscImage &disc)
{
    constexpr quint64 blockSize = DiscImage::sectorSize, farthest = 512;
    const quint64 blocks = disc.size() / blockSize;
    for (quint64 block = blocks; block > 0 && block + farthest > blocks; --block) {
        if (const auto volume = at(disc, (block - 1) * blockSize, blockSize))
            return volume;
    }
    return {};
}

// A partition has its number at 22 (u16), its first block at 188 (u32) and its number of blocks at 192 (u32).
// A volume has its size of blocks at 212 (u32), the address of its file set at 252 and its partition maps at
// 440, with their size at 264 (u32).
void UdfVolume::takeDescriptors(const QByteArray &descriptors)
{
    for (qsizetype at = 0; at + shortestBlock <= descriptors.size(); at += qsizetype(m_blockSize)) {
        const QByteArrayView descriptor = QByteArrayView(descriptors).sliced(at);
        const UdfTag tag = udfTag(descriptor);
        if (tag == UdfTag::Partition) {
            ByteReader reader = readerAt(descriptor, 188);
            const quint64 first = reader.u32(), blocks = reader.u32();
            m_numbered[readerAt(descriptor, 22).u16()] = {first * m_blockSize, blocks * m_blockSize};
        } else if (tag == UdfTag::Volume && readerAt(descriptor, 212).u32() == m_blockSize) {
            ByteReader fileSet = readerAt(descriptor, 252);
            m_fileSet = udfAddress(fileSet);
            m_maps = readerAt(descriptor, 440).take(readerAt(descriptor, 264).u32()).toByteArray();
        }
    }
}

// Each map starts with its kind and its length. Kind 1 has the partition's number at 4 (u16). Others have a
// name at 5, the number at 38, and what they need to find the blocks of the partition from 40 on.
void UdfVolume::addPartitions()
{
    for (QByteArrayView left = m_maps; left.size() >= 6;) {
        const qsizetype length = quint8(left[1]);
        if (length < 6 || length > left.size())
            break;
        const QByteArrayView map = left.first(length), name = map.sliced(5);
        const auto partition = quint16(m_partitions.size());
        m_partitions.push_back(m_numbered.value(readerAt(map, map[0] == 1 ? 4 : 38).u16()));
        if (name.startsWith("*UDF Sparable Partition"))
            m_partitions.back() = withReplacedBlocks(m_partitions.back(), readerAt(map, 40));
        else if (name.startsWith("*UDF Virtual Partition"))
            takeTableOfBlocks(partition);
        else if (name.startsWith("*UDF Metadata Partition"))
            m_partitions.back() = metadataFile(partition, readerAt(map, 40));
        left = left.sliced(length);
    }
}

// On rewritable discs, a table lists the groups of blocks that went bad and the ones used instead. It has its
// name at 17, the number of groups at 48 (u16), and from 56 on for each group its first block and the new one
// (u32).
DiscExtents UdfVolume::withReplacedBlocks(const DiscExtents &whole, ByteReader map) const
{
    constexpr quint64 largestTable = 1 << 20;
    const quint64 groupSize = map.u16() * m_blockSize;
    const int copies = map.u8();
    map.skip(1);
    const quint64 tableSize = qMin<quint64>(map.u32(), largestTable);
    for (int copy = 0; copy < copies && map.ok(); ++copy) {
        const QByteArray table = m_disc.read(map.u32() * m_blockSize, tableSize);
        if (!table.mid(17).startsWith("*UDF Sparing Table"))
            continue;
        QMap<quint64, quint64> replaced;
        ByteReader reader = readerAt(table, 56);
        for (int group = readerAt(table, 48).u16(); group > 0 && reader.left() >= 8; --group) {
            const quint64 before = reader.u32() * m_blockSize;
            replaced[before] = reader.u32() * m_blockSize;
        }
        DiscExtents partition;
        for (const auto &[before, now] : replaced.asKeyValueRange()) {
            if (before >= partition.size() && before < whole.size()) { // other groups are still free
                partition.add(whole.part(partition.size(), before - partition.size()));
                partition.add(now, groupSize);
            }
        }
        partition.add(whole.part(partition.size(), whole.size()));
        return partition;
    }
    return whole;
}

// Write-once discs can't change the descriptions of files. Instead, the last file on the disc is a table that
// says for each block where its newest version is. Before revision 2.00, 36 bytes with a name follow the
// table. Since then, it starts with its place in the file (u16).
void UdfVolume::takeTableOfBlocks(quint16 partition)
{
    constexpr quint64 farthest = 512;
    constexpr quint32 noBlock = ~quint32(0);
    const quint64 first = m_partitions[partition].firstPlace(), end = qMax(m_disc.size(), first);
    for (quint64 blocks = (end - first) / m_blockSize, back = 1; back <= qMin(blocks, farthest); ++back) {
        const auto file = this->file({quint32(blocks - back), partition});
        if (!file || (file->kind != UdfFile::BlockTable && file->kind != UdfFile::Unspecified))
            continue;
        QByteArray table = file->member.content.readAll(m_disc);
        if (file->kind == UdfFile::BlockTable)
            table.remove(0, ByteReader(table).u16());
        else if (table.last(qMin<qsizetype>(table.size(), 35)).startsWith("*UDF Virtual Alloc Tbl"))
            table.chop(36);
        else
            continue;
        DiscExtents blocksInUse;
        for (ByteReader reader(table); reader.left() >= 4;) {
            const quint32 block = reader.u32();
            blocksInUse.add(
                block == noBlock ? DiscExtents::unwritten : first + block * m_blockSize, m_blockSize);
        }
        m_partitions[partition] = blocksInUse;
        return;
    }
    m_withoutTable = partition;
}

// A disc that was cut off has lost its table. But the tag of each folder and description of a file has its
// number in the table, and the last one with a number is the newest. Other blocks are lost.
void UdfVolume::replaceTableOfBlocks(quint16 partition, ArchiveReply &reply)
{
    constexpr quint64 largestDisc = quint64(128) << 30, atOnce = 1 << 20;
    const quint64 end = qMin(m_disc.size(), largestDisc);
    QMap<quint32, quint64> places;
    for (quint64 start = m_partitions[partition].firstPlace(); start < end; start += atOnce) {
        const QByteArray blocks = m_disc.read(start, atOnce);
        for (qsizetype at = 0; at + tagSize <= blocks.size(); at += qsizetype(m_blockSize)) {
            const QByteArrayView block = QByteArrayView(blocks).sliced(at);
            const UdfTag tag = udfTag(block);
            const quint32 number = readerAt(block, 12).u32();
            if (tag >= UdfTag::FileSet && tag <= UdfTag::ExtendedFile && number < end / m_blockSize)
                places[number] = start + quint64(at);
        }
        reply.getsOn();
    }
    DiscExtents blocksInUse;
    for (const auto &[number, place] : places.asKeyValueRange()) {
        blocksInUse.add(m_disc.size(), number * m_blockSize - blocksInUse.size());
        blocksInUse.add(place, m_blockSize);
    }
    m_partitions[partition] = blocksInUse;
    m_isWhole = false;
}

// Since revision 2.50, the folders and the descriptions of files can be in a file of their own, which has a
// copy.
DiscExtents UdfVolume::metadataFile(quint16 partition, ByteReader map) const
{
    for (int copy = 0; copy < 2; ++copy) {
        if (const auto file = this->file({map.u32(), partition}); file && file->member.content.size() > 0)
            return file->member.content;
    }
    return {};
}

DiscExtents UdfVolume::place(UdfAddress address, quint64 size) const
{
    return address.partition < m_partitions.size()
        ? m_partitions[address.partition].part(address.block * m_blockSize, size)
        : DiscExtents();
}

// The description of a file:
//   27  u8   kind                      34  u16  how its extents are stored, in the lower 3 bits
//   56  u64  size                      84  date of modification
// An extended one has the date of modification at 92 and that of creation at 104. At 168, or 208 in an
// extended one, are the sizes of the extended attributes and of the list of extents (u32). Both follow.
std::optional<UdfFile> UdfVolume::file(UdfAddress address) const
{
    constexpr quint8 isStoredHere = 3;
    const QByteArray bytes = block(address);
    const UdfTag tag = udfTag(bytes);
    if (tag != UdfTag::File && tag != UdfTag::ExtendedFile)
        return {};
    const bool isExtended = tag == UdfTag::ExtendedFile;
    UdfFile file{readerAt(bytes, 27).u8()};
    file.member.entry.size = readerAt(bytes, 56).u64();
    file.member.entry.modified = udfDate(readerAt(bytes, isExtended ? 92 : 84));
    if (isExtended)
        file.member.entry.created = udfDate(readerAt(bytes, 104));
    ByteReader reader = readerAt(bytes, isExtended ? 208 : 168);
    const quint32 attributes = reader.u32(), extentsSize = reader.u32();
    reader.skip(attributes);
    const quint8 storage = readerAt(bytes, 34).u8() & 7;
    const auto here = quint64(reader.position());
    const QByteArray list = reader.take(extentsSize).toByteArray();
    const DiscExtents content = storage == isStoredHere ? place(address, m_blockSize).part(here, list.size())
                                                        : extents(list, storage, address.partition);
    file.member.content = content.part(0, file.member.entry.size);
    return file;
}

// An extent has its size, with its state in the upper 2 bits, and its first block. Kind 0 has nothing else
// and means blocks of the file's own partition; kind 1 has a whole address, and so does kind 2, after two
// more sizes.
DiscExtents UdfVolume::extents(QByteArray list, quint8 kind, quint16 partition) const
{
    enum State { Recorded = 0, Continued = 3 };
    constexpr int mostLists = 1000; // damaged discs can have endless ones
    const qsizetype step = kind == 0 ? 8 : kind == 1 ? 16 : 20;
    DiscExtents extents;
    for (int lists = 0; lists < mostLists && !list.isEmpty(); ++lists) {
        QByteArray next;
        for (qsizetype at = 0; at + step <= list.size() && next.isEmpty(); at += step) {
            const quint32 stateAndSize = readerAt(list, at).u32(), size = stateAndSize & 0x3FFFFFFF;
            ByteReader reader = readerAt(list, at + (kind == 2 ? 12 : 4));
            const UdfAddress address = kind == 0 ? UdfAddress{reader.u32(), partition} : udfAddress(reader);
            if (size == 0)
                return extents;
            if (stateAndSize >> 30 == Recorded) {
                extents.add(place(address, size));
            } else if (stateAndSize >> 30 != Continued) {
                extents.add(DiscExtents::unwritten, size);
            } else if (const QByteArray more = block(address); udfTag(more) == UdfTag::MoreExtents) {
                next = readerAt(more, 24).take(readerAt(more, 20).u32()).toByteArray();
            }
        }
        list = next;
    }
    return extents;
}

// A folder's list has for each member:
//   18  u8  flags    19  u8  length of the name    24  address    36  u16  length of other data, before the
//   name
// Each one starts at a multiple of 4.
bool UdfVolume::readFolder(const DiscMember &folder, std::vector<DiscMember> &members)
{
    enum Flag : quint8 { IsFolder = 2, IsDeleted = 4, IsParent = 8 };
    const QByteArray list = folder.content.readAll(m_disc);
    for (qsizetype at = 0; at + 38 <= list.size();) {
        const QByteArrayView bytes = QByteArrayView(list).sliced(at);
        if (udfTag(bytes) != UdfTag::Member) { // the part of a damaged disc that could not be read
            m_isWhole = false;
            at += 4;
            continue;
        }
        const quint8 flags = quint8(bytes[18]), nameLength = quint8(bytes[19]);
        ByteReader reader = readerAt(bytes, 24);
        const UdfAddress address = udfAddress(reader);
        reader.seek(36);
        reader.skip(reader.u16());
        const QByteArray name = udfName(reader.take(nameLength));
        at += (reader.position() + 3) / 4 * 4;
        if ((flags & (IsDeleted | IsParent)) || name == "Non-Allocatable Space") // the bad blocks of a CD-RW
            continue;
        std::optional<UdfFile> file = this->file(address);
        m_isWhole &= file && file->member.content.size() == file->member.entry.size
            && file->member.content.areWithin(m_disc.size());
        if (!file)
            file.emplace(flags & IsFolder ? UdfFile::Folder : UdfFile::Unspecified);
        if (file->kind == UdfFile::Folder || file->kind == UdfFile::Link) {
            file->member.entry.type = file->kind == UdfFile::Link ? ArchiveEntry::Link : ArchiveEntry::Folder;
            file->member.entry.size = 0;
        }
        if ((file->kind < UdfFile::Device || file->kind > UdfFile::Socket)
            && nameMember(file->member, folder, name))
            members.push_back(std::move(file->member));
    }
    return true;
}

// The file set has the address of the top folder at 404.
std::optional<DiscTree> UdfVolume::read(ArchiveReply &reply)
{
    if (m_withoutTable)
        replaceTableOfBlocks(*m_withoutTable, reply);
    const QByteArray fileSet = block(m_fileSet);
    ByteReader reader = readerAt(fileSet, 404);
    const std::optional<UdfFile> top = file(udfAddress(reader));
    if (udfTag(fileSet) != UdfTag::FileSet || !top || top->kind != UdfFile::Folder)
        return {};
    DiscTree tree;
    tree.readFolders(
        m_disc, top->member,
        [&](const DiscMember &folder, auto &members) { return readFolder(folder, members); }, reply);
    tree.isWhole &= m_isWhole;
    return tree;
}

quint64 UdfVolume::end() const
{
    quint64 end = 0;
    for (const DiscExtents &partition : m_numbered) {
        if (partition.size() > 0)
            end = qMax(end, partition.firstPlace() + partition.size());
    }
    return end;
}
}

// Rewritable discs keep the start of their first session, but each new session also leaves a mark at the end.
std::optional<DiscTree> readNewestUdfVolume(DiscImage &disc, quint64 lastSession, ArchiveReply &reply)
{
    for (auto volume : {UdfVolume::atEnd(disc), UdfVolume::ofSession(disc, lastSession)}) {
        if (std::optional<DiscTree> tree = volume ? volume->read(reply) : std::nullopt)
            return tree;
    }
    return {};
}

quint64 endOfUdfVolume(DiscImage &disc, quint64 session)
{
    const auto volume = UdfVolume::ofSession(disc, session);
    return volume ? volume->end() : 0;
}
