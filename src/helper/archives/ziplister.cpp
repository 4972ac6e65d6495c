#include "helper/archives/ziplister.h"

#include "core/base/ascii.h"
#include "core/base/bytes.h"
#include "core/base/userlocale.h"
#include "core/files/checksum.h"
#include "core/files/readcache.h"
#include "core/text/strings.h"
#include "core/text/unknownencoding.h"
#include "helper/archives/archivestream.h"
#include "helper/archives/inputfile.h"

#include <archive.h>
#include <archive_entry.h>

namespace {
// The end of an archive, little-endian:
//   56 bytes  "PK\6\6", ZIP64 only; at 40 and 48 the size of the directory and its place (u64)
//   20 bytes  "PK\6\7", ZIP64 only
//   22 bytes  "PK\5\6"; at 10 a u16 with the number of members, at 12 and 16 the size of the directory and
//             its place (u32), at 20 the length of the comment (u16)
//   the comment
struct ZipEnd {
    quint64 directory = 0, directoryEnd = 0;
    quint16 members = 0; // without what doesn't fit into the number
    QByteArray comment;

    static std::optional<ZipEnd> read(InputFile &file);
};

std::optional<ZipEnd> ZipEnd::read(InputFile &file)
{
    constexpr qsizetype recordSize = 22, zip64Size = 56 + 20;
    constexpr quint64 longest = zip64Size + recordSize + 0xFFFF;
    const quint64 tailStart = file.size() - qMin(file.size(), longest);
    const QByteArray tail = file.read(tailStart, longest);
    const qsizetype at = tail.size() < recordSize ? -1 : tail.lastIndexOf("PK\5\6", tail.size() - recordSize);
    if (at < 0)
        return {};
    ZipEnd end;
    ByteReader reader(tail);
    reader.seek(at + 10);
    end.members = reader.u16();
    quint64 size = reader.u32(), place = reader.u32();
    const quint16 commentLength = reader.u16();
    end.directoryEnd = tailStart + quint64(at);
    end.comment = tail.mid(at + recordSize, commentLength);
    end.comment.truncate(qsizetype(qstrlen(end.comment.constData())));
    if (at >= zip64Size && tail.mid(at - zip64Size, 4) == "PK\6\6") {
        end.directoryEnd -= zip64Size;
        reader.seek(at - zip64Size + 40);
        size = reader.u64();
        place = reader.u64();
    }
    // An archive that was cut off can end within another one, which is complete.
    if (at + recordSize + commentLength < tail.size() && place + size != end.directoryEnd)
        return {};
    end.directory = end.directoryEnd - qMin(end.directoryEnd, size);
    return end;
}

enum ZipSystem : quint8 { Dos = 0, Unix = 3, ClassicMac = 7, MacOs = 19 };

// Unless they are UTF-8, names are in the encoding of the system that packed them. Windows uses that of DOS.
QByteArray zipName(QByteArrayView stored, quint8 system)
{
    if (isAscii(stored) || stored.isValidUtf8())
        return stored.toByteArray();
    if (system == Unix || system == MacOs)
        return decodedText(stored, TextEncoding::Windows1252).toUtf8();
    if (system == ClassicMac)
        return decodedText(stored, TextEncoding::MacRoman).toUtf8();
    return nameFromDos(stored, userLocale()).toUtf8();
}

void zipReadExtrasField(QByteArrayView fields, QByteArrayView storedName, ArchiveEntry &entry)
{
    constexpr quint16 zip64 = 1, zipIt = 0x2705, unicodeName = 0x7075;
    constexpr quint64 seeZip64 = 0xFFFFFFFF;
    for (ByteReader reader(fields); reader.ok() && !reader.atEnd();) {
        const quint16 id = reader.u16();
        ByteReader field(reader.take(reader.u16()));
        if (id == zip64 && field.left() >= 8 && entry.size == seeZip64) {
            entry.size = field.u64();
        } else if (id == zipIt && field.left() >= 12) {
            field.skip(4);
            entry.typeCode = field.u32();
            entry.creatorCode = field.u32();
        } else if (id == unicodeName && field.u8() == 1 && field.u32() == crc32withInitialCrc32(storedName)) {
            if (const QByteArrayView name = field.take(quint64(field.left())); name.isValidUtf8())
                entry.path = name.toByteArray();
        }
    }
}

// The directory of an archive, read in portions.
class ZipDirectory {
public:
    ZipDirectory(InputFile &file, const ZipEnd &end)
        : m_file(file)
        , m_position(end.directory)
        , m_end(end.directoryEnd)
    {
    }
    bool atEnd() const { return left() == 0; }
    std::optional<ArchiveEntry> next();

private:
    quint64 left() const { return m_end - m_position; }
    QByteArrayView take(quint64 size);

