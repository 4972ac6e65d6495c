// Reads the formats that libavformat handles completely.
#include "metadata/audio/songparsers.h"
#include "metadata/containers/mediacontainer.h"

namespace {
// Opens a file with libavformat and turns its first audio track into a song. The four functions at
// the end each open a container with the formats they accept and check it before they read
// packets. Ogg and WMA use the container's stated duration and its tags. AMR and raw AAC take
// their length from the sum of all packet durations and read no tags.
struct SoundContainer {
    std::unique_ptr<MediaContainer> file;
    const AVStream *track = nullptr; // the first audio track

    SoundContainer(const QString &path, const char *formats)
        : file(MediaContainer::open(path, formats))
    {
        // Without a file, the track stays null, so callers test only the track.
        if (!file)
            return;
        file->examineTracks();
        track = file->firstTrack(AVMEDIA_TYPE_AUDIO);
    }

    // A track exists only if the file was opened, so testing it first also protects the call on
    // the file.
    bool hasLength() const { return track && file->duration() > 0; }
    quint32 channels() const { return track ? quint32(track->codecpar->ch_layout.nb_channels) : 0; }

    // Adds enough of the sound to tell songs apart. Returns how many seconds the packets that were read last.
    // A raw stream doesn't state its duration, and libavformat's guess from the first packets can be
    // completely wrong. So count all packets there.
    quint32 readPackets(Song &song, bool readsAll)
    {
        const AvPacket packet(ffmpeg().av_packet_alloc());
        double ticks = 0;
        const auto isEnough = [&] { return quint64(song.sound.size()) >= SongFile::enoughSound; };
        // Reading goes on from where the last packet ended, so a second call would not see the
        // same packets. The unref in the loop header also runs after "continue", which frees the
        // packets of other tracks.
        for (; (readsAll || !isEnough()) && ffmpeg().av_read_frame(&file->format(), packet.get()) == 0;
             ffmpeg().av_packet_unref(packet.get())) {
            if (packet->stream_index != track->index)
                continue;
            ticks += double(packet->duration);
            // Whole packets are added, so the sound can exceed the limit by part of a packet.
            // Counting goes on after that if everything is read.
            if (!isEnough())
                song.sound.append(reinterpret_cast<const char *>(packet->data), packet->size);
        }
        // Ticks are in units of the track's time base. With 1/8000, 500 packets of 160 ticks are
        // 80,000 ticks, or 10 seconds.
        return wholeNumber(ticks * track->time_base.num / track->time_base.den);
    }

    QString firstValue(std::initializer_list<const char *> keys) const
    {
        // The order of the keys is their priority: an empty value counts as missing, and the next
        // key is tried.
        for (const char *key : keys) {
            if (const QString value = file->value(key); !value.isEmpty())
                return value;
        }
        return {};
    }
};

// libavformat uses the same names for most Ogg and WMA tags.
Song taggedSong(SoundContainer &container, quint16 type)
{
    // The caller must have checked that there is a track.
    const AVCodecParameters &sound = *container.track->codecpar;
    // Bits become kilobits, rounded to the nearest: 127,600 gives 127.6 + 0.5 = 128.1, so 128.
    const quint32 bitRate = wholeNumber(double(sound.bit_rate) / 1000 + 0.5);
    const auto sampleRate = quint32(sound.sample_rate);
    Song song{{type, 0, bitRate, sampleRate, container.channels()}};
    song.setSeconds(wholeNumber(container.file->duration()));
    // The length is already set from the container, so this stops at enough sound and the partial
    // count is ignored.
    container.readPackets(song, false);

    mp3TagsData &tags = song.tags;
    tags.title = container.firstValue({"title"});
    tags.artist = container.firstValue({"artist", "album_artist"});
    tags.albumArtist = container.firstValue({"album_artist"});
    tags.album = container.firstValue({"album"});
    tags.genre = container.firstValue({"genre"});
    tags.encoder = container.firstValue({"encoded_by"});
    tags.composer = container.firstValue({"composer"});
    tags.comment = container.firstValue({"comment"});
    tags.lyrics = container.firstValue({"lyrics-eng", "lyrics", "WM/Lyrics"});
    tags.track = tagNumber(container.firstValue({"track"}));
    tags.trackCount = tagNumber(container.firstValue({"totaltracks", "tracktotal"}));
    tags.year = tagYear(container.firstValue({"WM/Year", "date"}));
    tags.cover = container.file->cover();
    if (type == MediaType::Wma && tags.comment.isEmpty()) {
        // The descriptor is null for a codec ID that libavcodec doesn't know. The comment then
        // stays empty.
        if (const AVCodecDescriptor *codec = ffmpeg().avcodec_descriptor_get(sound.codec_id))
            tags.comment = QString::fromUtf8(codec->long_name);
    }
    if (tags.hasTexts()) {
        tags.duration = song.info.tmmiSortValue1;
        tags.bitRate = bitRate;
        tags.sampleRate = sampleRate;
        tags.setChannels(container.channels());
    }
    return song;
}
}

std::optional<Song> miGetOGGInfo(SongFile &file)
{
    // Browsers record Matroska files with an Ogg suffix.
    SoundContainer container(file.path(), "ogg,matroska");
    return container.hasLength() ? std::optional(taggedSong(container, MediaType::OggVorbis)) : std::nullopt;
}

std::optional<Song> miGetWMAInfo(SongFile &file)
{
    SoundContainer container(file.path(), "asf");
    return container.hasLength() ? std::optional(taggedSong(container, MediaType::Wma)) : std::nullopt;
}

std::optional<Song> miGetAMRInfo(SongFile &file)
{
    SoundContainer container(file.path(), "amr,mov"); // phones record MPEG-4 files with an AMR suffix
    // Only the track is checked, not the stated duration, because the packets give the length.
    if (!container.track)
        return {};
    Song song{{.tmmiType = MediaType::Amr, .tmmiValue1 = 1}};
    song.setSeconds(container.readPackets(song, true));
    // Zero counted seconds means that this is not accepted as a song.
    return song.seconds ? std::optional(song) : std::nullopt;
}

std::optional<Song> aacGetRawStreamInfo(SongFile &file)
{
    SoundContainer container(file.path(), "aac");
    // Zero channels also covers a missing track, which readPackets could not handle. Unlike AMR, a
    // length of zero is accepted.
    if (container.channels() == 0)
        return {};
    Song song{{.tmmiType = MediaType::Aac, .tmmiValue1 = container.channels()}};
    song.setSeconds(container.readPackets(song, true));
    return song;
}
