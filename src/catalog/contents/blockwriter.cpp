#include "catalog/contents/blockzone.h"

#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "platform/files/filelayer.h"
#include "platform/files/filelock.h"

#include <algorithm>
#include <atomic>
#include <unistd.h>

namespace {
// An open file that contains blocks.
struct Source {
    Source(int file, const platform::FileId &id)
        : file(file)
        , id(id)
    {
    }
    ~Source()
    {
        feCloseFile(file);
        if (!spoolPath.isEmpty())
            platform::fileLayer().remove(spoolPath.constData());
    }
    Source(const Source &) = delete;

    int file;
    platform::FileId id;
    QByteArray spoolPath; // null when the spool file's name was removed
    quint64 spooled = 0;
};

struct Block {
    quint32 item;
    quint32 type;
    quint32 length;
    quint32 source; // index in Data::sources; 0 is the spool file
    quint64 offset; // within the source
};

bool before(const Block &a, const Block &b)
{
    return a.item < b.item;
}
}

struct BLOBWriterRef::Data {
    std::vector<std::shared_ptr<Source>> sources; // the first is the spool file
    std::vector<Block> blocks;
    bool inOrder = true; // whether the blocks are sorted by item ID
    bool unlimited = false;
    quint64 totalSize = 0;

    int add(const Block &block);
    int sourceOf(const BLOBReaderRef &old, const QString &catalogFile, quint32 *number);
    const Block *find(quint32 item, quint32 type) const;
    quint64 indexSize() const { return BlockZone::indexHeadSize + blocks.size() * BlockZone::entrySize; }
    int copyBlocks(int file, quint64 offset) const;
};

int BLOBWriterRef::Data::add(const Block &block)
{
    inOrder = inOrder && (blocks.empty() || blocks.back().item <= block.item);
    blocks.push_back(block);
    totalSize += block.length;
    return Result::Ok;
}

const Block *BLOBWriterRef::Data::find(quint32 item, quint32 type) const
{
    auto block = inOrder ? std::lower_bound(blocks.begin(), blocks.end(), Block{item, 0, 0, 0, 0}, before)
                         : blocks.begin();
    for (; block != blocks.end() && (!inOrder || block->item == item); ++block) {
        if (block->item == item && block->type == type)
            return &*block;
    }
    return nullptr;
}

BLOBWriterRef::BLOBWriterRef()
    : d(new Data)
{
}

BLOBWriterRef::~BLOBWriterRef() = default;

std::unique_ptr<BLOBWriterRef> BLOBWriterRef::dbBlockStoreOpen(
    const QString &spoolFolder, bool allowMoreThan4GB)
{
    static std::atomic<int> number = 0;
    const QByteArray folder = fileSystemPath(spoolFolder);
    QByteArray path;
    int file = -1;
    int error = folder.isNull() ? ENOENT : EEXIST;
    while (error == EEXIST) {
        path =
            folder + '/' + spoolPrefix + QByteArray::number(::getpid()) + '-' + QByteArray::number(++number);
        error = platform::createFile(path, 0600, &file);
    }
    if (error)
        return nullptr;
    platform::lockFile(file); // so that nobody removes it as a leftover
    // Without a name, the file disappears when this process ends, even after a crash. Some shares don't allow
    // removing the name of an open file.
    if (platform::fileLayer().remove(path.constData()) == 0)
        path.clear();

    std::unique_ptr<BLOBWriterRef> writer(new BLOBWriterRef);
    writer->d->sources.push_back(std::make_shared<Source>(file, platform::FileId()));
    writer->d->sources[0]->spoolPath = path;
    writer->d->unlimited = allowMoreThan4GB;
    return writer;
}

std::unique_ptr<BLOBWriterRef> BLOBWriterRef::anotherInSpool() const
{
    std::unique_ptr<BLOBWriterRef> writer(new BLOBWriterRef);
    writer->d->sources.push_back(d->sources[0]);
    writer->d->unlimited = d->unlimited;
    return writer;
}

int BLOBWriterRef::dbBlockStoreAddBlock(quint32 item, quint32 type, QByteArrayView bytes)
{
    constexpr quint64 limit = quint64(1) << 31; // the older format has only 32 bits for the size
    if (d->totalSize > limit && !d->unlimited)
        return Result::OutOfMemory;
    Source &spool = *d->sources[0];
    const quint64 offset = spool.spooled;
    const int error = feWriteToFile(spool.file, offset, quint64(bytes.size()), bytes.data());
    if (error)
        return error;
    spool.spooled += quint64(bytes.size());
    return d->add({item, type, quint32(bytes.size()), 0, offset});
}

