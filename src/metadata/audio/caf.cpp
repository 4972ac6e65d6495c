// A CAF file is "caff" and a version, then chunks with a type of four letters and a 64-bit size. Big-endian.
#include "core/base/bytes.h"
#include "metadata/audio/songparsers.h"

#include <QHash>
#include <bit>

namespace {
// The chunk "desc":
//    0  f64  sample rate    8  four letters  encoding    16  u32  bytes per packet, 0 = variable
//   20  u32  frames per packet    24  u32  channels
struct CafDescription {
    static constexpr quint64 size = 32;
    double sampleRate = 0;
    quint32 encoding = 0; // the first letter is in the least significant byte
    quint32 packetBytes = 0;
    quint32 packetFrames = 0;
    quint32 channels = 0;

    static CafDescription decode(QByteArrayView bytes)
    {
        ByteReader reader(bytes, ByteReader::BigEndian);
        CafDescription description{std::bit_cast<double>(reader.u64()), qbswap(reader.u32())};
        reader.skip(4);
        description.packetBytes = reader.u32();
        description.packetFrames = reader.u32();
        description.channels = reader.u32();
        return description;
    }
};

// The chunk has the number of pairs, then each name and value, ending with a zero byte.
void miCAFParseStringPairs(QByteArrayView bytes, mp3TagsData &tags)
{
    static const QHash<QByteArrayView, QString mp3TagsData::*> names = {{"title", &mp3TagsData::title},
        {"artist", &mp3TagsData::artist}, {"album", &mp3TagsData::album}, {"genre", &mp3TagsData::genre},
        {"composer", &mp3TagsData::composer}, {"copyright", &mp3TagsData::comment}};
    ByteReader reader(bytes, ByteReader::BigEndian);
    const auto nextText = [&] {
        const qsizetype end = bytes.indexOf('\0', reader.position());
        const QByteArrayView text = reader.take(quint64((end < 0 ? bytes.size() : end) - reader.position()));
        reader.skip(1);
        return text;
    };
    for (quint32 pairs = reader.u32(); pairs > 0; --pairs) {
        const QByteArrayView name = nextText(), value = nextText();
        if (name.isEmpty() || value.isEmpty())
            return;
        if (const auto tag = names.value(name))
            tags.*tag = zeroEndedText(value);
    }
}

// Loop libraries store string pairs in their own kind of chunk.
bool isUuidOfStringPairs(const QByteArray &uuid)
{
    return uuid.startsWith("\x29\x81\x92\x73\xB5") && uuid.sliced(10, 2) == "\x62\xD1"
        && uuid.endsWith('\x2C');
}
}

std::optional<Song> miGetCAFInfo(SongFile &file)
{
    constexpr quint64 fileHeaderSize = 8, headerSize = 12, uuidSize = 16, editCountSize = 4;
    if (file.read(0, 4) != "caff")
        return {};

    Song song;
    CafDescription sound;
    std::optional<quint64> countedFrames;
    quint64 soundBytes = 0;
    for (quint64 position = fileHeaderSize; file.left(position) > headerSize;) {
        const QByteArray header = file.read(position, headerSize), type = header.left(4);
        position += headerSize;
        // The last chunk may have the size -1.
        const quint64 size =
            qMin(ByteReader(header.mid(4), ByteReader::BigEndian).u64(), file.left(position));
        if (size == 0)
            break;
        if (type == "desc")
            sound = CafDescription::decode(file.read(position, CafDescription::size));
        else if (type == "pakt")
            countedFrames = ByteReader(file.read(position + 8, 8), ByteReader::BigEndian).u64();
        else if (type == "data")
            soundBytes = size - qMin(size, editCountSize);
        else if (type == "info")
            miCAFParseStringPairs(file.read(position, size), song.tags);
        else if (type == "uuid" && size > uuidSize && isUuidOfStringPairs(file.read(position, uuidSize)))
            miCAFParseStringPairs(file.read(position + uuidSize, size - uuidSize), song.tags);
        if (type == "data")
            song.sound = file.soundFrom(position);
        position += size;
    }
    const quint64 frames =
        countedFrames.value_or(sound.packetBytes ? soundBytes / sound.packetBytes * sound.packetFrames : 0);
    song.info = {MediaType::Caf, 0, sound.encoding, sound.channels, wholeNumber(sound.sampleRate)};
    song.setSeconds(sound.sampleRate > 0 ? wholeNumber(double(frames) / sound.sampleRate) : 0);
    if (song.tags.hasTexts()) {
        song.tags.duration = song.info.tmmiSortValue1;
        song.tags.setChannels(sound.channels);
    }
    return song;
}
