#include "helper/archives/isodisc.h"

#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/text/strings.h"
#include "helper/archives/archivestream.h"
#include "helper/archives/inputfile.h"
#include "helper/archives/rawimage.h"

#include <QDir>
#include <archive.h>
#include <archive_entry.h>

static constexpr qsizetype discSector = 2048;
static constexpr quint64 firstDescriptor = 16 * discSector;

// Returns the start of the first session behind `end`. CDs have a gap of 11,400 sectors there. Sectors are
// counted from the start of the disc, unlike in an image that is itself a file on the disc.
static std::optional<quint64> sessionBehind(InputFile &disc, quint64 end)
{
    constexpr quint64 longestGap = 64 << 20, atOnce = 1 << 20;
    constexpr qsizetype rootFolder = 158;
    const quint64 first = end + firstDescriptor;
    for (quint64 start = first; start < qMin(first + longestGap, disc.size()); start += atOnce) {
        const QByteArray sectors = disc.read(start, atOnce);
        for (qsizetype at = 0; at + discSector <= sectors.size(); at += discSector) {
            const QByteArrayView sector = QByteArrayView(sectors).sliced(at, discSector);
            const quint64 session = start + quint64(at) - firstDescriptor;
            if (sector.startsWith("\1CD001")
                && ByteReader(sector.sliced(rootFolder)).u32() * quint64(discSector) > session)
                return session;
        }
    }
    return {};
}

// Only the descriptors of ISO 9660. Sizes are those of the session, but libarchive compares them with the
// places of files.
static QByteArray forWholeDisc(QByteArray descriptors, quint64 sectors)
{
    constexpr char terminator = '\xFF';
    const QByteArray size = ByteWriter(ByteReader::LittleEndian).u32(quint32(sectors)).result();
    for (qsizetype at = 0; at + discSector <= descriptors.size(); at += discSector) {
        if (descriptors[at] == terminator)
            return descriptors.first(at + discSector);
        if (descriptors[at] != 0) // for booting
            descriptors.replace(at + 80, size.size(), size);
    }
    return descriptors;
}

DiscFormats::DiscFormats(const QString &image)
{
    constexpr quint64 most = 16 * discSector;
    constexpr int mostSessions = 99;
    InputFile disc(image);
    takeDescriptors(disc.read(firstDescriptor, most), 0);
    quint64 end = 0;
    for (int session = 1; session < mostSessions && isoSize > end && !hasUdf; ++session) {
        end = isoSize;
        const std::optional<quint64> next = sessionBehind(disc, end);
        if (!next)
            break;
        const QByteArray descriptors = disc.read(*next + firstDescriptor, most);
        takeDescriptors(descriptors, *next);
        lastDescriptors = forWholeDisc(descriptors, disc.size() / discSector);
    }
}

// Each descriptor is one sector, starting with sector 16. Those of ISO 9660 have "CD001" at 1. Those of UDF
// follow, with "NSR02" or "NSR03" at 1. At 0, 1 marks the volume, with its number of sectors at 80 (u32), and
// 2 marks Joliet, with "%/" at 88.
void DiscFormats::takeDescriptors(const QByteArray &descriptors, quint64 start)
{
    hasJoliet = false;
    for (qsizetype at = 0; at + discSector <= descriptors.size(); at += discSector) {
        const QByteArrayView descriptor = QByteArrayView(descriptors).sliced(at, discSector);
        const QByteArrayView kind = descriptor.sliced(1, 5);
        hasUdf |= kind.startsWith("NSR0");
        if (kind != QByteArrayView("CD001"))
            continue;
        if (descriptor[0] == 1 && isoSize <= start)
            isoSize = start + quint64(ByteReader(descriptor.sliced(80)).u32()) * discSector;
        hasJoliet |= descriptor[0] == 2 && descriptor.sliced(88).startsWith("%/");
    }
}

