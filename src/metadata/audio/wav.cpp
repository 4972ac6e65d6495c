// A WAV file is "RIFF" or "RF64", a size, "WAVE", then chunks. Each chunk has a type of four letters and a
// size, and starts at an even position. Little-endian.
#include "core/base/bytes.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "metadata/audio/id3.h"
#include "metadata/audio/songparsers.h"
#include "metadata/xmp/xmpreading.h"

#include <QHash>
#include <algorithm>

namespace {
// The chunk "fmt ":
//    0  u16  encoding    2  u16  channels    4  u32  sample rate    8  u32  bytes per second    14  u16  bits
struct WaveFormat {
    static constexpr quint64 size = 16;
    quint16 channels = 0;
    quint32 sampleRate = 0;
    quint32 byteRate = 0;
    quint16 bits = 0;
    bool isCompressed = false;

    static std::optional<WaveFormat> decode(QByteArrayView bytes)
    {
        enum Encoding : quint16 { Integers = 1, Floats = 3, ALaw = 6, MuLaw = 7, Extensible = 0xFFFE };
        constexpr quint16 plain[] = {Integers, Floats, ALaw, MuLaw, Extensible};
        ByteReader reader(bytes);
        const quint16 encoding = reader.u16();
        WaveFormat format{reader.u16(), reader.u32(), reader.u32()};
        reader.skip(2);
        format.bits = reader.u16();
        format.isCompressed = std::ranges::find(plain, encoding) == std::end(plain);
        const quint32 bitsPerFrame = quint32(format.bits) * format.channels;
        const bool hasWholeBytes = format.bits % 8 == 0 && format.bits <= 32;
        if (format.byteRate == 0 && !format.isCompressed) // happens in sound files of some games
            format.byteRate = quint32(quint64(format.sampleRate) * bitsPerFrame / 8);
        if (bitsPerFrame && (format.isCompressed ? format.sampleRate == 0 : hasWholeBytes))
            format.sampleRate = quint32(quint64(format.byteRate) * 8 / bitsPerFrame);
        return reader.ok() ? std::optional(format) : std::nullopt;
    }

