/*
 * Packs a file or a folder tree into a new ZIP archive. compressToZIPFile() lists all entries
 * first, so that an item that can't be stored ends the work before the target is written.
 * feSaveFile() then passes a descriptor to writeArchive(), which has packEntry() open, fill and
 * close one entry after the other, as the library allows only one open entry per archive. Results
 * are ints, with 0 for success. The first error is kept, and entries, files and the archive are
 * still closed after it.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/formats/zipfile.h"

#include <QDir>
#include <QDirIterator>
#include <cerrno>
#include <fcntl.h>

#define zipFile ZipHandle // the library's handle has the same name as our class
#include <minizip/zip.h>
#undef zipFile

namespace {

struct Entry {
    QString path;
    QString name; // in the archive; folders end with "/"
};

// Empty if the source contains something that an archive can't store, such as a link. It would be lost when
// the original is deleted.
std::optional<QList<Entry>> entriesOf(const QString &source)
{
    const QFileInfo info(source);
    if (!info.isDir())
        return info.isFile() ? std::optional(QList<Entry>{{source, info.fileName()}}) : std::nullopt;
    QList<Entry> result;
    const QDir folder(source);
    // Hidden and System make the walk include hidden files, pipes and broken links. Otherwise they
    // would be left out unnoticed.
    QDirIterator walk(source, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
        QDirIterator::Subdirectories);
    while (walk.hasNext()) {
        // Names are relative to the source, whose own name isn't stored: for "/a/docs", the file
        // "/a/docs/x/y.txt" becomes "x/y.txt".
        const QString path = walk.next(), name = folder.relativeFilePath(path);
        // Links need their own test because isDir() and isFile() look at what a link leads to.
        if (walk.fileInfo().isSymLink() || !(walk.fileInfo().isDir() || walk.fileInfo().isFile()))
            return {};
        result.append({path, walk.fileInfo().isDir() ? name + '/' : name});
    }
    return result;
}

voidpf duplicateFile(voidpf file, const void *, int)
{
    // The library closes its stream together with the archive. With a duplicate, the descriptor
    // from feSaveFile() stays open for its owner.
    const int own = fcntl(*static_cast<int *>(file), F_DUPFD_CLOEXEC, 0);
    return own < 0 ? nullptr : fdopen(own, "wb");
}

int systemError()
{
    // The library can fail without a system error. An errno of 0 must not be passed on, as it
    // would look like success.
    return errno ? fileResult(errno) : int(Result::Failed);
}

int beginEntry(ZipHandle archive, const Entry &entry)
{
    static constexpr quint64 largestOldEntry = 0xFFFFFFFF;
    // This flag tells unpacking programs how to read the names, so it must match the toUtf8()
    // below.
    static constexpr uLong namesAreUtf8 = 1 << 11;
    const KVDateTimeRec date = KVSecondsToDate(feGetFileModificationDate(entry.path));
    zip_fileinfo info = {};
    using Part = decltype(info.tmz_date.tm_sec); // unsigned only in some versions of the library
    // The library counts months from 0, so December is 11 here.
    info.tmz_date = {Part(date.second), Part(date.minute), Part(date.hour), Part(date.day),
        Part(date.month - 1), Part(date.year)};
    // Sizes from 4,294,967,295 bytes need the Zip64 form, which must be chosen before the contents
    // are written.
    const bool isLarge = feGetFileSize(entry.path) >= largestOldEntry;
    // The negative window size produces raw deflate data without a zlib header, as ZIP requires.
    return zipOpenNewFileInZip4_64(archive, entry.name.toUtf8().constData(), &info, nullptr, 0, nullptr, 0,
        nullptr, Z_DEFLATED, Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY, nullptr,
        0, 0, namesAreUtf8, isLarge);
}

int packFile(ZipHandle archive, const QString &path)
{
    static constexpr quint64 pieceSize = 1 << 20;
    int file = -1;
    if (const int error = feOpenExistingFilePath(path, &file, false))
        return error;
    QByteArray piece(pieceSize, Qt::Uninitialized);
    quint64 offset = 0, count = 0;
    int error = 0;
    // Ends after a read that returns no bytes. That last round writes nothing.
    do {
        error = feReadFromFile(file, offset, pieceSize, piece.data(), &count);
        if (!error && zipWriteInFileInZip(archive, piece.constData(), unsigned(count)) != ZIP_OK)
            error = systemError();
        offset += count;
    } while (!error && count > 0);
    feCloseFile(file);
    return error;
}

int packEntry(ZipHandle archive, const Entry &entry)
{
    if (beginEntry(archive, entry) != ZIP_OK)
        return systemError();
    const int error = entry.name.endsWith('/') ? 0 : packFile(archive, entry.path);
    // Closing writes the rest of the compressed data, so it can fail even if every write before it
    // succeeded.
    return zipCloseFileInZip(archive) != ZIP_OK && !error ? systemError() : error;
}

int writeArchive(int file, const QList<Entry> &entries)
{
    zlib_filefunc64_def functions;
    fill_fopen64_filefunc(&functions);
    functions.zopen64_file = duplicateFile;
    functions.opaque = &file;
    ZipHandle archive = zipOpen2_64(nullptr, APPEND_STATUS_CREATE, nullptr, &functions);
    if (!archive)
        return Result::Failed;
    int error = 0;
    for (const Entry &entry : entries) {
        if ((error = packEntry(archive, entry)) != 0)
            break;
    }
    // zipClose() writes the directory at the end of the archive, so its failure counts as well. It
    // is also needed after an error, to release the handle.
    return zipClose(archive, nullptr) != ZIP_OK && !error ? systemError() : error;
}

}

Result compressToZIPFile(const QString &source, const QString &target, bool deleteOriginal)
{
    const std::optional<QList<Entry>> entries = entriesOf(source);
    // An empty folder is no failure: its list exists but has no entries.
    if (!entries)
        return Result::Failed;
    const int error = feSaveFile(target, [&entries](int file) { return writeArchive(file, *entries); });
    if (!error && deleteOriginal)
        QFileInfo(source).isDir() ? QDir(source).removeRecursively() : feDeleteFileAtPath(source) == 0;
    return error;
}
