/*
 * Stores the changes of a save in a side file, makes them in the catalog, and can repeat them from
 * the side file after an interruption. A save calls write(), grow() and apply() in this order, and
 * the caller flushes the side file after write(). Whoever finishes a save calls belongsTo() before
 * recover(), which itself checks only the head. Pieces have absolute offsets, so writing them
 * twice gives the same catalog.
 */
#include "catalog/fileformat/savejournal.h"

#include "catalog/fileformat/catalogfile.h"
#include "core/base/bytes.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/filelock.h"

#include <cerrno>
#include <zlib.h>

namespace {
constexpr quint64 magic = 0x5441565341564531; // "TAVSAVE1"
constexpr quint64 checkedFrom = 12;
constexpr quint64 headSize = 32;
constexpr quint64 pieceSize = 16;
constexpr quint64 mostPieces = 1 << 22; // each one is a block of a store
constexpr quint64 chunk = 1 << 20;

quint32 checksum(quint32 sum, QByteArrayView bytes)
{
    return quint32(crc32_z(sum, reinterpret_cast<const Bytef *>(bytes.data()), size_t(bytes.size())));
}

// A short read becomes EndOfFile, so isJournal() can tell a file that is too short from one that
// can't be read.
int readExactly(int file, quint64 offset, quint64 length, QByteArray *bytes)
{
    quint64 done = 0;
    bytes->resize(qsizetype(length));
    const int error = feReadFromFile(file, offset, length, bytes->data(), &done);
    return error || done == length ? error : int(Result::EndOfFile);
}

// Some file systems can't shorten files, so do it only if necessary.
Result cutAt(int catalog, quint64 size)
{
    return feGetEOF(catalog) == size ? Result::Ok : feSetEOF(catalog, size);
}

struct Head {
    quint32 sum = 0;
    quint32 headerSize = 0;
    quint64 fileSize = 0;
    quint64 pieceCount = 0;

    quint64 tableStart() const { return headSize + 2 * quint64(headerSize); }
    quint64 dataStart() const { return tableStart() + pieceCount * pieceSize; }
};

std::optional<Head> readHead(int sideFile)
{
    QByteArray bytes;
    if (readExactly(sideFile, 0, headSize, &bytes) != 0)
        return {};
    ByteReader reader(bytes);
    if (reader.u64() != magic)
        return {};
    // Braces evaluate from left to right, so the fields are read in the file's order.
    const Head head = {reader.u32(), reader.u32(), reader.u64(), reader.u64()};
    const bool isHeaderSize =
        head.headerSize == CatalogHeader::currentSize || head.headerSize == CatalogHeader::olderSize;
    // The number of pieces is checked before dataStart() multiplies it: 2^22 entries of 16 bytes
    // are 64 MiB, so nothing overflows and recover() never reads a larger table.
    if (!isHeaderSize || head.pieceCount > mostPieces || head.dataStart() > feGetEOF(sideFile))
        return {};
    return head;
}

// A sparse file can have any size. But no catalog has more zeros than fit into its own fields.
bool isComplete(int sideFile, const Head &head)
{
    quint64 blank = 0;
    quint32 sum = 0;
    QByteArray bytes;
    const quint64 size = feGetEOF(sideFile);
    for (quint64 offset = checkedFrom; offset < size; offset += quint64(bytes.size())) {
        if (readExactly(sideFile, offset, qMin(chunk, size - offset), &bytes) != 0)
            return false;
        // A chunk of zeros counts as a full 1 MiB, even if it's the shorter last one. Such chunks
        // needn't be adjacent to add up.
        blank += bytes.count('\0') == bytes.size() ? chunk : 0;
        if (blank > CatalogHeader::largestFields)
            return false;
        sum = checksum(sum, bytes);
    }
    return sum == head.sum;
}

// The old header means that the save hadn't reached it yet, the new one that it had. With any
// other header, the pieces don't fit the catalog's contents.
bool hasOneOfTheHeaders(int catalog, int sideFile, const Head &head)
{
    QByteArray present, before, after;
    return readExactly(catalog, 0, head.headerSize, &present) == 0
        && readExactly(sideFile, headSize, head.headerSize, &before) == 0
        && readExactly(sideFile, headSize + head.headerSize, head.headerSize, &after) == 0
        && CatalogHeader::decode(before) && CatalogHeader::decode(after)
        && (present == before || present == after);
}
}