    // For compressed audio, some programs write a wrong byte rate or none.
    quint64 seconds(quint64 soundBytes, quint32 countedFrames) const
    {
        const bool isCounted = isCompressed && countedFrames && sampleRate;
        const quint64 size = isCounted ? countedFrames : soundBytes, rate = isCounted ? sampleRate : byteRate;
        return rate ? (size + rate / 2) / rate : 0;
    }
};

// Converts the "bext" chunk of a Broadcast WAV file to lines of a comment.
QString broadcastComment(const QByteArray &chunk)
{
    static constexpr struct {
        const char *label;
        qsizetype offset, size;
    } fields[] = {{"Description", 0, 256}, {"Software", 256, 32}, {"Unique-ID", 288, 32}, {"Date", 320, 10},
        {"Time", 330, 8}, {"UMID", 348, 64}};
    // Most UMIDs are binary.
    const auto isControl = [](QChar c) { return c < u' ' && !c.isSpace(); };
    QString comment;
    for (const auto &field : fields) {
        const QString text = zeroEndedText(chunk.mid(field.offset, field.size));
        if (!text.isEmpty() && std::ranges::none_of(text, isControl))
            comment += QLatin1String(field.label) + ": " + text + '\n';
    }
    return comment;
}

void readWaveIdentifier(const QByteArray &xml, mp3TagsData &tags)
{
    const QLatin1String mark("ISRC:");
    const QString identifier = PMRStringSimpleXMLParserFindData(PMRStringFromUTF8(xml), "dc:identifier");
    if (identifier.startsWith(mark, Qt::CaseInsensitive) && identifier.size() > mark.size() + 1)
        tags.isrc = identifier.sliced(mark.size());
}

// As in AVI files, each text comes after a name of four letters and a size, and starts at an even position.
void readWaveInfoList(QByteArrayView list, mp3TagsData &tags)
{
    static const QHash<QByteArrayView, QString mp3TagsData::*> texts = {{"INAM", &mp3TagsData::title},
        {"IART", &mp3TagsData::artist}, {"IPRD", &mp3TagsData::album}, {"IGNR", &mp3TagsData::genre},
        {"IMUS", &mp3TagsData::composer}, {"ICMT", &mp3TagsData::comment}, {"ISFT", &mp3TagsData::encoder}};
    ByteReader reader(list);
    while (reader.left() > 0 && reader.ok()) {
        const QByteArrayView name = reader.take(4);
        const quint32 size = reader.u32();
        const QString value = zeroEndedText(reader.take(size)).trimmed();
        if (const auto text = texts.value(name))
            tags.*text = value;
        else if (name == "ICRD")
            tags.year = tagYear(value);
        else if (name == "ITRK" || name == "IPRT")
            mp3DecodeTrackInfo(value, &tags.track, &tags.trackCount);
        reader.skip(size % 2);
    }
}

// Tags that fill in what is missing in the "ID3 " chunk. `smallId3` has priority over `info`.
struct OtherWaveTags {
    mp3TagsData smallId3; // from the "id3 " chunk, which most programs write
    mp3TagsData info;
};

void readWaveTags(
    SongFile &file, const QByteArray &type, quint64 position, quint64 size, Song &song, OtherWaveTags &others)
{
    constexpr quint64 broadcastFieldsSize = 412;
    if (type == "ID3 ") {
        mp3ReadV2Tags(file, position, song.tags);
    } else if (type == "id3 ") {
        mp3ReadV2Tags(file, position, others.smallId3);
    } else if (type == "LIST" && file.read(position, 4) == "INFO") {
        readWaveInfoList(file.readUpTo(position + 4, size - 4), others.info);
    } else if (type == "bext") {
        const QString comment = broadcastComment(file.readUpTo(position, qMin(size, broadcastFieldsSize)));
        if (!comment.isEmpty())
            song.tags.comment = comment;
    } else if (type == "axml") {
        readWaveIdentifier(file.read(position, size), song.tags);
    } else if (type == "_PMX" || type == "XMP_") {
        getProcessXMPDataFromMemory(
            file.read(position, size), {.iptc = &song.iptc, .details = &song.details});
    }
}

void setWaveValues(const WaveFormat &format, quint64 seconds, Song &song)
{
    song.info.tmmiType = MediaType::Wav;
    if (format.channels == 0)
        return;
    const quint32 bitRate = qMin(format.byteRate / 125, 0xFFFFu);
    song.info = {MediaType::Wav, 0, format.sampleRate, bitRate << 16 | format.channels, format.bits};
    song.setSeconds(seconds);
    if (!song.tags.hasTexts() && song.tags.year == 0)
        return;
    song.tags.duration = song.info.tmmiSortValue1;
    song.tags.bitRate = bitRate;
    song.tags.sampleRate = format.sampleRate;
    song.tags.setChannels(format.channels);
}
}

std::optional<Song> miGetWAVInfo(SongFile &file)
{
    constexpr quint64 riffHeaderSize = 12, headerSize = 8;
    constexpr quint32 unknownSize = 0xFFFFFFFF; // in RF64 files and in recordings written to a pipe
    const QByteArray riff = file.read(0, riffHeaderSize);
    if (!(riff.startsWith("RIFF") || riff.startsWith("RF64")) || !riff.endsWith("WAVE"))
        return {};

    Song song;
    OtherWaveTags otherTags;
    std::optional<WaveFormat> format = WaveFormat();
    quint64 soundBytes = ByteReader(riff.sliced(4)).u32(); // until a chunk has the exact size
    quint64 longSize = 0;
    quint32 countedFrames = 0;
    for (quint64 position = riffHeaderSize; format && file.left(position) > headerSize;) {
        const QByteArray header = file.read(position, headerSize), type = header.left(4);
        quint64 size = ByteReader(header.mid(4)).u32();
        position += headerSize;
        if (size == 0)
            break;
        if (type == "fmt ") {
            format = WaveFormat::decode(file.read(position, WaveFormat::size));
        } else if (type == "fact") {
            countedFrames = ByteReader(file.read(position, 4)).u32();
        } else if (type == "ds64") {
            soundBytes = longSize = ByteReader(file.read(position + 8, 8)).u64();
        } else if (type == "data") {
            if (size == unknownSize)
                size = longSize ? longSize : file.left(position);
            if (size <= file.left(position) || soundBytes == 0)
                soundBytes = size;
            song.sound = file.soundFrom(position);
        } else {
            readWaveTags(file, type, position, size, song, otherTags);
        }
        if (size > file.left(position))
            break;
        position += size + size % 2;
    }
    if (!format)
        return {};
    song.tags.complete(otherTags.smallId3);
    song.tags.complete(otherTags.info);
    setWaveValues(*format, format->seconds(soundBytes, countedFrames), song);
    return song;
}
