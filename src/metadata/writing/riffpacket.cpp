#include "metadata/writing/riffpacket.h"

#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "metadata/client/helperclient.h"
#include "metadata/client/helperpicture.h"
#include "metadata/xmp/xmppacket.h"

#include <QScopeGuard>

// A RIFF file is "RIFF", a size, the kind of file, then chunks. Each chunk has a type of four letters and a
// size, and starts at an even position. Audio files over 4 GB begin with "RF64", and their first chunk "ds64"
// has the sizes:
//   20  u64  size of the file
//   28  u64  size of the "data" chunk
namespace {
constexpr quint64 shortSizePlace = 4, longSizePlace = 20, headSize = 12, longHeadSize = 36, chunkHeadSize = 8;
constexpr quint32 sizeStandsElsewhere = 0xFFFFFFFF;

struct RiffChunk {
    quint64 position = 0, size = 0;

    quint64 end() const { return position + chunkHeadSize + size + size % 2; }
};

struct RiffFile {
    bool hasLongSizes = false;
    quint64 end = headSize; // end of the last chunk; other programs may have added data after it
    std::vector<RiffChunk> packets;
    std::optional<RiffChunk> endlessSound; // audio without a size, because it was written to a pipe
};

QByteArray bytesAt(int file, quint64 position, quint64 length)
{
    QByteArray bytes(qsizetype(length), '\0');
    quint64 done = 0;
    const int error = feReadFromFile(file, position, length, bytes.data(), &done);
    return error != 0 ? QByteArray() : bytes.first(qsizetype(done));
}

bool isChunkType(QByteArrayView type)
{
    return std::ranges::all_of(type, [](char letter) { return letter >= ' ' && letter <= '~'; });
}

std::optional<RiffFile> readRiff(int file)
{
    const quint64 fileSize = feGetEOF(file);
    const QByteArray head = bytesAt(file, 0, longHeadSize);
    RiffFile riff;
    riff.hasLongSizes = head.startsWith("RF64") && head.mid(headSize, 4) == "ds64";
    if (head.size() < qsizetype(longHeadSize) || !(riff.hasLongSizes || head.startsWith("RIFF")))
        return {};
    const auto longSizeAt = [&](quint64 place) { return ByteReader(head.sliced(qsizetype(place))).u64(); };
    const quint32 shortSize = ByteReader(head.sliced(shortSizePlace)).u32();
    const quint64 size = riff.hasLongSizes ? longSizeAt(longSizePlace) : shortSize;
    // Otherwise, the program that wrote the file was interrupted.
    const bool isKnown = size != 0 && size != sizeStandsElsewhere;
    const quint64 end = isKnown ? qMin(size, fileSize) + chunkHeadSize : fileSize;
    while (riff.end + chunkHeadSize <= qMin(end, fileSize)) {
        const QByteArray chunkHead = bytesAt(file, riff.end, chunkHeadSize);
        if (chunkHead.size() < qsizetype(chunkHeadSize))
            return {};
        const QByteArray type = chunkHead.first(4);
        RiffChunk chunk = {riff.end, ByteReader(chunkHead.sliced(4)).u32()};
        if (riff.hasLongSizes && type == "data" && chunk.size == sizeStandsElsewhere)
            chunk.size = longSizeAt(longSizePlace + 8);
        const quint64 left = fileSize - riff.end - chunkHeadSize;
        if (!riff.hasLongSizes && type == "data" && chunk.size == sizeStandsElsewhere) {
            chunk.size = left;
            riff.endlessSound = chunk;
        }
        if (!isChunkType(type) || chunk.size > left || (type == "data" && chunk.size == 0 && left > 0))
            return {};
        if (type == "_PMX" || type == "XMP_")
            riff.packets.push_back(chunk);
        riff.end = chunk.end();
    }
    return riff;
}

const QByteArray packetType = "_PMX";

// Adds a chunk. A new XMP packet replaces all older ones.
Result putChunk(int file, const QByteArray &type, const QByteArray &content)
{
    constexpr quint64 longestAppendix = 1 << 20;
    const std::optional<RiffFile> riff = readRiff(file);
    const quint64 fileSize = feGetEOF(file);
    if (!riff || fileSize > riff->end + longestAppendix)
        return Result::ToolFailed;
    const QByteArray appendix = fileSize > riff->end ? bytesAt(file, riff->end, fileSize - riff->end) : "";
    if (riff->end + quint64(appendix.size()) < fileSize)
        return Result::Failed;
    // The next part of a long video; its index has positions from the start of the file.
    if (appendix.startsWith("RIFF"))
        return Result::CannotHoldValue;
    quint64 position = riff->end;
    for (const RiffChunk &old : type == packetType ? riff->packets : std::vector<RiffChunk>()) {
        if (old.end() == riff->end)
            position = old.position;
        else if (const Result error = feWriteToFile(file, old.position, 4, "JUNK"))
            return error;
    }
    QByteArray chunk = type + ByteWriter().u32(quint32(content.size())).result() + content;
    chunk.resize(chunk.size() + chunk.size() % 2, '\0');
    const quint64 size = position + quint64(chunk.size()) - chunkHeadSize;
    if (!riff->hasLongSizes && size >= sizeStandsElsewhere)
        return Result::CannotHoldValue;
    if (const auto &sound = riff->endlessSound) { // otherwise, the audio would seem to include the new chunk
        const QByteArray soundSize = ByteWriter().u32(quint32(sound->size)).result();
        if (const Result error = feWriteToFile(file, sound->position + 4, 4, soundSize.constData()))
            return error;
    }
    const QByteArray sizeBytes =
        riff->hasLongSizes ? ByteWriter().u64(size).result() : ByteWriter().u32(quint32(size)).result();
    chunk += appendix;
    Result error = feWriteToFile(file, position, quint64(chunk.size()), chunk.constData());
    if (!error)
        error = feSetEOF(file, position + quint64(chunk.size()));
    return error ? error
                 : feWriteToFile(file, riff->hasLongSizes ? longSizePlace : shortSizePlace,
                     quint64(sizeBytes.size()), sizeBytes.constData());
}
}

