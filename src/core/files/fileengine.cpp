/*
 * Turns paths into the bytes that the file system expects, calls the platform layer, and
 * translates its errors into the program's results. Everything with a path goes through
 * fileSystemPath() first; where that returns null, the functions here that open, create, move or
 * delete stop before touching the disk. Descriptors from the open and create functions go back
 * through feCloseFile(). Reads and successful writes leave the file's position behind the bytes
 * they handled, and feAppendToFile() continues from there.
 */
#include "core/files/fileengine.h"

#include "core/base/results.h"
#include "core/files/filemoves.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"

#include <algorithm>
#include <cerrno>
#include <memory>
#include <new>
#include <unistd.h>

void feInitialize() { }

// Refuses text that can't name the file exactly. A zero character would end the path early in
// system calls, a replacement character shows that the original bytes were lost in decoding, and
// unpaired surrogates have no valid UTF-8.
QByteArray fileSystemPath(const QString &path)
{
    if (path.isEmpty() || path.contains(QChar(0)) || path.contains(QChar::ReplacementCharacter)
        || !path.isValidUtf16())
        return {};
    return path.toUtf8();
}

QString fileNameText(const QByteArray &name)
{
    // If a name begins with a byte-order mark, the mark is part of the name. Qt would remove it.
    const bool marked = name.startsWith("\xEF\xBB\xBF");
    // The mark takes three bytes in UTF-8. They are cut off before decoding, and the mark is put
    // back as one character.
    return marked ? QChar(QChar::ByteOrderMark) + QString::fromUtf8(name.sliced(3)) : QString::fromUtf8(name);
}

int fileResult(int error)
{
    return error == EACCES || error == EPERM ? int(Result::AccessDenied) : error;
}

// Errors without a case pass unchanged, and so does 0, which feMoveItem() needs to recognize
// success.
int desktopResult(int error)
{
    switch (error) {
    case ENOENT:
    case ENOTDIR:
        return Result::NoSuchFile;
    case EACCES:
    case EPERM:
    case EROFS:
        return Result::NoWritePermission;
    case EEXIST:
    case ENOTEMPTY:
        return Result::FileExistsAlready;
    case ENOSPC:
    case EDQUOT:
        return Result::OutOfSpace;
    default:
        return error;
    }
}

int feOpenExistingFilePath(const QString &path, int *file, bool write)
{
    *file = -1;
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::NoPath;
    const int error = platform::openRegularFile(bytes, write, file);
    if (error == ETIMEDOUT) // a file that can't be reached may exist
        return error;
    // A missing file gives Result::Failed. Other errors keep their meaning: a file that exists but
    // may not be read gives Result::AccessDenied.
    if (error == EINVAL || (error && !feFileExists(path)))
        return Result::Failed;
    return fileResult(error);
}

Result feCreateFile(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::NoPath;
    int file;
    const int error = platform::createFile(bytes, 0666, &file);
    // An existing file counts as success, so feCreateAndOpenFile() opens old and new files alike.
    if (error)
        return error == EEXIST ? 0 : error;
    return feCloseFile(file);
}

Result feCreateAndOpenFile(const QString &path, int *file)
{
    *file = -1;
    const int error = feCreateFile(path);
    return error ? error : feOpenExistingFilePath(path, file, true);
}

Result feCreateAndOpenDataFileUnicode(const QString &folder, const QString &name, int *file)
{
    *file = -1;
    const QByteArray bytes = fileSystemPath(folder + '/' + name);
    if (bytes.isNull())
        return Result::NoPath;
    const int error = platform::createFile(bytes, 0666, file);
    // Unlike feCreateFile(), this reports an existing file, so success means that the file is new.
    return error == EEXIST ? int(Result::FileExists) : error;
}

static bool seek(int file, quint64 offset)
{
    // lseek() accepts a position beyond the end of the file, but not a negative one, which an
    // offset of 2^63 or more becomes.
    return ::lseek(file, off_t(offset), SEEK_SET) >= 0;
}

int feReadFromFile(int file, quint64 offset, quint64 length, void *buffer, quint64 *done)
{
    quint64 count = 0;
    if (done)
        *done = 0;
    if (!seek(file, offset))
        return Result::EndOfFile;
    // Doesn't use the file's position, which another reader of the same file may be changing.
    const int error = platform::readAt(file, offset, buffer, length, &count);
    // Moves by what was really read, so after a short read the position is where the data stopped.
    seek(file, offset + count);
    if (done)
        *done = count;
    return error;
}

