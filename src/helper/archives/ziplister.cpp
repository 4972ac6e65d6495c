#include "helper/archives/ziplister.h"

#include "core/base/ascii.h"
#include "core/base/bytes.h"
#include "core/text/strings.h"
#include "helper/archives/inputfile.h"

#include <cstring>
#include <minizip/unzip.h>

namespace {
// The end of an archive, little-endian:
//   56 bytes  "PK\6\6", ZIP64 only
//   20 bytes  "PK\6\7", ZIP64 only; at 8 a u64 with the offset of the record before it
//   22 bytes  "PK\5\6"; at 10 a u16 with the number of members, at 20 one with the length of the comment
//   the comment
struct ZipEnd {
    bool hasMembers = false;
    // Start of a ZIP64 archive, to which its offsets refer; minizip finds that of other archives on its own.
    quint64 start = 0;
    QByteArray comment;

    static std::optional<ZipEnd> read(InputFile &file);
};

std::optional<ZipEnd> ZipEnd::read(InputFile &file)
{
    constexpr qsizetype recordSize = 22, locatorSize = 20, zip64Size = 56 + locatorSize;
    constexpr quint64 longest = zip64Size + recordSize + 0xFFFF;
    const quint64 tailStart = file.size() - qMin(file.size(), longest);
    const QByteArray tail = file.read(tailStart, longest);
    const qsizetype at = tail.size() < recordSize ? -1 : tail.lastIndexOf("PK\5\6", tail.size() - recordSize);
    if (at < 0)
        return {};
    ZipEnd end;
    ByteReader reader(tail);
    reader.seek(at + 10);
    end.hasMembers = reader.u16() != 0 || reader.u32() != 0;
    reader.seek(at + 20);
    end.comment = tail.mid(at + recordSize, reader.u16());
    end.comment.truncate(qsizetype(qstrlen(end.comment.constData())));
    if (at >= zip64Size && tail.mid(at - zip64Size, 4) == "PK\6\6") {
        reader.seek(at - locatorSize + 8);
        const quint64 found = tailStart + quint64(at - zip64Size);
        end.start = found - qMin(found, reader.u64());
    }
    return end;
}

// Gives minizip buffered access to the file, because it reads the directory byte by byte.
class ZipWindow {
public:
    ZipWindow(InputFile &file, quint64 start)
        : m_file(file)
        , m_start(start)
    {
    }
    unzFile open();

private:
    uLong read(void *buffer, uLong length);

    InputFile &m_file;
    const quint64 m_start;
    quint64 m_position = 0;
    QByteArray m_bytes;
    quint64 m_bytesPosition = 0;
};

uLong ZipWindow::read(void *buffer, uLong length)
{
    constexpr quint64 windowSize = 128 << 10;
    if (m_position < m_bytesPosition || m_position + length > m_bytesPosition + quint64(m_bytes.size())) {
        m_bytes = m_file.read(m_start + m_position, qMax<quint64>(length, windowSize));
        m_bytesPosition = m_position;
        length = qMin(length, uLong(m_bytes.size()));
    }
    const char *bytes = m_bytes.constData() + (m_position - m_bytesPosition);
    if (length == 1)
        *static_cast<char *>(buffer) = *bytes;
    else
        std::memcpy(buffer, bytes, length);
    m_position += length;
    return length;
}

unzFile ZipWindow::open()
{
    zlib_filefunc64_def calls = {};
    calls.opaque = this;
    calls.zopen64_file = [](voidpf self, const void *, int) { return self; };
    calls.zread_file = [](voidpf self, voidpf, void *buffer, uLong length) {
        return static_cast<ZipWindow *>(self)->read(buffer, length);
    };
    calls.ztell64_file = [](voidpf self, voidpf) -> ZPOS64_T {
        return static_cast<ZipWindow *>(self)->m_position;
    };
    calls.zseek64_file = [](voidpf self, voidpf, ZPOS64_T offset, int origin) {
        ZipWindow &window = *static_cast<ZipWindow *>(self);
        if (origin == ZLIB_FILEFUNC_SEEK_END)
            offset += window.m_file.size() - window.m_start;
        else if (origin == ZLIB_FILEFUNC_SEEK_CUR)
            offset += window.m_position;
        if (offset > window.m_file.size())
            return -1L;
        window.m_position = offset;
        return 0L;
    };
    calls.zclose_file = calls.zerror_file = [](voidpf, voidpf) { return 0; };
    return unzOpen2_64(nullptr, &calls);
}

QByteArray zipName(QByteArrayView stored)
{
    static constexpr char16_t ibm850[] = u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»"
                                         u"░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀"
                                         u"ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗¾¶§÷¸°¨·¹³²■\u00A0";
    static_assert(std::size(ibm850) == 128 + 1);
    if (isAscii(stored) || stored.isValidUtf8())
        return stored.toByteArray();
    QString name;
    for (const quint8 byte : stored)
        name += QChar(byte < 128 ? char16_t(byte) : ibm850[byte - 128]);
    return name.toUtf8();
}

void zipReadExtrasField(QByteArrayView fields, ArchiveEntry &entry)
{
    constexpr quint16 zip64 = 1, zipIt = 0x2705;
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
        }
    }
}