int SaveJournal::write(int sideFile) const
{
    ByteWriter head;
    // Only the old header's size is stored, so the new header must be equally long. Otherwise
    // readers would look for the table in the wrong place.
    head.u32(quint32(oldHeader.size())).u64(fileSize).u64(pieces.size()).bytes(oldHeader).bytes(newHeader);
    for (const Piece &piece : pieces)
        head.u64(piece.offset).u64(quint64(piece.bytes.size()));
    quint32 sum = checksum(0, head.result());
    quint64 offset = checkedFrom + quint64(head.size());
    Result error = feWriteToFile(sideFile, checkedFrom, quint64(head.size()), head.result().constData());
    for (const Piece &piece : pieces) {
        if (error)
            return error;
        error = feWriteToFile(sideFile, offset, quint64(piece.bytes.size()), piece.bytes.constData());
        sum = checksum(sum, piece.bytes);
        offset += quint64(piece.bytes.size());
    }
    // In a new side file, these 12 bytes are a gap of zeros until now, so an interrupted write()
    // isn't taken for a journal. The sum is still needed, because the disk may receive this start
    // before the rest.
    const QByteArray start = ByteWriter().u64(magic).u32(sum).result();
    return error ? error : feWriteToFile(sideFile, 0, quint64(start.size()), start.constData());
}

int SaveJournal::grow(int catalog, const Permission &isAllowed) const
{
    const quint64 oldSize = feGetEOF(catalog);
    int error = 0;
    for (const Piece &piece : pieces) {
        // The number of the piece's bytes before the old end. With an old size of 1000, a piece of
        // 300 bytes at 900 has 100 inside, and the other 200 are written at 1000. For a piece at
        // 1200, qMax() makes this 0 instead of letting the subtraction wrap around.
        const quint64 inside = qMin(quint64(piece.bytes.size()), qMax(oldSize, piece.offset) - piece.offset);
        const QByteArrayView behind = QByteArrayView(piece.bytes).sliced(qsizetype(inside));
        if (!error && !behind.isEmpty())
            error = isAllowed()
                ? int(feWriteToFile(catalog, piece.offset + inside, quint64(behind.size()), behind.data()))
                : EBUSY;
    }
    // Some shares don't report a full disk until now.
    if (!error && fileSize > oldSize)
        error = platform::flushAsIfClosed(catalog);
    // Without permission, the file keeps its new length, because another computer may already be
    // writing to it.
    if (error && isAllowed())
        feSetEOF(catalog, oldSize).logFailure("truncating a catalog to its old size");
    return error;
}

// Writes each piece in full, even what grow() has already written, so it also works on a copy that
// never grew. If it stops midway, the catalog is a mixture that only the journal can complete.
int SaveJournal::apply(int catalog, const Permission &isAllowed) const
{
    for (const Piece &piece : pieces) {
        if (!isAllowed())
            return EBUSY;
        if (const int error =
                feWriteToFile(catalog, piece.offset, quint64(piece.bytes.size()), piece.bytes.constData()))
            return error;
    }
    return isAllowed() ? int(cutAt(catalog, fileSize)) : EBUSY;
}

bool SaveJournal::isJournal(int sideFile)
{
    QByteArray start;
    const int error = readExactly(sideFile, 0, sizeof magic, &start);
    // Some shares don't let anybody read a file that another computer has locked. In that case, it may be a
    // journal.
    return error ? error != Result::EndOfFile : ByteReader(start).u64() == magic;
}

// The checksum comes last, because it needs the whole side file to be read.
bool SaveJournal::belongsTo(int sideFile, int catalog)
{
    const std::optional<Head> head = readHead(sideFile);
    return head && hasOneOfTheHeaders(catalog, sideFile, *head) && isComplete(sideFile, *head);
}

int SaveJournal::recover(int sideFile, int catalog)
{
    const std::optional<Head> head = readHead(sideFile);
    if (!head)
        return Result::Failed;
    QByteArray table;
    if (const int error = readExactly(sideFile, head->tableStart(), head->pieceCount * pieceSize, &table))
        return error;
    // The pieces' bytes follow each other without gaps in the table's order. If the first piece
    // has 100 bytes, the second one starts at dataStart() + 100.
    quint64 from = head->dataStart();
    for (ByteReader reader(table); !reader.atEnd();) {
        const quint64 offset = reader.u64();
        const quint64 length = reader.u64();
        if (const int error = feCopyFileData(sideFile, from, length, catalog, offset))
            return error;
        from += length;
    }
    return cutAt(catalog, head->fileSize);
}

quint64 SaveJournal::sizeAfterwards(int sideFile)
{
    const std::optional<Head> head = readHead(sideFile);
    return head ? head->fileSize : 0;
}