Result readXmpInRiff(const QString &path, XmpMeta &meta)
{
    int file;
    if (const int error = feOpenExistingFilePath(path, &file, false))
        return error;
    const auto close = qScopeGuard([=] { feCloseFile(file); });
    const std::optional<RiffFile> riff = readRiff(file);
    constexpr quint64 longestPacket = 256 << 20;
    if (!riff || (!riff->packets.empty() && riff->packets.back().size > longestPacket))
        return Result::ToolFailed;
    QByteArray packet;
    // Videos are read with the toolkit, which adds values from outside the packet.
    if (fteIsMovieSuffix(path)) {
        withIdleHelper({}, [&](crashGuardBlock &helper) {
            packet = crashGuardGetInfo(helper, HelperCommand::ReadXmp, path, 0);
        });
    } else if (!riff->packets.empty()) {
        const RiffChunk &last = riff->packets.back();
        packet = bytesAt(file, last.position + chunkHeadSize, last.size);
    }
    if (packet.isEmpty()) // if the old packet cannot be read, a new one would lose its values
        return riff->packets.empty() || riff->packets.back().size == 0 ? Result::Ok : Result::ToolFailed;
    return meta.parse(withoutBytesAroundPacket(packet)) == 0 ? Result::Ok : Result::ToolFailed;
}

Result addChunkToRiff(const QString &copy, const QByteArray &type, const QByteArray &content)
{
    int file;
    if (const int error = feOpenExistingFilePath(copy, &file, true))
        return error;
    const Result error = putChunk(file, type, content);
    const Result closing = feCloseFile(file);
    return error ? error : closing;
}

Result putPacketIntoRiff(const QString &copy, const QByteArray &packet)
{
    return addChunkToRiff(copy, packetType, packet);
}
