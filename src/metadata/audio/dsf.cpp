// Little-endian:
//    0  "DSD "    4  u64  position of the chunk "fmt "    20  u64  position of an ID3 tag, 0 = none
// and in that chunk:
//   24  u32  channels    28  u32  samples per second    32  u32  bits    36  u64  samples per channel
#include "core/base/bytes.h"
#include "metadata/audio/id3.h"
#include "metadata/audio/songparsers.h"

std::optional<Song> miGetDSFInfo(SongFile &file)
{
    constexpr quint64 headerSize = 28, formatSize = 52;
    const QByteArray headerBytes = file.read(0, headerSize);
    ByteReader header(headerBytes);
    if (header.take(4) != "DSD ")
        return {};
    const quint64 position = header.u64();
    const QByteArray formatBytes = file.read(position, formatSize);
    ByteReader format(formatBytes);
    format.seek(24);
    const quint32 channels = format.u32(), sampleRate = format.u32(), bits = format.u32();
    const quint64 samples = format.u64();
    if (!format.ok())
        return {};

    Song song{{MediaType::Dsf, 0, sampleRate, channels, bits}};
    song.setSeconds(sampleRate ? samples / sampleRate : 0);
    song.sound = file.soundFrom(position + formatSize);
    header.seek(20);
    if (const quint64 tagPosition = header.u64())
        mp3ReadV2Tags(file, tagPosition, song.tags);
    if (song.tags.hasTexts()) {
        song.tags.duration = song.info.tmmiSortValue1;
        song.tags.setChannels(channels);
    }
    return song;
}
