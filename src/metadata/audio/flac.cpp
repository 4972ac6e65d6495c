// A FLAC file is "fLaC", then blocks. Each begins with 1 bit that marks the last block, 7 bits of type and 24
// bits of length. Everything is big-endian except the comments.
#include "core/base/bytes.h"
#include "metadata/audio/id3.h"
#include "metadata/audio/songparsers.h"

#include <QHash>

namespace {
// Byte 10 and following: 20 bits of sample rate, 3 bits of channels minus one, 5 bits of sample size minus
// one, 36 bits of sample count.
void flacGetStreamInfo(QByteArrayView block, Song &song)
{
    ByteReader reader(block, ByteReader::BigEndian);
    reader.seek(10);
    const quint64 packed = reader.u64();
    if (!reader.ok())
        return;
    const quint32 sampleRate = packed >> 44, channels = (packed >> 41 & 7) + 1,
                  bits = (packed >> 36 & 31) + 1;
    const quint64 samples = packed & 0xF'FFFF'FFFF;
    mp3TagsData &tags = song.tags;
    tags.bitRate = sampleRate * channels * bits / 1000;
    tags.sampleRate = sampleRate;
    tags.setChannels(channels);
    song.info = {MediaType::Flac, 0, tags.bitRate, sampleRate, channels};
    song.setSeconds(sampleRate ? samples / sampleRate : 0);
    tags.duration = song.info.tmmiSortValue1;
}

// If a tag is repeated, its first value is used.
void flacAddTagString(const QString &name, const QString &value, mp3TagsData &tags)
{
    static const QHash<QString, QString mp3TagsData::*> texts = {{"TITLE", &mp3TagsData::title},
        {"ARTIST", &mp3TagsData::artist}, {"ALBUM", &mp3TagsData::album},
        {"ALBUMARTIST", &mp3TagsData::albumArtist}, {"LYRICS", &mp3TagsData::lyrics},
        {"GENRE", &mp3TagsData::genre}, {"COMMENT", &mp3TagsData::comment},
        {"DESCRIPTION", &mp3TagsData::comment}, {"COMPOSER", &mp3TagsData::composer},
        {"ENCODER", &mp3TagsData::encoder}, {"ISRC", &mp3TagsData::isrc}};
    static const QHash<QString, quint16 mp3TagsData::*> numbers = {{"TEMPO", &mp3TagsData::tempo},
        {"TRACKNUMBER", &mp3TagsData::track}, {"TRACKTOTAL", &mp3TagsData::trackCount}};
    if (const auto text = texts.value(name); text && (tags.*text).isEmpty())
        tags.*text = value;
    else if (const auto number = numbers.value(name); number && tags.*number == 0)
        tags.*number = tagNumber(value);
    else if (name == u"DATE" && tags.year == 0)
        tags.year = tagYear(value);
    else if (name == u"DISCNUMBER" && tags.discNumber == 0)
        mp3DecodeTrackInfo(value, &tags.discNumber, &tags.discCount);
}

// The block has the encoder's name, the number of comments, and each comment as NAME=value. Each text comes
// after its length.
void flacGetVorbisComments(QByteArrayView block, mp3TagsData &tags)
{
    ByteReader reader(block);
    reader.skip(reader.u32());
    for (quint32 count = reader.u32(); count > 0; --count) {
        const QString comment = zeroEndedText(reader.take(reader.u32()));
        const qsizetype equals = comment.indexOf(u'=');
        if (equals < 0)
            return;
        flacAddTagString(comment.first(equals).toUpper(), comment.sliced(equals + 1), tags);
    }
}

struct FlacPicture {
    static constexpr quint32 frontCover = 3;
    quint32 type = 0;
    QByteArray data;
};

// Keeps the front cover, or else the first picture.
void flacGetCoverArt(QByteArrayView block, FlacPicture &kept)
{
    ByteReader reader(block, ByteReader::BigEndian);
    const quint32 type = reader.u32();
    if (!kept.data.isEmpty() && (type != FlacPicture::frontCover || kept.type == type))
        return;
    reader.skip(reader.u32()); // MIME type
    reader.skip(reader.u32()); // description
    reader.skip(16); // width, height, depth, colors
    if (const QByteArrayView picture = reader.take(reader.u32()); !picture.isEmpty())
        kept = {type, picture.toByteArray()};
}

void readFlacBlocks(SongFile &file, quint64 position, Song &song)
{
    enum Type { StreamInfo = 0, Comments = 4, Picture = 6 };
    FlacPicture cover;
    for (bool isLast = false; !isLast;) {
        const quint32 header = ByteReader(file.read(position, 4), ByteReader::BigEndian).u32();
        const quint32 type = header >> 24 & 0x7F, length = header & 0xFFFFFF;
        isLast = header >> 31 || length == 0;
        position += sizeof header;
        if (type == StreamInfo)
            flacGetStreamInfo(file.readUpTo(position, length), song);
        else if (type == Comments)
            flacGetVorbisComments(file.readUpTo(position, length), song.tags);
        else if (type == Picture)
            flacGetCoverArt(file.readUpTo(position, length), cover);
        position += length;
    }
    if (!cover.data.isEmpty())
        song.tags.cover = cover.data;
    song.sound = file.soundFrom(position);
}
}

std::optional<Song> flacGetOwnFileInfo(SongFile &file)
{
    constexpr quint32 marker = 0x664C6143;
    if (file.size() < sizeof marker)
        return {};
    Song song{{MediaType::Flac}};
    quint64 position = mp3ReadV2Tags(file, 0, song.tags);
    if (position > 0)
        position = file.findWord(position, [](quint32 word) { return word == marker; }).value_or(0);
    if (file.read(position, sizeof marker) == "fLaC")
        readFlacBlocks(file, position + sizeof marker, song);
    return song;
}