    InputFile &m_file;
    quint64 m_position;
    const quint64 m_end;
    QByteArray m_bytes;
    quint64 m_used = 0;
};

// Shorter if the file can't be read.
QByteArrayView ZipDirectory::take(quint64 size)
{
    constexpr quint64 portion = 128 << 10;
    if (m_used + size > quint64(m_bytes.size())) {
        m_bytes = m_file.read(m_position, qMin(qMax(size, portion), left()));
        m_used = 0;
    }
    const QByteArrayView taken = QByteArrayView(m_bytes)
                                     .sliced(qsizetype(m_used))
                                     .first(qMin(qsizetype(size), m_bytes.size() - qsizetype(m_used)));
    m_used += quint64(taken.size());
    m_position += quint64(taken.size());
    return taken;
}

// A member starts with "PK\1\2" and has:
//    5  u8  system that packed it     12  u16  time    14  u16  date    24  u32  size
//   28  u16 each for the lengths of the name, the other fields and the comment, which follow from 46 on
// A damaged length can lead beyond the end. Then this stays in front of it, so that atEnd() is false.
std::optional<ArchiveEntry> ZipDirectory::next()
{
    constexpr quint64 headSize = 46;
    const QByteArray head = take(left() < headSize ? 0 : headSize).toByteArray();
    if (head.size() < qsizetype(headSize) || !head.startsWith("PK\1\2"))
        return {};
    const quint8 system = quint8(head[5]);
    ByteReader reader(head);
    reader.seek(12);
    const quint16 time = reader.u16(), date = reader.u16();
    reader.skip(8);
    ArchiveEntry entry;
    entry.size = reader.u32();
    const quint16 nameLength = reader.u16(), fieldsLength = reader.u16(), commentLength = reader.u16();
    if (quint64(nameLength) + fieldsLength + commentLength > left())
        return {};
    const QByteArray name = take(nameLength).toByteArray(), fields = take(fieldsLength).toByteArray();
    take(commentLength);
    entry.path = zipName(name.constData(), system);
    entry.modified = convDOZZTime2TamblorTime(time, date);
    zipReadExtrasField(fields, name, entry);
    if (system == Dos && !entry.path.contains('/')) // some programs for Windows store its own separators
        entry.path.replace('\\', '/');
    return entry;
}

void addZipMember(ArchiveEntry entry, ArchiveReply &reply)
{
    constexpr char forks[] = "__MACOSX/";
    if (entry.path.isEmpty() || qstrnicmp(entry.path.constData(), forks, sizeof forks - 1) == 0)
        reply.getsOn();
    else if (entry.path.endsWith('/'))
        reply.add({entry.path, ArchiveEntry::Folder});
    else
        reply.add(std::move(entry));
}

// Each member has its name in front of it, too, but often not its size, which is then counted.
ArchiveOutcome listWithoutDirectory(InputFile &file, ArchiveReply &reply)
{
    ArchiveOutcome outcome = readArchiveStream(file, reply, {archive_read_support_format_zip_streamable},
        [&](archive *reader, archive_entry *header) {
            ArchiveEntry entry = entryOfHeader(header);
            const void *bytes = nullptr;
            size_t size = 0;
            for (la_int64_t start = 0; !archive_entry_size_is_set(header)
                 && archive_read_data_block(reader, &bytes, &size, &start) == ARCHIVE_OK;)
                entry.size = quint64(start) + size;
            entry.path = zipName(archive_entry_pathname(header), Dos);
            addZipMember(std::move(entry), reply);
            return true;
        });
    outcome.error = ArchiveOutcome::Damaged;
    return outcome;
}
}

ArchiveOutcome zipEnter(InputFile &file, ArchiveReply &reply)
{
    const std::optional<ZipEnd> end = ZipEnd::read(file);
    if (!end)
        return file.read(0, 2) == "PK" ? listWithoutDirectory(file, reply)
                                       : ArchiveOutcome{ArchiveOutcome::UnknownFormat};
    ArchiveOutcome outcome;
    outcome.comment = PMRStringFromUTF8(end->comment);
    quint16 members = 0;
    ZipDirectory directory(file, *end);
    while (std::optional<ArchiveEntry> entry = directory.next()) {
        addZipMember(std::move(*entry), reply);
        ++members;
    }
    if (members != end->members && !directory.atEnd())
        outcome.error = ArchiveOutcome::Damaged;
    return outcome;
}
