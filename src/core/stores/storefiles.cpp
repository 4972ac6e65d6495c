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
    return offset <= size && length <= size - offset;
}

int readExactly(int file, quint64 offset, char *buffer, quint64 length)
{
    quint64 done = 0;
    const int result = feReadFromFile(file, offset, length, buffer, &done);
    return result == Result::Ok && done < length ? int(Result::EndOfFile) : result;
}

int readItems(int file, quint64 offset, quint64 length, SharedBlocks &blocks)
{
    const quint64 itemSize = blocks.itemSize();
    const quint64 step = qMax(quint64(blocks.blockLimit()) / itemSize, quint64(1)) * itemSize;
    for (quint64 done = 0; done < length; done += step) {
        QByteArray block(qsizetype(qMin(step, length - done)), Qt::Uninitialized);
        const int result = readExactly(file, offset + done, block.data(), quint64(block.size()));
        if (result != Result::Ok)
            return result;
        blocks.appendBlock(std::move(block));
    }
    return Result::Ok;
}

// Reads in parts, so that a large chain is never in memory twice.
int readChain(int file, quint64 offset, quint64 length, FlexChainReader &reader, QByteArray &window)
{
    constexpr qsizetype windowSize = 1 << 20;
    const quint64 end = offset + length;
    while (offset < end) {
        const qsizetype rest = window.size();
        // The remaining bytes are the beginning of a record. A long record needs a larger buffer.
        const qsizetype size = qsizetype(qMin(quint64(qMax(windowSize, 2 * rest) - rest), end - offset));
        window.resize(rest + size);
        const int result = readExactly(file, offset, window.data() + rest, quint64(size));
        if (result != Result::Ok)
            return result;
        offset += quint64(size);
        const qsizetype taken = reader.read(window);
        memmove(window.data(), window.constData() + taken, size_t(window.size() - taken));
        window.resize(window.size() - taken);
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
        const quint64 at = offset;
        offset += quint64(bytes.size());
        return feWriteToFile(file, at, quint64(bytes.size()), bytes.constData());
    });
}
}

int memGetFileContentsMMIO(int file, quint64 offset, quint64 count, quint32 itemSize, dynArray &array)
{
    if (itemSize > 0 && count > std::numeric_limits<quint64>::max() / itemSize)
        return Result::Failed;
    if (!holds(file, offset, count * itemSize))
        return Result::Failed;
    int result = memNewDynArray(array, itemSize, count);
    try {
        if (result == Result::Ok)
            result = readItems(file, offset, count * itemSize, array.blocks);
    } catch (const std::bad_alloc &) {
        result = Result::StoreOutOfMemory;
    }
    if (result != Result::Ok)
        memFreeDynArray(array);
    return result;
}

Result memAppendFileContentsMMIO(int file, const dynArray &array)
{
    return appendBlocks(file, array.blocks, false);
}

Result memWriteToFileContentsMMIO(int file, const dynArray &array, quint64 offset)
{
    return writeBlocksAt(file, offset, array.blocks, false);
}

int memGetFileContentsFlexMMIO(int file, quint64 offset, quint64 length, flexDynArray &store, bool bigEndian)
{
    if (!holds(file, offset, length))
        return Result::Failed;
    memFreeFlexDynArray(store);
    try {
        FlexChainReader reader(bigEndian);
        QByteArray rest;
        const int result = readChain(file, offset, length, reader, rest);
        return result == Result::Ok ? reader.finish(store, rest) : result;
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
