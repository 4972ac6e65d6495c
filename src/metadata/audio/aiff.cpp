// An AIFF file is "FORM", a size, "AIFF" or "AIFC", then chunks. Each chunk has a type of four letters and a
// size, and starts at an even position. Big-endian.
#include "core/base/bytes.h"
#include "metadata/audio/id3.h"
#include "metadata/audio/songparsers.h"

#include <QByteArrayList>
#include <QHash>
#include <cmath>

namespace {
// The format is a sign, 15 bits of exponent and 64 bits of mantissa.
double ConvertFromIeeeExtended(ByteReader &reader)
{
    constexpr int bias = 16383 + 63;
    const quint16 head = reader.u16();
    const double value = std::ldexp(double(reader.u64()), (head & 0x7FFF) - bias);
    return head & 0x8000 ? -value : value;
}

// The chunk "COMM":
//    0  u16  channels    2  u32  frames    6  u16  bits    8  80 bits  sample rate    18  AIFC: compression
struct AiffCommon {
    quint16 channels = 0;
    quint32 frames = 0;
    quint16 bits = 0;
    quint32 sampleRate = 0;
    QByteArray compression;

    static std::optional<AiffCommon> decode(QByteArrayView bytes, bool isAifc)
    {
        ByteReader reader(bytes, ByteReader::BigEndian);
        const AiffCommon common{reader.u16(), reader.u32(), reader.u16(),
            wholeNumber(ConvertFromIeeeExtended(reader)), isAifc ? reader.take(4).toByteArray() : "NONE"};
        return reader.ok() ? std::optional(common) : std::nullopt;
    }

    // In compressed audio, `frames` counts packets, so the size of the file tells more about the duration.
    quint64 seconds(quint64 formSize) const
    {
        static const QByteArrayList plain = {"none", "sowt", "twos", "in24", "in32", "fl32", "fl64"};
        static const QHash<QByteArray, quint64> factors = {
            {"mac3", 3}, {"mac6", 6}, {"alaw", 2}, {"ulaw", 2}, {"cdx2", 2}, {"ima4", 4}, {"cdx4", 4}};
        const QByteArray kind = compression.toLower();
        if (sampleRate == 0)
            return 0;
        if (plain.contains(kind))
            return frames / sampleRate;
        // Some programs write the size of a compressed sample here, others that of an uncompressed one.
        const bool hasWideSamples = bits == 16 || (factors.contains(kind) && !kind.startsWith("mac"));
        const quint64 bytes = factors.value(kind, 1) * formSize;
        return channels ? bytes / channels / sampleRate / (hasWideSamples ? 2 : 1) : 0;
    }
};

mp3TagsData id3TagsAt(SongFile &file, quint64 position)
{
    mp3TagsData tags;
    mp3ReadV2Tags(file, position, tags);
    return tags;
}

// 0x0501 for 5.1 and so on; 0 for other layouts.
quint32 surroundCode(quint32 layoutTag)
{
    static const QHash<quint32, quint32> codes = {{0x790006, 0x0501}, {0x7A0006, 0x0501}, {0x7B0006, 0x0501},
        {0x7C0006, 0x0501}, {0x7D0007, 0x0601}, {0x8E0007, 0x0601}, {0x7E0008, 0x0701}, {0x7F0008, 0x0701},
        {0x800008, 0x0701}, {0xB10008, 0x0701}, {0xB40009, 0x0801}, {0xB50009, 0x0801}};
    return codes.value(layoutTag);
}
}

std::optional<Song> miGetAIFFInfo(SongFile &file)
{
    static const QHash<QByteArray, QString mp3TagsData::*> aiffTexts = {
        {"NAME", &mp3TagsData::title}, {"AUTH", &mp3TagsData::artist}, {"ANNO", &mp3TagsData::comment}};
    constexpr quint64 formHeaderSize = 12, headerSize = 8, longestCommon = 22;
    const QByteArray form = file.read(0, formHeaderSize);
    const bool isAifc = form.endsWith("AIFC");
    if (!form.startsWith("FORM") || !(isAifc || form.endsWith("AIFF")))
        return {};

    Song song;
    mp3TagsData plainTexts; // used for values that are missing in the ID3 tags
    std::optional<AiffCommon> common;
    quint32 surround = 0;
    for (quint64 position = formHeaderSize; file.left(position) > headerSize;) {
        const QByteArray header = file.read(position, headerSize), type = header.left(4);
        const quint64 size = ByteReader(header.mid(4), ByteReader::BigEndian).u32();
        const bool hasType = ByteReader(type).u32() != 0;
        if (common ? !hasType || size == 0 : !hasType && size == 0)
            break;
        position += headerSize;
        if (type == "COMM")
            common = AiffCommon::decode(file.readUpTo(position, longestCommon), isAifc);
        else if (type == "CHAN")
            surround = surroundCode(ByteReader(file.read(position, 4), ByteReader::BigEndian).u32());
        else if (type == "SSND")
            song.sound = file.soundFrom(position);
        else if (type == "ID3 " || type == "id3 ")
            song.tags.complete(id3TagsAt(file, position)); // some files have both chunks
        else if (const auto text = aiffTexts.value(type))
            plainTexts.*text = zeroEndedText(file.read(position, size)).trimmed();
        position += size + size % 2;
    }
    if (!common)
        return {};
    song.tags.complete(plainTexts);
    song.info = {
        MediaType::Aiff, 0, common->sampleRate, surround ? surround : common->channels, common->bits};
    song.setSeconds(common->seconds(ByteReader(form.sliced(4), ByteReader::BigEndian).u32()));
    song.tags.duration = song.info.tmmiSortValue1;
    return song;
}
