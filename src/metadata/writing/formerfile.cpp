/*
 * Stores the part in which two versions of a file differ, and puts the former version together
 * again from that part and the current file. rememberFile() makes such a difference before a
 * change, rememberNewFile() makes a bare head for a file that was created, and bringFilesBack()
 * applies a list of them. Restoring a file also yields the difference that leads back, which
 * serves Redo as well as the rollback when a later file fails. The size and date in the head tell
 * whether a current file is still the one that the change left.
 */
#include "metadata/writing/formerfile.h"

#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "metadata/writing/filereplacement.h"
#include "platform/files/attributes.h"

#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>
#include <zstd.h>

// The format of a difference:
//    0  u64  size of the changed file
//    8  i64  its modification date; 0: it was deleted, and the whole former file follows
//   16  u64  number of bytes that are the same at the beginning of both files
//   24  u64  number of bytes that are the same at the end
//   32  i64  modification date of the former file, which Undo restores because the previous step needs it
//   40       the bytes in between, compressed with those of the changed file as the dictionary. Empty if
//            there was no former file
namespace {
// Must match Head::encode(), which writes five fields of 8 bytes. Whatever follows is the packed
// part.
constexpr qsizetype differenceHeadSize = 40;
// 1 GB for a whole file and 64 MB for the differing part of either version. unpack() refuses more
// than largestMiddle, so nothing longer may be packed.
constexpr quint64 largestFile = quint64(1) << 30, largestMiddle = 64 << 20;
constexpr int longestWindow = 30; // for zstd, as a power of two

struct Head {
    quint64 size = 0;
    qint64 modified = 0;
    quint64 beginning = 0, end = 0;
    qint64 formerlyModified = 0;

