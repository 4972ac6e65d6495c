#include "helper/archives/isodisc.h"

#include "core/base/bytes.h"
#include "core/files/readcache.h"
#include "core/text/strings.h"
#include "helper/archives/rockridge.h"

#include <QStringDecoder>

namespace {
constexpr quint64 sector = DiscImage::sectorSize;

// A member of a folder. Numbers are stored twice, the second time as big-endian:
//    0  u8   length of the record              1  u8   sectors before the content
//    2  u32  sector of the content            10  u32  size       18  7 bytes  date
//   25  u8   flags                            32  u8   length of the name, which follows
// After the name, an even number of bytes from the start, are the fields of extensions.
struct IsoRecord {
    enum Flag : quint8 { Folder = 2, Associated = 4, IsContinued = 128 };

    explicit IsoRecord(QByteArrayView record)
    {
        ByteReader reader(record);
        reader.skip(1);
        const quint64 before = reader.u8();
        place = (reader.u32() + before) * sector;
        reader.skip(4);
        size = reader.u32();
        reader.skip(4);
        modified = isoDate(reader.take(7));
        flags = reader.u8();
        reader.skip(6);
        name = reader.take(reader.u8());
        if (name.size() % 2 == 0)
            reader.skip(1);
        if (reader.ok())
            fields = reader.take(quint64(reader.left()));
    }
    bool isFolderItselfOrParent() const { return name.size() == 1 && quint8(name[0]) <= 1; }

    quint64 place = 0, size = 0;
    TMTime modified = 0;
    quint8 flags = 0;
    QByteArrayView name, fields;
};

// Records don't cross the end of a sector. The first one is about the folder itself. Returns false if that is
// missing, or if there are more behind an empty sector, which then could not be read. Empty ones at the end
// may just be unused.
bool forEachRecord(QByteArrayView folder, const std::function<void(const IsoRecord &)> &take)
{
    constexpr qsizetype shortest = 34;
    bool isWhole = !folder.isEmpty(), wasEmpty = false;
    for (qsizetype at = 0; at < folder.size();) {
        const qsizetype length = quint8(folder[at]);
        isWhole &= length == 0 ? at > 0 : !wasEmpty;
        wasEmpty |= length == 0 && at % qsizetype(sector) == 0;
        if (length >= shortest && length <= folder.size() - at)
            take(IsoRecord(folder.sliced(at, length)));
        at = length >= shortest ? at + length : (at / qsizetype(sector) + 1) * qsizetype(sector);
    }
    return isWhole;
}

// The first record of a folder is about the folder itself.
QByteArray firstRecord(DiscImage &disc, quint64 place)
{
    const QByteArray bytes = disc.read(place, 255);
    return bytes.isEmpty() ? bytes : bytes.first(qMin<qsizetype>(quint8(bytes[0]), bytes.size()));
}

class IsoTree {
public:
    IsoTree(DiscImage &disc, const DiscMember &top, bool isJoliet = false);
    DiscTree read(ArchiveReply &reply);

    bool hasRockRidge() const { return m_skipped >= 0; }
    bool hasUnknownEncoding = false;

private:
    bool readFolder(const DiscMember &folder, std::vector<DiscMember> &members);
    bool complete(DiscMember &member, const IsoRecord &record, const RockRidge &more);
    QByteArray nameOf(const IsoRecord &record, const RockRidge &more);

