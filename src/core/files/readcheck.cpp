/*
 * Reads in pieces of at most 1 MiB, discards the bytes and returns the first error. The loop ends
 * at the first piece that comes back short.
 */
#include "core/files/readcheck.h"

#include "core/files/fileengine.h"
#include "platform/files/files.h"

#include <QScopeGuard>
#include <unistd.h>

Result checkReading(const QString &path, quint64 most, const std::function<bool()> &isCancelled)
{
    constexpr quint64 largestPiece = 1 << 20;
    int file = -1;
    if (const int error = platform::openRegularFile(fileSystemPath(path), false, &file))
        return fileResult(error);
    const auto close = qScopeGuard([file] { ::close(file); });
    platform::FileId id;
    if (const int error = platform::fileId(file, &id))
        return fileResult(error);
    QByteArray piece(qsizetype(std::min(most, largestPiece)), Qt::Uninitialized);
    const auto size = quint64(piece.size());
    for (quint64 offset = 0, done = size; done == size; offset += done) {
        if (isCancelled())
            return Result::Cancelled;
        // If `most` is 2 MiB, a file of 10 MiB is read from 0 to 2 and from 8 to 10. The maximum
        // keeps a 3 MiB file from going back to 1.
        if (offset >= most && id.size > most)
            offset = std::max(offset, id.size - most);
        if (const int error = platform::readAt(file, offset, piece.data(), size, &done))
            return fileResult(error);
    }
    return Result::Ok;
}
