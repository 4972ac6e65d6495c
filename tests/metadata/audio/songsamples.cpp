/*
 * Builds small audio files in memory, byte by byte, so that tests can choose sizes, flags and tags
 * exactly. The number helpers feed the builders of frames, atoms, chunks and blocks, and the song
 * builders join such parts behind the opening bytes of their format. A test then passes the bytes
 * to parsed(), which runs a parser on them, and can compare the text from shown(). encodeSong()
 * takes another path and has ffmpeg write a real file to disk.
 */
#include "metadata/audio/songsamples.h"

#include "catalog/media/mediatexts.h"
#include "core/base/bytes.h"
#include "platform/system/childprocess.h"

#include <bit>
#include <gtest/gtest.h>

QByteArray zeros(qsizetype count)
{
    return QByteArray(count, '\0');
}

// The lowest bytes come last in big-endian order, so the end of the 64-bit form is the short form.
QByteArray big16(quint16 number)
{
    return big64(number).last(2);
}

QByteArray big32(quint32 number)
{
    return big64(number).last(4);
}

QByteArray big64(quint64 number)
{
    return ByteWriter(ByteReader::BigEndian).u64(number).result();
}

QByteArray little32(quint32 number)
{
    return ByteWriter().u32(number).result();
}

// Spreads 28 bits over four bytes with 7 bits in each, the top bit staying clear as ID3 sizes need
// it. 300 becomes 00 00 02 2C, since 2 * 128 + 44 = 300. Bits above the 28th are dropped.
QByteArray sevenBit(quint32 n)
{
    return big32((n & 0x7F) | (n << 1 & 0x7F00) | (n << 2 & 0x7F0000) | (n << 3 & 0x7F000000));
}

QByteArray id3Frame(int version, const QByteArray &id, const QByteArray &data, quint8 flags)
{
    const auto size = quint32(data.size());
    // Version 2 frames have a three-byte size and no flags, so the flags argument is ignored here.
    if (version == 2)
        return id + big32(size).last(3) + data;
    // Version 3 stores a plain size, version 4 one of 7-bit groups. The two forms differ only from
    // 128 bytes on.
    return id + (version == 3 ? big32(size) : sevenBit(size)) + big16(flags) + data;
}

QByteArray id3Tag(int version, const QByteArray &frames, quint8 flags)
{
    const QByteArray content = frames + zeros(15);
    // The flags are one byte, so big16() puts a zero before them, which serves as the revision of
    // the tag. The size includes the padding but not these ten bytes.
    return "ID3" + QByteArray(1, char(version)) + big16(flags) + sevenBit(quint32(content.size())) + content;
}

QByteArray titleTag(const QByteArray &title)
{
    // The zero before the title is the encoding byte of an ID3 text frame and means Latin-1.
    return id3Tag(3, id3Frame(3, "TIT2", zeros(1) + title));
}

// The size includes the four header bytes. The default 32,000 bytes at 128 kbit/s last 2 seconds.
QByteArray mpegSound(qsizetype size, quint32 header)
{
    return big32(header) + zeros(size - 4);
}

QByteArray atom(const QByteArray &type, const QByteArray &content)
{
    // The size of an atom includes its own 8-byte head, so 4 bytes of content give a size of 12.
    return big32(quint32(content.size()) + 8) + type + content;
}

QByteArray listItem(const QByteArray &type, const QByteArray &value)
{
    // The 1 marks the value as UTF-8 text, and the four zeros are its locale.
    return atom(type, atom("data", big32(1) + zeros(4) + value));
}

QByteArray movieHeader(quint32 ticks)
{
    return atom("mvhd", zeros(12) + big32(44100) + big32(ticks) + zeros(80));
}

QByteArray mpeg4Song(const QByteArray &header, const QByteArray &items, const QByteArray &format,
    qsizetype soundBytes, const QByteArray &description)
{
    const QByteArray sound = description.isEmpty() ? zeros(28) : description;
    const QByteArray descriptions = atom("stsd", zeros(4) + big32(1) + atom(format, sound));
    const QByteArray track = atom("trak", atom("mdia", atom("minf", atom("stbl", descriptions))));
    const QByteArray tags = atom("udta", atom("meta", zeros(4) + atom("ilst", items)));
    // The sound comes before 'moov', so a parser has to step over it to reach the tags.
    return atom("ftyp", "M4A ") + atom("mdat", zeros(soundBytes)) + atom("moov", header + track + tags);
}

QByteArray aiffChunk(const QByteArray &type, const QByteArray &content)
{
    // Odd content gets a zero after it that the size leaves out: 5 bytes are stated as 5 but take
    // up 6.
    return type + big32(quint32(content.size())) + content + zeros(content.size() % 2);
}