    DiscImage &m_disc;
    const DiscMember m_top;
    const bool m_isJoliet;
    qsizetype m_skipped = -1; // bytes before the fields of Rock Ridge; -1 if there are none
    bool m_isWhole = true;
};

// The record of the top folder itself says whether there is Rock Ridge. CD-ROM XA has 14 bytes before that.
IsoTree::IsoTree(DiscImage &disc, const DiscMember &top, bool isJoliet)
    : m_disc(disc)
    , m_top(top)
    , m_isJoliet(isJoliet)
{
    const QByteArray first = firstRecord(disc, top.content.firstPlace());
    const QByteArrayView fields = IsoRecord(first).fields;
    for (const qsizetype start : {0, 14}) {
        if (fields.size() >= start + 7 && fields.sliced(start).startsWith("SP\7\1\xBE\xEF"))
            m_skipped = quint8(fields[start + 6]);
    }
}

DiscTree IsoTree::read(ArchiveReply &reply)
{
    DiscTree tree;
    tree.readFolders(
        m_disc, m_top, [&](const DiscMember &folder, auto &members) { return readFolder(folder, members); },
        reply);
    tree.isWhole &= m_isWhole;
    tree.hasRockRidge = hasRockRidge();
    tree.hasShortNames = !tree.hasRockRidge && !m_isJoliet;
    return tree;
}

bool IsoTree::readFolder(const DiscMember &folder, std::vector<DiscMember> &members)
{
    m_isWhole &= folder.content.areWithin(m_disc.size());
    bool hasMovedFolders = false, isContinued = false;
    m_isWhole &= forEachRecord(folder.content.readAll(m_disc), [&](const IsoRecord &record) {
        if (record.isFolderItselfOrParent() || (record.flags & IsoRecord::Associated))
            return;
        const RockRidge more(m_disc,
            hasRockRidge() ? record.fields.sliced(qMin(m_skipped, record.fields.size())).toByteArray()
                           : QByteArray());
        if (isContinued && !members.empty()) { // files from 4 GB on have several records
            members.back().content.add(record.place, record.size);
            members.back().entry.size += record.size;
        } else if (more.isMovedFolder) {
            hasMovedFolders = true;
        } else if (DiscMember member;
                   complete(member, record, more) && nameMember(member, folder, nameOf(record, more))) {
            members.push_back(std::move(member));
        }
        isContinued = record.flags & IsoRecord::IsContinued;
    });
    return !hasMovedFolders || !members.empty();
}

bool IsoTree::complete(DiscMember &member, const IsoRecord &record, const RockRidge &more)
{
    member.content = {record.place, record.size};
    member.entry.created = more.created;
    member.entry.modified = more.modified ? more.modified : record.modified;
    if (more.movedFolder) {
        const quint64 place = *more.movedFolder * sector;
        member.content = {place, IsoRecord(firstRecord(m_disc, place)).size};
    }
    if (more.movedFolder || (record.flags & IsoRecord::Folder)) {
        member.entry.type = ArchiveEntry::Folder;
    } else if (more.type == ArchiveEntry::Link) {
        member.entry.type = ArchiveEntry::Link;
    } else {
        member.entry.size = more.uncompressedSize.value_or(quint32(record.size));
        member.isCompressed = more.uncompressedSize.has_value();
    }
    return !more.isSpecial;
}

QByteArray IsoTree::nameOf(const IsoRecord &record, const RockRidge &more)
{
    if (!more.name.isEmpty()) {
        const bool isUtf8 = isValidUtf8(more.name);
        hasUnknownEncoding |= !isUtf8;
        return isUtf8 ? more.name : decodedText(more.name, TextEncoding::Windows1252).toUtf8();
    }
    QByteArray name = m_isJoliet   ? QString(QStringDecoder(QStringDecoder::Utf16BE)(record.name)).toUtf8()
        : isValidUtf8(record.name) ? record.name.toByteArray()
                                   : decodedText(record.name, TextEncoding::Windows1252).toUtf8();
    if (name.endsWith(";1")) // the file's version
        name.chop(2);
    if (!m_isJoliet && name.endsWith('.')) // stands before an empty suffix
        name.chop(1);
    return name;
}
}

// Each descriptor is one sector, starting with sector 16. Those of ISO 9660 have "CD001" at 1. Those of UDF
// follow, with "NSR02" or "NSR03" at 1. At 0, 1 marks the volume and 2 a list with other names, which are
// those of Joliet if "%/" is at 88. The number of sectors is at 80 (u32) and the record of the top folder at
// 156.
IsoVolume::IsoVolume(DiscImage &disc, quint64 session)
{
    constexpr qsizetype topFolder = 156, recordSize = 34;
    constexpr quint64 first = 16, most = 16;
    const QByteArray descriptors = disc.read(session + first * sector, most * sector);
    for (qsizetype at = 0; at + qsizetype(sector) <= descriptors.size(); at += sector) {
        const QByteArrayView descriptor = QByteArrayView(descriptors).sliced(at, sector);
        hasUdf |= descriptor.sliced(1).startsWith("NSR0");
        if (!descriptor.sliced(1).startsWith("CD001"))
            continue;
        const IsoRecord record(descriptor.sliced(topFolder, recordSize));
        if (descriptor[0] == 1 && size == 0) {
            size = ByteReader(descriptor.sliced(80)).u32() * sector;
            top.content = {record.place, record.size};
        } else if (descriptor[0] == 2 && descriptor.sliced(88).startsWith("%/")) {
            jolietTop.content = {record.place, record.size};
        }
    }
}

// Joliet has neither links nor very long paths.
static bool hasAllFilesOf(const DiscTree &joliet, const DiscTree &rockRidge)
{
    const auto links = std::ranges::count(
        rockRidge.members, ArchiveEntry::Link, [](const DiscMember &member) { return member.entry.type; });
    return joliet.members.size() + size_t(links) >= rockRidge.members.size();
}

DiscTree readIsoVolume(DiscImage &disc, const IsoVolume &volume, ArchiveReply &reply)
{
    const auto joliet = [&] { return IsoTree(disc, volume.jolietTop, true).read(reply); };
    const bool hasJoliet = volume.jolietTop.content.size() > 0;
    IsoTree iso(disc, volume.top);
    if (hasJoliet && !iso.hasRockRidge())
        return joliet();
    DiscTree tree = iso.read(reply);
    if (hasJoliet && iso.hasUnknownEncoding) {
        if (DiscTree other = joliet(); hasAllFilesOf(other, tree))
            return other;
    }
    return tree;
}