int listZipMembers(unzFile zip, ArchiveReply &reply)
{
    constexpr uLong longest = 0xFFFF;
    constexpr char forks[] = "__MACOSX/";
    std::vector<char> name(longest + 1), extras(longest);
    int result = unzGoToFirstFile(zip);
    for (; result == UNZ_OK; result = unzGoToNextFile(zip)) {
        unz_file_info64 info;
        result =
            unzGetCurrentFileInfo64(zip, &info, name.data(), longest, extras.data(), longest, nullptr, 0);
        if (result != UNZ_OK)
            break;
        if (name[0] == 0 || qstrnicmp(name.data(), forks, sizeof forks - 1) == 0) {
            reply.getsOn();
            continue;
        }
        ArchiveEntry entry{zipName(QByteArrayView(name.data(), qsizetype(qstrlen(name.data()))))};
        if (entry.path.endsWith('/')) {
            entry.type = ArchiveEntry::Folder;
        } else {
            entry.size = info.uncompressed_size;
            entry.modified = convDOZZTime2TamblorTime(quint16(info.dosDate), quint16(info.dosDate >> 16));
            zipReadExtrasField(QByteArrayView(extras.data(), qsizetype(info.size_file_extra)), entry);
        }
        reply.add(std::move(entry));
    }
    return result;
}
}

ArchiveOutcome zipEnter(InputFile &file, ArchiveReply &reply)
{
    const std::optional<ZipEnd> end = ZipEnd::read(file);
    if (!end)
        return {file.read(0, 2) == "PK" ? ArchiveOutcome::Damaged : ArchiveOutcome::UnknownFormat};
    ArchiveOutcome outcome;
    outcome.comment = PMRStringFromUTF8(end->comment);
    if (!end->hasMembers)
        return outcome;
    ZipWindow window(file, end->start);
    const std::unique_ptr<void, int (*)(unzFile)> zip(window.open(), unzClose);
    if (!zip) {
        outcome.error = ArchiveOutcome::Damaged;
        return outcome;
    }
    // With this number, minizip continues until it finds something that isn't a member.
    constexpr ZPOS64_T uncounted = 0xFFFF;
    unz_global_info64 whole = {};
    unzGetGlobalInfo64(zip.get(), &whole);
    const int result = listZipMembers(zip.get(), reply);
    if (result != UNZ_END_OF_LIST_OF_FILE && !(whole.number_entry == uncounted && reply.hasEntries()))
        outcome.error = ArchiveOutcome::Damaged;
    return outcome;
}
