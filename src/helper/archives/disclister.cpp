#include "helper/archives/disclister.h"

#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "core/formats/zlibdata.h"
#include "helper/archives/exfatdisc.h"
#include "helper/archives/hfsdisc.h"
#include "helper/archives/isodisc.h"
#include "helper/archives/rawimage.h"
#include "helper/archives/udfdisc.h"
#include "platform/files/files.h"

#include <QDir>

namespace {
// Returns the start of the first session behind `end`. CDs have a gap of 11,400 sectors there. Sectors are
// counted from the start of the disc, unlike in an image that is itself a file on the disc.
std::optional<quint64> sessionBehind(DiscImage &disc, quint64 end)
{
    constexpr quint64 longestGap = 64 << 20, atOnce = 1 << 20, sector = DiscImage::sectorSize,
                      descriptors = 16 * sector;
    for (quint64 start = end + descriptors; start < qMin(end + longestGap, disc.size()); start += atOnce) {
        const QByteArray sectors = disc.read(start, atOnce);
        for (qsizetype at = 0; at + qsizetype(sector) <= sectors.size(); at += sector) {
            const QByteArrayView found = QByteArrayView(sectors).sliced(at + 1, 5);
            const quint64 session = start + quint64(at) - descriptors;
            if ((found == QByteArrayView("CD001") && IsoVolume(disc, session).isAt(session))
                || (found == QByteArrayView("BEA01") && endOfUdfVolume(disc, session) > session))
                return session;
        }
    }
    return {};
}

quint64 sizeOfFiles(const DiscTree &tree)
{
    quint64 size = 0;
    for (const DiscMember &member : tree.members)
        size += member.entry.size;
    return size;
}

// Each session of a disc lists the files of the earlier ones, too.
std::optional<DiscTree> readLastSession(DiscImage &disc, ArchiveReply &reply)
{
    constexpr int mostSessions = 99;
    quint64 session = 0;
    IsoVolume iso(disc, session);
    if (iso.size == 0 && !iso.hasUdf)
        return {};
    const auto end = [&] { return qMax(session + iso.size, iso.hasUdf ? endOfUdfVolume(disc, session) : 0); };
    for (int number = 1; number < mostSessions; ++number) {
        const std::optional<quint64> next = sessionBehind(disc, end());
        if (!next)
            break;
        session = *next;
        iso = IsoVolume(disc, session);
        reply.getsOn();
    }
    std::optional<DiscTree> udf = iso.hasUdf ? readNewestUdfVolume(disc, session, reply) : std::nullopt;
    if (iso.size == 0)
        return udf;
    DiscTree tree = readIsoVolume(disc, iso, reply);
    tree.isWhole &= session + iso.size <= disc.size();
    // Many discs have both. With Rock Ridge, ISO 9660 has the longest names, and genisoimage's UDF leaves
    // files of earlier sessions empty. But some discs have most of their files only in UDF.
    const bool isIsoBetter =
        !udf || udf->members.empty() || (tree.hasRockRidge && sizeOfFiles(tree) >= sizeOfFiles(*udf));
    return isIsoBetter ? tree : udf;
}

std::optional<DiscTree> readDisc(DiscImage &disc, ArchiveReply &reply)
{
    std::optional<DiscTree> tree = readLastSession(disc, reply), mac = readHfsVolume(disc, reply);
    if (!tree && !mac)
        return readExfatVolume(disc, reply);
    if (!tree || !mac)
        return tree ? tree : mac;
    const quint64 size = sizeOfFiles(*tree), macSize = sizeOfFiles(*mac);
    return macSize > size || (macSize == size && tree->hasShortNames) ? mac : tree;
}

// Reading the tree of a large disc can take minutes, and its files are unpacked in portions. So the last tree
// is kept.
const std::optional<DiscTree> &treeOf(const QString &image, DiscImage &disc, ArchiveReply &reply)
{
    static std::optional<DiscTree> tree;
    static platform::FileId imageOfTree;
    platform::FileId now;
    const bool isKnown = platform::fileId(fileSystemPath(image), &now, true) == 0 && now == imageOfTree;
    if (!isKnown) {
        tree = readDisc(disc, reply);
        imageOfTree = disc.error() ? platform::FileId() : now;
    }
    return tree;
}

// zisofs divides a file into blocks. Its header has 16 bytes, with the number of bits of the block size
// (15 to 17) at 13. The ends of all blocks follow (u32), starting with the end of this list.
ArchiveOutcome writeUnpacked(DiscImage &disc, const DiscMember &member, RawImage &file)
{
    constexpr quint64 listStart = 16, smallestBlock = 32 << 10, largestBlock = 128 << 10;
    const QByteArray header = member.content.read(disc, 0, listStart);
    const quint64 blockSize = header.size() < qsizetype(listStart) ? 0 : quint64(1) << (header[13] & 31);
    if (blockSize < smallestBlock || blockSize > largestBlock)
        return {ArchiveOutcome::Damaged};
    for (quint64 done = 0, entry = listStart; done < member.entry.size; done += blockSize, entry += 4) {
        const QByteArray ends = member.content.read(disc, entry, 8);
        ByteReader reader(ends);
        const quint64 start = reader.u32(), end = reader.u32();
        if (start == end) // all bytes are 0
            continue;
        const QByteArray packed = member.content.read(disc, start, qMin(end - start, 2 * largestBlock)),
                         block = zlibUnpacked(packed, qsizetype(blockSize));
        if (block.isNull())
            return {ArchiveOutcome::Damaged};
        if (!file.write(done, block))
            return {ArchiveOutcome::NoRoom};
    }
    return {};
}

ArchiveOutcome writeStored(DiscImage &disc, const DiscMember &member, RawImage &file)
{
    constexpr quint64 atOnce = 1 << 20;
    if (member.content.size() != member.entry.size || !member.content.areWithin(disc.size()))
        return {ArchiveOutcome::Damaged};
    for (quint64 done = 0; done < member.content.size(); done += atOnce) {
        if (!file.write(done, member.content.read(disc, done, atOnce)))
            return {ArchiveOutcome::NoRoom};
    }
    return {};
}

// Existing files are kept.
ArchiveOutcome unpackMember(
    DiscImage &disc, const DiscMember &member, const QString &folder, ArchiveReply &reply)
{
    const QString path = folder + '/' + fileNameText(member.entry.path);
    if (QFile::exists(path))
        return {};
    QDir().mkpath(QFileInfo(path).path());
    QFile target(path);
    if (!target.open(QFile::WriteOnly)) // discs can have longer names than the disks of this computer
        return {ArchiveOutcome::Damaged, target.errorString()};
    RawImage file(path, reply);
    const ArchiveOutcome outcome =
        member.isCompressed ? writeUnpacked(disc, member, file) : writeStored(disc, member, file);
    if (outcome.error)
        return outcome;
    if (disc.error())
        return {ArchiveOutcome::Unreadable, qt_error_string(disc.error())};
    if (!file.finish(member.entry.size))
        return {ArchiveOutcome::NoRoom};
    if (member.entry.modified)
        target.setFileTime(
            QDateTime::fromSecsSinceEpoch(unixTimeFromCivil(convTMTimeToNSDate(member.entry.modified))),
            QFile::FileModificationTime);
    return {};
}
}