int BLOBWriterRef::Data::sourceOf(const BLOBReaderRef &old, const QString &catalogFile, quint32 *number)
{
    const platform::FileId &id = old.file();
    const auto known = std::find_if(
        sources.begin() + 1, sources.end(), [&](const auto &source) { return source->id.sameFile(id); });
    *number = quint32(known - sources.begin());
    if (known != sources.end())
        return Result::Ok;
    int file;
    if (const int error = feOpenExistingFilePath(catalogFile, &file, false))
        return error;
    auto source = std::make_shared<Source>(file, platform::FileId());
    if (platform::fileId(file, &source->id) != 0 || !source->id.sameFile(id))
        return Result::Failed;
    sources.push_back(std::move(source));
    return Result::Ok;
}

int BLOBWriterRef::holdFile(const BLOBReaderRef &old, const QString &catalogFile)
{
    quint32 number;
    return d->sourceOf(old, catalogFile, &number);
}

int BLOBWriterRef::takeOver(
    quint32 item, const BLOBReaderRef::Entry &old, const BLOBReaderRef &blocks, const QString &catalogFile)
{
    quint32 number;
    if (const int error = d->sourceOf(blocks, catalogFile, &number))
        return error;
    return d->add({item, old.type, old.length, number, old.offset});
}

void BLOBWriterRef::renumber(const std::vector<quint32> &newIDs)
{
    for (Block &block : d->blocks)
        block.item = newIDs[block.item];
    std::stable_sort(d->blocks.begin(), d->blocks.end(), before);
    d->inOrder = true;
}

int BLOBWriterRef::dbBlockStoreReadBlock(quint32 item, quint32 type, QByteArray *bytes) const
{
    const Block *block = d->find(item, type);
    if (!block)
        return Result::Failed;
    bytes->resize(block->length);
    quint64 done = 0;
    const int error =
        feReadFromFile(d->sources[block->source]->file, block->offset, block->length, bytes->data(), &done);
    return error || done == block->length ? error : int(Result::EndOfFile);
}

quint64 BLOBWriterRef::dbBlockStoreGetBlockSize(quint32 item, quint32 type) const
{
    const Block *block = d->find(item, type);
    return block ? block->length : 0;
}

quint64 BLOBWriterRef::count() const
{
    return d->blocks.size();
}

quint64 BLOBWriterRef::dbBlockStoreGetZoneSize() const
{
    return d->blocks.empty()
        ? 0
        : BlockZone::headerSize + BlockZone::usualLandingSize + d->indexSize() + d->totalSize;
}

bool BLOBWriterRef::hasOnlyTakenOver(const BLOBReaderRef &old) const
{
    return count() == old.count() && std::all_of(d->blocks.begin(), d->blocks.end(), [&](const Block &block) {
        return block.source != 0 && d->sources[block.source]->id.sameFile(old.file())
            && old.dbBlockIndexFindEntry(block.item, block.type).offset == block.offset;
    });
}

int BLOBWriterRef::Data::copyBlocks(int file, quint64 offset) const
{
    // Copy adjacent blocks in one step.
    for (size_t i = 0; i < blocks.size();) {
        const Block &first = blocks[i];
        quint64 length = 0;
        for (; i < blocks.size() && blocks[i].source == first.source
             && blocks[i].offset == first.offset + length;
             ++i)
            length += blocks[i].length;
        if (const int error = feCopyFileData(sources[first.source]->file, first.offset, length, file, offset))
            return error;
        offset += length;
    }
    return Result::Ok;
}

Result BLOBWriterRef::copyTakenOver()
{
    Source &spool = *d->sources[0];
    if (const int error = d->copyBlocks(spool.file, spool.spooled))
        return error;
    for (Block &block : d->blocks) {
        block.source = 0;
        block.offset = std::exchange(spool.spooled, spool.spooled + block.length);
    }
    d->sources.resize(1);
    return Result::Ok;
}

Result BLOBWriterRef::dbBlockStoreWriteZone(int file, quint64 offset) const
{
    if (d->blocks.empty())
        return Result::Ok;
    BlockZone zone;
    zone.start = offset;
    zone.indexStart = offset + BlockZone::headerSize + BlockZone::usualLandingSize;
    zone.count = quint32(d->blocks.size());
    zone.dataSize = d->totalSize;

    ByteWriter bytes;
    bytes.bytes(zone.encode()).zeros(BlockZone::usualLandingSize).bytes(zone.encodeIndexHead());
    for (const Block &block : d->blocks)
        bytes.u32(block.item).u32(block.type).u32(block.length);
    const int error = feWriteToFile(file, offset, quint64(bytes.size()), bytes.result().constData());
    return error ? error : d->copyBlocks(file, offset + quint64(bytes.size()));
}
