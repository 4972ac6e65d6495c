/*
 * Computes MD5 digests of files piece by piece, so memory use doesn't grow with the file. Both
 * public functions for files use digestOfFile() and differ in the callback: one reports progress
 * and goes on, the other lets its caller stop.
 */
#include "core/files/checksum.h"

#include "core/base/results.h"
#include "core/files/fileengine.h"

#include <QCryptographicHash>
#include <zlib.h>

// Must be a multiple of pieceSize, because csGetCheckSum() only sees offsets at the ends of
// pieces.
static constexpr quint64 windowSize = 64 << 20; // how often `progress` is called
static constexpr quint64 pieceSize = 1 << 20;
static constexpr int md5Size = 16;

using GoesOnAt = std::function<bool(quint64 offset)>; // called after each piece

static int addFile(QCryptographicHash &hash, int file, quint64 size, const GoesOnAt &goesOn)
{
    // An empty file gets an empty buffer and skips the loop, so its digest is that of no data.
    QByteArray buffer(qsizetype(qMin(size, pieceSize)), Qt::Uninitialized);
    for (quint64 offset = 0; offset < size;) {
        const quint64 wanted = qMin(pieceSize, size - offset);
        quint64 read = 0;
        // If the file has shrunk since its size was taken, the read falls short and counts as an
        // error.
        if (feReadFromFile(file, offset, wanted, buffer.data(), &read) != 0 || read < wanted)
            return Result::CannotReadFile;
        hash.addData(QByteArrayView(buffer.constData(), qsizetype(read)));
        offset += read;
        // Isn't asked after the last piece, so a complete hash is never thrown away.
        if (offset < size && !goesOn(offset))
            return Result::Cancelled;
    }
    return 0;
}

static int digestOfFile(const QString &path, QByteArray *digest, const GoesOnAt &goesOn)
{
    *digest = QByteArray(md5Size, '\0');
    int file = -1;
    if (feOpenExistingFilePath(path, &file, false) != 0)
        return Result::CannotOpenFile;
    QCryptographicHash hash(QCryptographicHash::Md5);
    const int result = addFile(hash, file, feGetEOF(file), goesOn);
    feCloseFile(file);
    if (result == 0)
        *digest = hash.result();
    return result;
}

int csGetCheckSum(const QString &path, QByteArray *digest, const std::function<void()> &progress)
{
    return digestOfFile(path, digest, [&](quint64 offset) {
        // With pieces of 1 MiB, a file of 150 MiB reports at 64 and 128 MiB.
        if (progress && offset % windowSize == 0)
            progress();
        return true;
    });
}

int csVerifyChecksumForFile(const QString &path, const QString &checksum, const std::function<bool()> &goesOn)
{
    QByteArray digest;
    if (const int error = digestOfFile(path, &digest, [&](quint64) { return goesOn(); }))
        return error;
    // toHex() writes small letters, but a stored checksum may have capitals.
    return csMakeStringFromChecksum(digest).compare(checksum, Qt::CaseInsensitive) == 0 ? Result::Ok
                                                                                        : Result::Failed;
}

QString csMakeStringFromChecksum(QByteArrayView digest)
{
    return QString::fromLatin1(digest.toByteArray().toHex());
}

quint32 crc32withInitialCrc32(QByteArrayView data, quint32 initial)
{
    // Empty data may come with a null pointer, for which zlib would return its own start value and
    // lose `initial`.
    if (data.isEmpty())
        return initial;
    return quint32(crc32_z(initial, reinterpret_cast<const Bytef *>(data.data()), size_t(data.size())));
}