ArchiveOutcome listDisc(const QString &image, ArchiveReply &reply)
{
    DiscImage disc(image);
    const std::optional<DiscTree> &tree = treeOf(image, disc, reply);
    if (!tree)
        return {ArchiveOutcome::UnknownFormat};
    for (const DiscMember &member : tree->members)
        reply.add(member.entry);
    if (disc.error())
        return {ArchiveOutcome::Unreadable, qt_error_string(disc.error())};
    return {tree->isWhole ? ArchiveOutcome::None : ArchiveOutcome::Damaged};
}

ArchiveOutcome unpackDiscMembers(const QString &image, const ArchiveOrder &order, ArchiveReply &reply)
{
    DiscImage disc(image);
    const std::optional<DiscTree> &tree = treeOf(image, disc, reply);
    if (!tree)
        return {ArchiveOutcome::Damaged};
    const QSet<QByteArray> wanted(order.members.begin(), order.members.end());
    ArchiveOutcome outcome;
    for (const DiscMember &member : tree->members) {
        if (member.entry.type != ArchiveEntry::File || !wanted.contains(member.entry.path))
            continue;
        if (const ArchiveOutcome one = unpackMember(disc, member, order.folder, reply); one.error)
            outcome = one;
        if (outcome.error == ArchiveOutcome::NoRoom || outcome.error == ArchiveOutcome::Unreadable)
            break;
    }
    return outcome;
}