namespace {
struct IsoMember {
    ArchiveEntry entry;
    // If several files share their content, the path of the one that libarchive returns with the content.
    QByteArray source;
};

// Discs from Linux and Mac computers can have devices, pipes and sockets. These are left out.
std::optional<ArchiveEntry::Type> typeOfMember(archive_entry *header)
{
    switch (archive_entry_filetype(header)) {
    case AE_IFREG:
        return ArchiveEntry::File;
    case AE_IFDIR:
        return ArchiveEntry::Folder;
    case AE_IFLNK:
        return ArchiveEntry::Link;
    default:
        return {};
    }
}

int supportWithoutRockRidge(archive *reader)
{
    const int result = archive_read_support_format_iso9660(reader);
    return result == ARCHIVE_OK ? archive_read_set_options(reader, "iso9660:!rockridge") : result;
}

ArchiveOutcome readDisc(
    InputFile &image, const DiscFormats &formats, ArchiveReply &reply, const TakeHeader &take)
{
    const auto support =
        formats.usesRockRidge ? archive_read_support_format_iso9660 : supportWithoutRockRidge;
    return readArchiveStream(image, reply, {support}, take, {firstDescriptor, formats.lastDescriptors});
}

// Returns nothing if libarchive can't read all members.
std::optional<std::vector<IsoMember>> membersOfDisc(
    InputFile &image, DiscFormats &formats, ArchiveReply &reply)
{
    std::vector<IsoMember> members;
    IsoMember last; // the last member that came with its own content
    bool isWhole = true;
    const auto take = [&](archive *reader, archive_entry *header) {
        const char *const name = archive_entry_pathname(header);
        // libarchive skips folders that are stored before their parent folder, with a warning. And if names
        // have an unknown encoding, Joliet has better ones.
        isWhole = name && !archive_error_string(reader) && (!formats.hasJoliet || isValidUtf8(name));
        if (!isWhole)
            return false;
        IsoMember member{entryOfHeader(header)};
        member.source = member.entry.path;
        if (archive_entry_hardlink(header)) {
            member.entry.size = last.entry.size;
            member.source = last.source;
        } else {
            last = member;
        }
        if (archive_entry_birthtime_is_set(header))
            member.entry.created = convDarwinTimeToTamblorTime(archive_entry_birthtime(header));
        const std::optional<ArchiveEntry::Type> type = typeOfMember(header);
        member.entry.type = type.value_or(ArchiveEntry::File);
        if (type && member.entry.path != ".")
            members.push_back(std::move(member));
        return true;
    };
    const ArchiveOutcome outcome = readDisc(image, formats, reply, take);
    if (isWhole && !outcome.error)
        return members;
    // libarchive refuses very long names of files from earlier sessions.
    const bool mayHaveShorterNames = formats.usesRockRidge && !formats.lastDescriptors.isEmpty();
    formats.usesRockRidge = false;
    return mayHaveShorterNames ? membersOfDisc(image, formats, reply) : std::nullopt;
}

ArchiveOutcome writeContent(archive *reader, const QString &path, quint64 size, ArchiveReply &reply)
{
    RawImage file(path, reply);
    for (;;) {
        const void *bytes = nullptr;
        size_t length = 0;
        la_int64_t offset = 0;
        const int result = archive_read_data_block(reader, &bytes, &length, &offset);
        if (result == ARCHIVE_EOF)
            return {file.finish(size) ? ArchiveOutcome::None : ArchiveOutcome::NoRoom};
        if (result != ARCHIVE_OK)
            return {ArchiveOutcome::Damaged, QString::fromUtf8(archive_error_string(reader))};
        if (!file.write(quint64(offset), QByteArrayView(static_cast<const char *>(bytes), qsizetype(length))))
            return {ArchiveOutcome::NoRoom};
    }
}

void setModificationDate(const QString &path, TMTime modified)
{
    QFile file(path);
    if (modified && file.open(QFile::ReadWrite))
        file.setFileTime(QDateTime::fromSecsSinceEpoch(unixTimeFromCivil(convTMTimeToNSDate(modified))),
            QFile::FileModificationTime);
}

// All `entries` have the content that libarchive reads next. Existing files are kept.
ArchiveOutcome unpackContent(
    archive *reader, const QList<const ArchiveEntry *> &entries, const QString &folder, ArchiveReply &reply)
{
    QString first;
    ArchiveOutcome failure;
    for (const ArchiveEntry *entry : entries) {
        const QString path = folder + '/' + fileNameText(entry->path);
        if (QFile::exists(path))
            continue;
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        if (!file.open(QFile::WriteOnly)) { // discs can have longer names than the disks of this computer
            failure = {ArchiveOutcome::Damaged, file.errorString()};
            continue;
        }
        file.remove();
        if (first.isEmpty()) {
            if (const ArchiveOutcome outcome = writeContent(reader, path, entry->size, reply); outcome.error)
                return outcome;
            first = path;
        } else if (!hasRoomFor(entry->size, folder) || !QFile::copy(first, path)) {
            return {ArchiveOutcome::NoRoom};
        }
        setModificationDate(path, entry->modified);
    }
    return failure;
}
}

ArchiveOutcome listIsoDisc(const QString &image, DiscFormats formats, ArchiveReply &reply)
{
    InputFile file(image);
    std::optional<std::vector<IsoMember>> members = membersOfDisc(file, formats, reply);
    if (!members)
        return {ArchiveOutcome::UnknownFormat};
    for (IsoMember &member : *members)
        reply.add(std::move(member.entry));
    return {formats.isoSize > file.size() ? ArchiveOutcome::Damaged : ArchiveOutcome::None};
}

ArchiveOutcome unpackIsoMembers(const QString &image, const ArchiveOrder &order, ArchiveReply &reply)
{
    InputFile file(image);
    DiscFormats formats(image);
    const std::optional<std::vector<IsoMember>> members = membersOfDisc(file, formats, reply);
    if (!members)
        return {ArchiveOutcome::Damaged};
    const QSet<QByteArray> wanted(order.members.begin(), order.members.end());
    QHash<QByteArray, QList<const ArchiveEntry *>> bySource;
    for (const auto &[entry, source] : *members) {
        if (entry.type == ArchiveEntry::File && wanted.contains(entry.path))
            bySource[source] << &entry;
    }
    ArchiveOutcome unpacking;
    const auto take = [&](archive *reader, archive_entry *header) {
        if (archive_entry_hardlink(header))
            return true;
        const auto entries = bySource.take(entryOfHeader(header).path);
        if (const ArchiveOutcome one = unpackContent(reader, entries, order.folder, reply); one.error)
            unpacking = one;
        return unpacking.error != ArchiveOutcome::NoRoom && !bySource.isEmpty();
    };
    const ArchiveOutcome reading = readDisc(file, formats, reply, take);
    return unpacking.error ? unpacking : reading;
}
