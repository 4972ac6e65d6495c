/*
 * Lists and unpacks the files in a ZIP archive with minizip. The handle that open() creates
 * belongs to the zipFile until the destructor closes it. members() and read() walk through the
 * archive with stopAtMember(), which leaves the handle at the file where the visitor stopped, and
 * readCurrentMember() depends on that position. As a handle has only one position, calls for the
 * same archive must not overlap.
 */
#include "core/formats/zipfile.h"

#include "core/files/fileengine.h"
#include "core/text/strings.h"

#include <functional>
#include <minizip/unzip.h>

// The archive uses a file that feOpenExistingFilePath() opened, so it never waits for a pipe or a device.
static voidpf takeFile(voidpf file, const void *, int)
{
    // The stream takes over the descriptor, so closing the archive closes it too.
    return fdopen(*static_cast<int *>(file), "rb");
}

std::unique_ptr<zipFile> zipFile::open(const QString &path)
{
    int file = -1;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return nullptr;
    zlib_filefunc64_def functions;
    fill_fopen64_filefunc(&functions);
    functions.zopen64_file = takeFile;
    // The library calls takeFile() while unzOpen2_64() runs, so a pointer to a local variable is
    // enough. The path can be null because takeFile() ignores it.
    functions.opaque = &file;
    unzFile handle = unzOpen2_64(nullptr, &functions);
    return handle ? std::unique_ptr<zipFile>(new zipFile(handle)) : nullptr;
}

zipFile::~zipFile()
{
    unzClose(m_handle);
}

// Stops at the file for which the visitor returns false.
static bool stopAtMember(unzFile handle, const std::function<bool(const zipFile::Member &member)> &visit)
{
    // ZIP stores the length of a name in 16 bits, so every name fits.
    static constexpr uLong longestName = 0xFFFF;
    QByteArray name(longestName, Qt::Uninitialized);
    for (int result = unzGoToFirstFile(handle); result == UNZ_OK; result = unzGoToNextFile(handle)) {
        unz_file_info64 info;
        if (unzGetCurrentFileInfo64(handle, &info, name.data(), longestName, nullptr, 0, nullptr, 0)
            != UNZ_OK)
            return false;
        // minizip adds no final zero to a name that fills the buffer, so the length must come from
        // the info.
        const QByteArrayView nameBytes(name.constData(), qsizetype(qMin(info.size_filename, longestName)));
        // The upper half of dosDate is the date, the lower half the time: 0x5A216000 gives the
        // date 0x5A21 and the time 0x6000.
        if (!visit({PMRStringFromUTF8(nameBytes), info.uncompressed_size, info.compressed_size,
                quint16(info.dosDate), quint16(info.dosDate >> 16)}))
            return true;
    }
    return false;
}

QList<zipFile::Member> zipFile::members()
{
    QList<Member> result;
    stopAtMember(m_handle, [&result](const Member &member) {
        result.append(member);
        return true;
    });
    return result;
}

static std::optional<QByteArray> readCurrentMember(unzFile handle, quint64 size)
{
    static constexpr int chunkSize = 0xFC00;
    if (unzOpenCurrentFile(handle) != UNZ_OK)
        return {};
    QByteArray content(""), chunk(chunkSize, Qt::Uninitialized);
    int count = 0;
    // Stops at most one chunk after the stated size, however much the data would unpack to. The
    // comparison below then rejects it.
    while (
        quint64(content.size()) <= size && (count = unzReadCurrentFile(handle, chunk.data(), chunkSize)) > 0)
        content.append(chunk.constData(), count);
    const bool isSound = unzCloseCurrentFile(handle) == UNZ_OK; // also compares the checksum
    return isSound && quint64(content.size()) == size ? std::optional(content) : std::nullopt;
}

std::optional<QByteArray> zipFile::read(const QString &name, quint64 limit)
{
    quint64 size = 0;
    // The size is overwritten for each file passed, so at the end it belongs to the one found. If
    // a name occurs twice, the first file counts.
    const bool found = stopAtMember(m_handle, [&](const Member &member) {
        size = member.size;
        return member.name != name;
    });
    // The limit is compared with the stated size before anything is unpacked, and
    // readCurrentMember() holds the file to that size.
    return found && size <= limit ? readCurrentMember(m_handle, size) : std::nullopt;
}

std::optional<QByteArray> readFileDataFromZip(zipFile &archive, const QString &name)
{
    return archive.read(name);
}
