#include "core/base/bytes.h"
#include "metadata/audio/id3.h"
#include "metadata/audio/songparsers.h"

#include <QByteArrayList>

namespace {
constexpr quint32 bytesPerKilobit = 125;

// The first four bytes of an MPEG audio frame, from the highest bit down:
//   11 ones, 2 version, 2 layer, 1 protection, 4 bit rate, 2 sample rate, 1 padding, 1 other,
//   2 channel mode, 6 others
struct MpegFrameHeader {
    enum Version : quint8 { Mpeg25, NoVersion, Mpeg2, Mpeg1 };
    enum Layer : quint8 { NoLayer, Layer3, Layer2, Layer1 };

    quint32 word;

    quint8 version() const { return word >> 19 & 3; }
    quint8 layer() const { return word >> 17 & 3; }
    quint8 bitRateIndex() const { return word >> 12 & 15; }
    quint8 sampleRateIndex() const { return word >> 10 & 3; }
    quint8 padding() const { return word >> 9 & 1; }
    quint8 channelMode() const { return word >> 6 & 3; }

    bool isValid() const
    {
        return word >> 21 == 0x7FF && version() != NoVersion && (layer() == Layer2 || layer() == Layer3)
            && sampleRateIndex() != 3 && bitRateIndex() != 0 && bitRateIndex() != 15;
    }
    quint32 sampleRate() const
    {
        constexpr quint32 ofMpeg1[] = {44100, 48000, 32000};
        return ofMpeg1[sampleRateIndex()] / (version() == Mpeg1 ? 1 : version() == Mpeg2 ? 2 : 4);
    }
    quint32 bitRate() const
    {
        constexpr quint16 ofLayer3[] = {32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};
        constexpr quint16 ofLayer2[] = {32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384};
        constexpr quint16 ofMpeg2[] = {8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160};
        return (version() != Mpeg1 ? ofMpeg2 : layer() == Layer3 ? ofLayer3 : ofLayer2)[bitRateIndex() - 1];
    }
    bool isOfSameStream(MpegFrameHeader other) const
    {
        return other.isValid() && version() == other.version() && layer() == other.layer()
            && sampleRateIndex() == other.sampleRateIndex();
    }
    quint32 samples() const { return version() != Mpeg1 && layer() == Layer3 ? 576 : 1152; }
    quint32 frameSize() const { return samples() * bytesPerKilobit * bitRate() / sampleRate() + padding(); }
    quint64 xingOffset() const
    {
        const bool isMono = channelMode() == mp3CompressedTags::Mono;
        return version() == Mpeg1 ? (isMono ? 21 : 36) : (isMono ? 13 : 21);
    }
};

// Returns the number of frames, which files with a variable bit rate store in their first frame; 0 for other
// files.
quint32 xingFrameCount(SongFile &file, quint64 position)
{
    constexpr quint32 hasFrameCount = 1;
    const QByteArray bytes = file.read(position, 12);
    ByteReader xing(bytes, ByteReader::BigEndian);
    return xing.take(4) == "Xing" && xing.u32() & hasFrameCount ? xing.u32() : 0;
}

MpegFrameHeader mpegHeaderAt(SongFile &file, quint64 position)
{
    return {ByteReader(file.read(position, 4), ByteReader::BigEndian).u32()};
}

// Finds the first frame that is followed by another one. Pictures, other formats with the .mp3 suffix and
// truncated frames sometimes have four bytes that look like a header, so a single header counts only if there
// are very few of them.
std::optional<quint64> firstMpegFrame(SongFile &file, quint64 position)
{
    constexpr int mostTried = 5000, mostAlone = 3;
    std::optional<quint64> first;
    for (int alone = 0; alone < mostTried; ++alone) {
        const auto found =
            file.findWord(position, [](quint32 word) { return MpegFrameHeader{word}.isValid(); });
        if (!found)
            return alone <= mostAlone ? first : std::nullopt;
        const MpegFrameHeader header = mpegHeaderAt(file, *found);
        if (header.isOfSameStream(mpegHeaderAt(file, *found + header.frameSize())))
            return found;
        first = first.value_or(*found);
        position = *found + 1;
    }
    return {};
}

// Many files begin with a silent frame that describes the file. This skips it if it has one of these marks.
quint64 behindFrameMarked(const QByteArrayList &marks, SongFile &file, quint64 position)
{
    const MpegFrameHeader header = mpegHeaderAt(file, position);
    if (!header.isValid() || !marks.contains(file.read(position + header.xingOffset(), 4)))
        return position;
    const quint64 next = position + header.frameSize();
    return mpegHeaderAt(file, next).isValid() ? next : position;
}

void readMpegStream(SongFile &file, quint64 position, Song &song)
{
    const MpegFrameHeader header = mpegHeaderAt(file, position);
    if (!header.isValid())
        return;
    mp3TagsData &tags = song.tags;
    tags.version = header.version();
    tags.layer = header.layer();
    tags.channelMode = header.channelMode();
    tags.sampleRate = header.sampleRate();
    tags.bitRate = header.bitRate();
    quint64 seconds = file.left(position) / bytesPerKilobit / tags.bitRate;

    if (const quint32 frames = xingFrameCount(file, position + header.xingOffset())) {
        const quint64 bytes = file.left(position + header.xingOffset());
        const float frameSize = float(bytes) / float(frames);
        tags.variableBitRate = true;
        tags.bitRate =
            wholeNumber(tags.sampleRate * double(frameSize) / (header.samples() * bytesPerKilobit));
        seconds = tags.bitRate ? bytes / bytesPerKilobit / tags.bitRate : 0;
        seconds -= seconds > 0; // because the bit rate was rounded down
    }
    song.info = {MediaType::Mp3, 0, tags.bitRate, tags.sampleRate, tags.variableBitRate};
    song.setSeconds(seconds);
    tags.duration = song.info.tmmiSortValue1;
}
}

std::optional<Song> mp3GetFileInfo(SongFile &file)
{
    Song song;
    mp3TagsData &tags = song.tags;
    const auto firstFrame = firstMpegFrame(file, mp3ReadV2Tags(file, 0, tags));
    if (!firstFrame)
        return {};
    // With a constant bit rate, the frame that describes the file has a different one.
    const quint64 stream = behindFrameMarked({"Info"}, file, *firstFrame);
    readMpegStream(file, stream, song);
    song.sound = file.soundFrom(behindFrameMarked({"Xing", "VBRI"}, file, stream));
    // Some programs add an ID3v2 tag that has only the loudness.
    if (tags.title.isEmpty() && tags.artist.isEmpty() && tags.album.isEmpty())
        tags.complete(mp3ReadV1Tags(file));
    return song;
}