Result feWriteToFile(int file, quint64 offset, quint64 length, const void *data)
{
    if (!seek(file, offset))
        return Result::EndOfFile;
    const int error = platform::writeAt(file, offset, data, length);
    // After an error the position stays at `offset`, where the failed write began.
    if (!error)
        seek(file, offset + length);
    return error;
}

Result feAppendToFile(int file, quint64 length, const void *data)
{
    // Writes at the current position, wherever that is. After 100 bytes were written at offset 0,
    // this continues at 100; to add to a file just opened, call feSeekToEndOfFile() first.
    const off_t position = ::lseek(file, 0, SEEK_CUR);
    return position < 0 ? Result(errno) : feWriteToFile(file, position, length, data);
}

int feSeekToEndOfFile(int file)
{
    ::lseek(file, 0, SEEK_END);
    return 0;
}

quint64 feGetEOF(int file)
{
    platform::FileId id;
    // An error also gives 0, so callers can't tell it from an empty file.
    return platform::fileId(file, &id) == 0 ? id.size : 0;
}

Result feSetEOF(int file, quint64 length)
{
    // Can also lengthen the file, with zeros. The file's position doesn't move, even if it is now
    // beyond the end.
    return platform::fileLayer().ftruncate(file, off_t(length)) == 0 ? 0 : int(Result::Failed);
}

Result feSetFileSize(const QString &path, quint64 length)
{
    int file;
    if (const int error = feOpenExistingFilePath(path, &file, true))
        return error;
    const int error = feSetEOF(file, length);
    feCloseFile(file);
    return error;
}

Result feCopyFileData(int source, quint64 sourceOffset, quint64 length, int target, quint64 targetOffset)
{
    constexpr quint64 largestChunk = 4 << 20;
    // Copying 10 MiB takes pieces of 4, 4 and 2 MiB, while a short range only gets a buffer of its
    // own size.
    const quint64 chunk = std::min(length, largestChunk);
    const std::unique_ptr<char[]> buffer(new (std::nothrow) char[chunk]);
    if (!buffer)
        return Result::OutOfMemory;
    // Advances by the bytes read, not by those asked for, so a short read leaves no gap.
    for (quint64 copied = 0, count = 0; copied < length; copied += count) {
        int error = feReadFromFile(
            source, sourceOffset + copied, std::min(length - copied, chunk), buffer.get(), &count);
        if (!error)
            error = feWriteToFile(target, targetOffset + copied, count, buffer.get());
        if (error)
            return error;
        // The source ended before `length` bytes. Without this check, `copied` would stop growing
        // and the loop would never end.
        if (count == 0)
            return Result::EndOfFile;
    }
    return 0;
}

int feCloseFile(int file)
{
    // If close() is interrupted, the file is closed anyway.
    return platform::fileLayer().close(file) == 0 || errno == EINTR ? 0 : errno;
}

Result feDeleteFileAtPath(const QString &path)
{
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::NoPath;
    return platform::fileLayer().remove(bytes.constData()) == 0 ? 0 : errno;
}

Result feMoveItem(const QString &from, const QString &to)
{
    const QByteArray source = fileSystemPath(from), target = fileSystemPath(to);
    if (source.isNull() || target.isNull())
        return Result::NoPath;
    const Result error = desktopResult(platform::renameNoReplace(source, target));
    // Listeners hear of a move only once it has succeeded, so they find the file at `to`.
    if (!error)
        ask<FileMoves>()->moved(from, to);
    return error;
}

Result feMovePathToTrash(const QString &path, QString *inTrash)
{
    // fileSystemPath() would refuse an empty path as well, but here it has a result of its own.
    if (path.isEmpty())
        return Result::NoSuchVolume;
    const QByteArray bytes = fileSystemPath(path);
    if (bytes.isNull())
        return Result::NoPath;
    QByteArray place;
    const int result = desktopResult(platform::moveToTrash(bytes, &place));
    // Also overwritten when the move fails, but an unusable path returns earlier and leaves it as
    // it was.
    if (inTrash)
        *inTrash = QString::fromUtf8(place);
    // Two results change their meaning for the Trash: a full disk becomes Result::TrashFull, and a
    // lack of write permission Result::AccessDenied.
    return result == Result::NoWritePermission ? int(Result::AccessDenied)
        : result == Result::OutOfSpace         ? int(Result::TrashFull)
                                               : result;
}
