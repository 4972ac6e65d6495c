/*
 * Moves stores between memory and open files, block by block. Reading first checks that the range
 * lies within the file, then goes through one reused buffer, and turns a lack of memory into a
 * result code. Writing walks through the blocks in order and stops at the first error, without
 * undoing what is already written. Only stores of records can ask for big-endian heads.
 */
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/stores/flexchain.h"

#include <cstring>
#include <limits>
#include <new>

namespace {
// Whether the file is long enough. Damaged headers can contain any numbers.
bool holds(int file, quint64 offset, quint64 length)
{
    const quint64 size = feGetEOF(file);
    // Subtracts instead of adding, because offset + length could wrap around: 10 plus the highest
    // 64-bit number is 9.
    return offset <= size && length <= size - offset;
}

int readExactly(int file, quint64 offset, char *buffer, quint64 length)
{
    quint64 done = 0;
    const int result = feReadFromFile(file, offset, length, buffer, &done);
    // A read that ends early counts as an error, so callers never take leftover bytes of the
    // buffer for data.
    return result == Result::Ok && done < length ? int(Result::EndOfFile) : result;
}

// Returns bytes that are valid until the next call. Copying them is faster than reading them right into new
// memory, which the system would have to provide page by page in the middle of its work. In a virtual
// machine, that takes three times as long.
class FilePart {
public:
    explicit FilePart(int file)
        : m_file(file)
    {
    }

    int read(quint64 offset, quint64 size, QByteArrayView *bytes)
    {
        // The buffer only grows, and a smaller read uses its beginning.
        if (quint64(m_buffer.size()) < size)
            m_buffer = QByteArray(qsizetype(size), Qt::Uninitialized);
        *bytes = QByteArrayView(m_buffer).first(qsizetype(size));
        return readExactly(m_file, offset, m_buffer.data(), size);
    }

private:
    const int m_file;
    QByteArray m_buffer;
};

int readItems(int file, quint64 offset, quint64 length, SharedBlocks &blocks)
{
    const quint64 itemSize = blocks.itemSize();
    // The largest number of whole items that fits into a block, but at least one. With a limit of
    // 65536 and items of 100 bytes, that is 655 items or 65500 bytes. The item size must not be 0.
    const quint64 step = qMax(quint64(blocks.blockLimit()) / itemSize, quint64(1)) * itemSize;
    FilePart part(file);
    for (quint64 done = 0; done < length; done += step) {
        QByteArrayView block;
        if (const int error = part.read(offset + done, qMin(step, length - done), &block))
            return error;
        // Needs its own copy, because the next read overwrites the buffer.
        blocks.appendBlock(block.toByteArray());
    }
    return Result::Ok;
}

// Calls `write` for the bytes of each block.
template <typename Write>
int writeBlocks(const SharedBlocks &blocks, bool bigEndian, Write write)
{
    for (auto place = blocks.begin(); !blocks.atEnd(place); place = blocks.nextBlock(place)) {
        const QByteArray &bytes = blocks.block(place).bytes;
        const int result = write(bigEndian ? swappedHeads(bytes) : bytes);
        if (result != Result::Ok)
            return result;
    }
    return Result::Ok;
}

int appendBlocks(int file, const SharedBlocks &blocks, bool bigEndian)
{
    return writeBlocks(blocks, bigEndian, [&](const QByteArray &bytes) {
        return feAppendToFile(file, quint64(bytes.size()), bytes.constData());
    });
}

int writeBlocksAt(int file, quint64 offset, const SharedBlocks &blocks, bool bigEndian)
{
    return writeBlocks(blocks, bigEndian, [&](const QByteArray &bytes) {
        // The offset moves on with each block: blocks of 65500 and 3000 bytes written from 100 go
        // to 100 and 65600.
        const quint64 at = offset;
        offset += quint64(bytes.size());
        return feWriteToFile(file, at, quint64(bytes.size()), bytes.constData());
    });
}
}

int memGetFileContentsMMIO(int file, quint64 offset, quint64 count, quint32 itemSize, dynArray &array)
{
    // Without this, the product could wrap around and pass the next check: 2^62 items of 8 bytes
    // would seem to need 0 bytes.
    if (itemSize > 0 && count > std::numeric_limits<quint64>::max() / itemSize)
        return Result::Failed;
    // Comes before memNewDynArray, so that a damaged count is refused before it is used for an
    // array. Up to here, a failure leaves the caller's array as it was.
    if (!holds(file, offset, count * itemSize))
        return Result::Failed;
    int result = memNewDynArray(array, itemSize, count);
    try {
        if (result == Result::Ok)
            result = readItems(file, offset, count * itemSize, array.blocks);
    } catch (const std::bad_alloc &) {
        result = Result::StoreOutOfMemory;
    }
    // Some blocks may have been added already, and the caller must not get half an array.
    if (result != Result::Ok)
        memFreeDynArray(array);
    return result;
}

Result memAppendFileContentsMMIO(int file, const dynArray &array)
{
    // Items have no record heads, so there is nothing to swap.
    return appendBlocks(file, array.blocks, false);
}

Result memWriteToFileContentsMMIO(int file, const dynArray &array, quint64 offset)
{
    return writeBlocksAt(file, offset, array.blocks, false);
}

int memGetFileContentsFlexMMIO(
    int file, quint64 offset, quint64 length, flexDynArray &store, bool bigEndian, bool *isSame)
{
    if (!holds(file, offset, length))
        return Result::Failed;
    // The old content goes only after the range has proved valid. An error after this point
    // doesn't bring it back.
    memFreeFlexDynArray(store);
    FilePart part(file);
    const auto read = [&](quint64 start, quint64 size, QByteArrayView *bytes) {
        // The chain counts from its own beginning, not from that of the file. The bytes it gets
        // last only until its next read.
        return part.read(offset + start, size, bytes);
    };
    try {
        return readFlexChain(store, length, bigEndian, read, isSame);
    } catch (const std::bad_alloc &) {
        return Result::StoreOutOfMemory;
    }
}

Result memAppendFlexArrayToFileMMIO(int file, const flexDynArray &store, bool bigEndian)
{
    return appendBlocks(file, store.blocks, bigEndian);
}

Result memWriteFlexArrayToFileMMIO(int file, const flexDynArray &store, quint64 offset, bool bigEndian)
{
    return writeBlocksAt(file, offset, store.blocks, bigEndian);
}