QByteArray aiffCommon(quint32 frames, quint16 bits, const QByteArray &compression)
{
    // The rate is an 80-bit float: exponent 0x400E - 0x3FFF = 15, and a mantissa starting with
    // 0xAC44, which is 44,100.
    return aiffChunk(
        "COMM", big16(2) + big32(frames) + big16(bits) + "\x40\x0E\xAC\x44" + zeros(6) + compression);
}

QByteArray aiffSong(const QByteArray &kind, const QByteArray &chunks, quint32 statedSize)
{
    // A stated size of 0 means the true one, where the 4 is for the kind. Another value lets a
    // test state a size that doesn't match the chunks.
    return "FORM" + big32(statedSize ? statedSize : quint32(chunks.size()) + 4) + kind + chunks;
}

QByteArray waveChunk(const QByteArray &type, const QByteArray &content)
{
    return type + little32(quint32(content.size())) + content + zeros(content.size() % 2);
}

QByteArray waveFormat(quint16 encoding, quint16 channels, quint32 rate, quint32 byteRate, quint16 bits)
{
    return waveChunk(
        "fmt ", ByteWriter().u16(encoding).u16(channels).u32(rate).u32(byteRate).u16(0).u16(bits).result());
}

QByteArray waveSong(const QByteArray &chunks)
{
    return waveChunk("RIFF", "WAVE" + chunks);
}

QByteArray cafChunk(const QByteArray &type, const QByteArray &content)
{
    // Unlike the AIFF and WAVE chunks, these have a 64-bit size and no padding.
    return type + big64(quint64(content.size())) + content;
}

QByteArray cafSong(const QByteArray &chunks)
{
    const QByteArray description = big64(std::bit_cast<quint64>(8000.0)) + "lpcm" + zeros(4) + big32(2)
        + big32(1) + big32(1) + big32(16);
    return "caff" + big32(0x10000) + cafChunk("desc", description) + chunks;
}

QByteArray dsfSong(quint64 seconds, const QByteArray &tag)
{
    constexpr quint32 rate = 2'822'400;
    ByteWriter file;
    // The tag starts at byte 80, after the 28 bytes of this chunk and the 52 of the next. An
    // offset of 0 says there is no tag.
    file.bytes("DSD ").u64(28).u64(0).u64(tag.isEmpty() ? 0 : 80);
    file.bytes("fmt ").u64(52).u32(1).u32(0).u32(2).u32(2).u32(rate).u32(1).u64(seconds * rate).zeros(8);
    return file.result() + tag;
}

QByteArray flacBlock(quint8 type, const QByteArray &content)
{
    // The type shares its four bytes with a 24-bit size, so content must stay below 16 MiB or it
    // would change the type.
    return big32(quint32(type) << 24 | quint32(content.size())) + content;
}

QByteArray flacComments(const QByteArrayList &comments)
{
    // Lengths in FLAC comments are little-endian, although the head of the block is big-endian.
    QByteArray content = little32(1) + "v" + little32(quint32(comments.size()));
    for (const QByteArray &comment : comments)
        content += little32(quint32(comment.size())) + comment;
    return flacBlock(4, content);
}

QByteArray flacPicture(const QByteArray &picture, quint32 type)
{
    return flacBlock(6,
        big32(type) + big32(9) + "image/png" + big32(1) + "d" + zeros(16) + big32(quint32(picture.size()))
            + picture);
}

QByteArray flacSong(quint64 samples, const QByteArray &blocks)
{
    // Packs the rate, channels less one, bits less one and a 36-bit sample count into 64 bits. A
    // count of 2^36 or more would spill into the bits field.
    const quint64 stream = 44100ull << 44 | 1ull << 41 | 15ull << 36 | samples;
    // The top bit of 0x81 marks the last block, so further blocks must go before it.
    return "fLaC" + flacBlock(0, zeros(10) + big64(stream) + zeros(16)) + blocks + flacBlock(0x81, zeros(4));
}

Song parsed(SongParserFunction parse, const QByteArray &bytes)
{
    SongFile file(bytes);
    const std::optional<Song> song = parse(file);
    // A refused song fails the test but doesn't stop it, so the caller goes on with an empty Song.
    EXPECT_TRUE(song);
    return song.value_or(Song());
}

std::string shown(const Song &song)
{
    return miGetMediaInfoStringRef(song.info, {}).simplified().toStdString();
}

void encodeSong(const QString &path, double seconds, const QStringList &options)
{
    const QString tone = QString("sine=frequency=440:sample_rate=48000:duration=%1").arg(seconds);
    // The options stand after the input and before the path, so ffmpeg applies them to the output
    // file.
    const QStringList arguments = QStringList{"-v", "error", "-f", "lavfi", "-i", tone} + options << path;
    // A failed ASSERT leaves only this function, so the calling test still runs on.
    ASSERT_EQ(platform::runChild("ffmpeg", arguments, 120'000).exitCode, 0) << qPrintable(path);
}