    QByteArray encode() const
    {
        return ByteWriter()
            .u64(size)
            .u64(quint64(modified))
            .u64(beginning)
            .u64(end)
            .u64(quint64(formerlyModified))
            .result();
    }
    static Head decode(QByteArrayView difference)
    {
        ByteReader reader(difference);
        return {reader.u64(), reader.i64(), reader.u64(), reader.u64(), reader.i64()};
    }
};

bool open(const QString &path, QFile &file, platform::FileId &id)
{
    int descriptor;
    // The identity is read from the open descriptor instead of the path, so it belongs to the very
    // file whose bytes are read later. The QFile closes the descriptor.
    return feOpenExistingFilePath(path, &descriptor, false) == 0
        && file.open(descriptor, QFile::ReadOnly | QFile::Unbuffered, QFile::AutoCloseHandle)
        && platform::fileId(descriptor, &id) == 0;
}

QByteArray bytesAt(QFile &file, quint64 position, quint64 length)
{
    // The result is shorter than requested if the file can't be read or ends early. differenceOf()
    // compares the sizes for this reason, while makeFormer() relies on unpack() to fail.
    return file.seek(qint64(position)) ? file.read(qint64(length)) : QByteArray();
}

// Returns how many bytes are the same at the beginning or, with `atEnd`, at the end.
quint64 sameBytes(QFile &a, QFile &b, quint64 most, bool atEnd)
{
    constexpr quint64 step = 256 << 10;
    for (quint64 same = 0; same < most; same += step) {
        const quint64 length = qMin(step, most - same);
        // With `atEnd`, positions count back from the end of each file, because the sizes may
        // differ. For files of 10 and 12 bytes and `most` = 10, the reads start at 0 and 2.
        const QByteArray inA = bytesAt(a, atEnd ? quint64(a.size()) - same - length : same, length);
        const QByteArray inB = bytesAt(b, atEnd ? quint64(b.size()) - same - length : same, length);
        // A short read leaves the loop just like a difference does.
        if (quint64(inA.size()) == length && inA == inB)
            continue;
        const auto differ = atEnd
            ? std::mismatch(inA.rbegin(), inA.rend(), inB.rbegin(), inB.rend()).first - inA.rbegin()
            : std::ranges::mismatch(inA, inB).in1 - inA.begin();
        return same + quint64(differ);
    }
    // The last step may be shorter than 256 KB, so `same` can have grown past `most` and isn't
    // returned.
    return most;
}

int windowFor(quint64 length)
{
    constexpr int shortest = 10; // one kilobyte
    // Counts the bits of `length`, so that the window is larger than the bytes and the dictionary
    // together, and a match can reach back to the start of the dictionary. 5000 bytes give 13,
    // since 2^13 is 8192.
    return qBound(shortest, 64 - int(qCountLeadingZeroBits(length)), longestWindow);
}

QByteArray pack(QByteArrayView bytes, QByteArrayView dictionary)
{
    const std::unique_ptr<ZSTD_CCtx, decltype(&ZSTD_freeCCtx)> packer(ZSTD_createCCtx(), ZSTD_freeCCtx);
    // The checksum lets unpack() notice that it was given another dictionary, which means that the
    // file has changed.
    ZSTD_CCtx_setParameter(packer.get(), ZSTD_c_checksumFlag, 1);
    ZSTD_CCtx_setParameter(
        packer.get(), ZSTD_c_windowLog, windowFor(quint64(bytes.size() + dictionary.size())));
    // zstd only refers to these bytes, so they must stay alive until the compression is done.
    ZSTD_CCtx_refPrefix(packer.get(), dictionary.data(), size_t(dictionary.size()));
    QByteArray packed(qsizetype(ZSTD_compressBound(size_t(bytes.size()))), Qt::Uninitialized);
    const size_t length = ZSTD_compress2(
        packer.get(), packed.data(), size_t(packed.size()), bytes.data(), size_t(bytes.size()));
    // Even for no bytes at all, zstd writes a frame. So an empty result means a failure, and a
    // change that only added bytes can't be mistaken for a file that was created.
    packed.truncate(ZSTD_isError(length) ? 0 : qsizetype(length));
    packed.squeeze();
    return packed;
}

std::optional<QByteArray> unpack(QByteArrayView packed, QByteArrayView dictionary)
{
    const auto length = ZSTD_getFrameContentSize(packed.data(), size_t(packed.size()));
    // zstd reports an error or an unknown size as one of the two highest 64-bit numbers, so this
    // comparison catches them before any memory is allocated.
    if (length > largestMiddle) // or an error
        return {};
    const std::unique_ptr<ZSTD_DCtx, decltype(&ZSTD_freeDCtx)> unpacker(ZSTD_createDCtx(), ZSTD_freeDCtx);
    ZSTD_DCtx_setParameter(unpacker.get(), ZSTD_d_windowLogMax, longestWindow);
    ZSTD_DCtx_refPrefix(unpacker.get(), dictionary.data(), size_t(dictionary.size()));
    QByteArray bytes(qsizetype(length), Qt::Uninitialized);
    const size_t done = ZSTD_decompressDCtx(
        unpacker.get(), bytes.data(), size_t(bytes.size()), packed.data(), size_t(packed.size()));
    return done == length ? std::optional(bytes) : std::nullopt; // also fails with the wrong dictionary
}

QByteArray differenceOf(const QString &former, const QString &changed)
{
    QFile before, now;
    platform::FileId formerId, id;
    if (!open(former, before, formerId) || !open(changed, now, id)
        || qMax(formerId.size, id.size) > largestFile)
        return {};
    const quint64 shorter = qMin(formerId.size, id.size);
    const quint64 beginning = sameBytes(before, now, shorter, false);
    // The end may only use what the beginning has left over, or both would count the same bytes.
    // If "aa" became "aaa", the beginning is 2, the end is 0, nothing is lost and one byte was
    // added.
    const quint64 end = sameBytes(before, now, shorter - beginning, true);
    const quint64 lost = formerId.size - beginning - end, added = id.size - beginning - end;
    if (qMax(lost, added) > largestMiddle)
        return {};
    const QByteArray bytes = bytesAt(before, beginning, lost), dictionary = bytesAt(now, beginning, added);
    const QByteArray packed = pack(bytes, dictionary);
    const bool isWhole = quint64(bytes.size()) == lost && quint64(dictionary.size()) == added;
    const Head head = {id.size, id.modified, beginning, end, formerId.modified};
    return isWhole && !packed.isEmpty() ? head.encode() + packed : QByteArray();
}

bool isAsLeft(const QString &path, const Head &head)
{
    platform::FileId now;
    // A missing file fits only a head with the date 0, which says that the change deleted it.
    if (platform::fileId(fileSystemPath(path), &now, true) != 0)
        return head.modified == 0;
    return head.modified != 0 && now.size == head.size && platform::isDateAsLeft(now.modified, head.modified);
}

// If the date cannot be set, Undo of the previous step writes the individual values back instead.
void giveFormerDate(const QString &path, const Head &head)
{
    (void)platform::setModificationDate(fileSystemPath(path), head.formerlyModified);
}

Result makeFormer(const QByteArray &difference, const QString &changed, const QString &copy)
{
    const Head head = Head::decode(difference);
    QFile now;
    platform::FileId id;
    // Without this check, the unsigned subtraction for the dictionary could wrap around to a huge
    // length.
    if (!open(changed, now, id) || head.beginning + head.end > id.size)
        return Result::ChangedMeanwhile;
    const QByteArray dictionary = bytesAt(now, head.beginning, id.size - head.beginning - head.end);
    const std::optional<QByteArray> lost =
        unpack(QByteArrayView(difference).sliced(differenceHeadSize), dictionary);
    if (!lost)
        return Result::ChangedMeanwhile;
    int file;
    if (const Result error = feCreateAndOpenFile(copy, &file))
        return error;
    // For a current file of 100 bytes with a beginning of 40, an end of 50 and 25 lost bytes, the
    // first 40 are copied, the lost ones are written at 40, and the tail moves from 50 to 65.
    Result error = feCopyFileData(now.handle(), 0, head.beginning, file, 0);
    if (!error)
        error = feWriteToFile(file, head.beginning, quint64(lost->size()), lost->constData());
    if (!error)
        error = feCopyFileData(
            now.handle(), id.size - head.end, head.end, file, head.beginning + quint64(lost->size()));
    const Result closing = feCloseFile(file);
    return error ? error : closing;
}

Result replaceByFormer(const QString &path, const QByteArray &difference, FormerFile &replaced)
{
    FileReplacement file(path);
    Result error = file.begin();
    if (!error)
        error = makeFormer(difference, file.original(), file.copy());
    if (error)
        return error;
    error = file.prepare();
    if (error)
        return error;
    // Must come after prepare(), which gives the copy the dates of the current file, and before
    // rememberFile(), which stores the date of the copy so that Redo recognizes the file.
    giveFormerDate(file.copy(), Head::decode(difference));
    // Needs both versions, so it must run before finish() puts one in place of the other.
    replaced = rememberFile(path, file.copy());
    return file.finish();
}

Result bringBack(
    const QString &path, const QByteArray &difference, const QString &mediaFile, FormerFile &replaced)
{
    const QByteArrayView packed = QByteArrayView(difference).sliced(differenceHeadSize);
    if (packed.isEmpty()) { // there was no former file
        QByteArray content;
        if (const Result error = feLoadFile(path, &content, largestMiddle))
            return error;
        // The size and `modified` stay 0, which isAsLeft() reads as a deleted file. The whole
        // content follows, packed without a dictionary, and the date of the file is kept so that
        // Redo can restore it.
        const Head gone = {.formerlyModified = Head::decode(difference).modified};
        replaced = {QFileInfo(path).fileName(), gone.encode() + pack(content, {})};
        return feDeleteFileAtPath(path);
    }
    // Both versions exist, so the bytes they share come from the current file. Below, the change
    // had deleted the file, and the packed bytes are all of it.
    if (Head::decode(difference).modified != 0)
        return replaceByFormer(path, difference, replaced);
    const std::optional<QByteArray> content = unpack(packed, {});
    const Result error =
        content ? feSaveFileItself(path, *content, false, mediaFile) : Result(Result::Failed);
    if (error)
        return error;
    giveFormerDate(path, Head::decode(difference));
    // Runs after the date is set, because isAsLeft() will compare the file with the date in this
    // head.
    replaced = rememberNewFile(path);
    return Result::Ok;
}
}

