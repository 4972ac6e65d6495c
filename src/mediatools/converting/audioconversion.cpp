#include "mediatools/converting/audioconversion.h"

#include "core/base/bytes.h"
#include "mediatools/converting/converting.texts.h"
#include "mediatools/converting/sourcetracks.h"
#include "metadata/client/ffmpegconnector.h"
#include "platform/system/childprocess.h"

const ConversionChoices &audioFormats()
{
    static const ConversionChoices all = {{"MP3", "mp3"}, {"M4A", "m4a"}, {"Apple Lossless (M4A)", "m4a"},
        {"AIFF", "aiff"}, {"WAV", "wav"}, {"FLAC", "flac"}, {"Ogg", "ogg"}, {"CAF", "caf"}};
    return all;
}

const ConversionChoices &sampleRates()
{
    static const ConversionChoices all = {{Text::AsItIs()}, {"8 kHz", "8000"}, {"11.025 kHz", "11025"},
        {"12 kHz", "12000"}, {"16 kHz", "16000"}, {"22.05 kHz", "22050"}, {"24 kHz", "24000"},
        {"32 kHz", "32000"}, {"44.1 kHz", "44100"}, {"48 kHz", "48000"}, {"64 kHz", "64000"},
        {"88.2 kHz", "88200"}, {"96 kHz", "96000"}};
    return all;
}

// In Ogg files, the tags belong to the audio track.
static QStringList carriedTags(const QString &source)
{
    QStringList arguments = {"-map_metadata", "0"};
    if (source.endsWith(".ogg", Qt::CaseInsensitive))
        arguments += {"-map_metadata", "0:s:a:0"};
    return arguments;
}

// By default, ffmpeg writes 16 bits per sample to WAV, AIFF and CAF, whatever the source has.
static QStringList sameDepth(int format, const QList<SourceTrack> &tracks)
{
    const auto song = std::ranges::find(tracks, SourceTrack::Audio, &SourceTrack::kind);
    if (song == tracks.end())
        return {};
    QString depth;
    if (song->codec.startsWith("pcm_f"))
        depth = song->codec.startsWith("pcm_f64") ? "f64" : "f32";
    else if (song->bits > 16)
        depth = song->bits > 24 ? "s32" : "s24";
    else
        return {};
    if (format != AudioConversion::Wav)
        return {"-c:a", "pcm_" + depth + "be"};
    return {"-c:a", "pcm_" + depth + "le", "-rf64", "auto"}; // allows files over 4 GB
}

static const SourceTrack *coverAmong(const QList<SourceTrack> &tracks)
{
    const auto cover = std::ranges::find(tracks, SourceTrack::Cover, &SourceTrack::kind);
    return cover == tracks.end() ? nullptr : &*cover;
}

// ffmpeg would write most covers as PNG, which takes several times the space of a JPEG. But only these two
// kinds are allowed in all formats.
static QStringList sameCover(const QList<SourceTrack> &tracks)
{
    const SourceTrack *cover = coverAmong(tracks);
    const bool stays = !cover || cover->codec == "mjpeg" || cover->codec == "png";
    return {"-c:v", stays ? "copy" : "png"};
}

// In an Ogg file, the cover would become a video, unless it's one of the tags. Returns tags for ffmpeg to
// read.
static QByteArray coverAsTag(const QString &source, const QList<SourceTrack> &tracks)
{
    constexpr quint32 frontCover = 3;
    const SourceTrack *cover = coverAmong(tracks);
    const QByteArray picture = cover ? pictureOf(source, *cover) : QByteArray();
    if (picture.isEmpty())
        return {};
    const QByteArray type = "image/" + (cover->codec == "mjpeg" ? "jpeg" : cover->codec.toUtf8());
    ByteWriter tag(ByteReader::BigEndian);
    tag.u32(frontCover).u32(quint32(type.size())).bytes(type).u32(0); // without a description
    tag.u32(quint32(cover->width)).u32(quint32(cover->height)).u32(0).u32(0); // colors unknown
    tag.u32(quint32(picture.size())).bytes(picture);
    return ";FFMETADATA1\nmetadata_block_picture=" + tag.result().toBase64().replace("=", "\\=") + '\n';
}

// Returns all tags and the cover as the ID3 header of an MP3, or null if there are none.
static QByteArray id3Of(const QString &source)
{
    constexpr int longestRunMs = 60'000, headSize = 10;
    const QStringList arguments = QStringList{"-v", "quiet"} + conversionSource(source)
        + QStringList{"-map", "0:a:0", "-map", "0:v?", "-c:v", "copy", "-t", "0.1", "-fflags", "+bitexact",
            "-id3v2_version", "3"}
        + carriedTags(source) + QStringList{"-f", "mp3", "-"};
    const QByteArray song =
        platform::runOffline(ffmpegConnector::sharedManager().ffmpegPath(), arguments, longestRunMs).output;
    // ffmpeg can't write the total size of the tags to a pipe, so add up the frames.
    qsizetype end = headSize;
    while (song.size() > end + headSize && song.at(end) >= 'A' && song.at(end) <= 'Z')
        end += headSize + ByteReader(song.sliced(end + 4), ByteReader::BigEndian).u32();
    if (!song.startsWith("ID3") || end == headSize || end > song.size())
        return {};
    const auto sevenBits = [&](int shift) { return char((end - headSize) >> shift & 0x7F); };
    return song.first(6) + sevenBits(21) + sevenBits(14) + sevenBits(7) + sevenBits(0)
        + song.sliced(headSize, end - headSize);
}

ConversionOrder audioArguments(const AudioConversion &wanted, const QString &source)
{
    using Format = AudioConversion::Format;
    QStringList arguments = conversionSource(source);
    const int format = wanted.fileFormatWanted;
    const QList<SourceTrack> tracks = tracksOf(source);
    const QByteArray cover = format == Format::Ogg ? coverAsTag(source, tracks) : QByteArray();
    if (!cover.isNull())
        arguments += {"-nostdin", "-f", "ffmetadata", "-i", "/dev/stdin"};
    if (format == Format::Alac)
        arguments += {"-acodec", "alac"};
    if (format == Format::Ogg)
        arguments << "-vn";
    else if (format != Format::Wav && format != Format::Caf)
        arguments += sameCover(tracks);
    if (format == Format::Aiff)
        arguments += {"-write_id3v2", "1"}; // otherwise, only the title is kept
    if (format == Format::Aiff || format == Format::Wav || format == Format::Caf)
        arguments += sameDepth(format, tracks);
    addChoice(arguments, "-ac", audioChannels(), wanted.audioChannelWanted);
    addChoice(arguments, "-b:a", audioBitrates(), wanted.audioBitrateWanted);
    if (wanted.audioBitrateVBR)
        arguments += {"-q:a", "0"};
    if (wanted.audioSampleRateWanted)
        arguments << "-ar" << QString::number(wanted.audioSampleRateWanted);
    arguments << (wanted.copyMetadata ? carriedTags(source) : QStringList{"-map_metadata", "-1"});
    if (!cover.isNull())
        arguments += {"-map_metadata", "1"};
    QStringList leftOut;
    if (const SourceTrack *lost = coverAmong(tracks); lost && format == Format::Caf)
        leftOut << Text::CoverAs(lost->name());
    const bool needsId3 = format == Format::Wav && wanted.copyMetadata;
    return {.sources = {source},
        .arguments = arguments << "-stats",
        .input = cover,
        .id3 = needsId3 ? id3Of(source) : QByteArray(),
        .leftOut = leftOut};
}