FormerFile rememberFile(const QString &file, const QString &changedCopy)
{
    return {QFileInfo(file).fileName(), differenceOf(file, changedCopy)};
}

FormerFile rememberNewFile(const QString &file)
{
    platform::FileId id;
    const bool isKnown = platform::fileId(fileSystemPath(file), &id) == 0;
    // Without packed bytes behind it, the head makes bringBack() delete the file. If the file
    // can't be examined, the null difference makes bringFilesBack() refuse.
    return {QFileInfo(file).fileName(), isKnown ? Head{id.size, id.modified}.encode() : QByteArray()};
}

std::optional<MetadataWritten> bringFilesBack(const QString &mediaFile, const QList<FormerFile> &former)
{
    const QString folder = QFileInfo(mediaFile).path() + '/';
    // Checks all files before the first one is touched, so a changed file normally needs no
    // rollback.
    const bool areAsLeft = std::ranges::all_of(former, [&](const FormerFile &file) {
        return !file.difference.isNull() && isAsLeft(folder + file.name, Head::decode(file.difference));
    });
    if (!areAsLeft)
        return {};
    MetadataWritten written;
    for (const FormerFile &file : former) {
        FormerFile replaced;
        const Result error = bringBack(folder + file.name, file.difference, mediaFile, replaced);
        if (error) { // restore either all files or none
            for (const FormerFile &done : written.formerFiles)
                bringBack(folder + done.name, done.difference, mediaFile, replaced)
                    .logFailure("taking an undo back");
            if (error == Result::ChangedMeanwhile)
                return {};
            // The rollback has run by now, so this result lists no former files.
            return MetadataWritten{.error = error};
        }
        // The newest goes first, so a rollback or a Redo runs backwards: after A and B, the list
        // is B, A.
        written.formerFiles.prepend(replaced);
    }
    written.wroteFile = !former.isEmpty();
    return written;
}
