#include "mediatools/converting/movieconversion.h"

#include "mediatools/converting/converting.texts.h"
#include "mediatools/converting/kepttracks.h"

const ConversionChoices &movieFormats()
{
    static const ConversionChoices all = {{"QuickTime (MOV)", "mov"}, {"MP4", "mp4"},
        {"Matroska (MKV)", "mkv"}, {"AVI", "avi"}, {Text::SubtitlesAs("SRT"), "srt"},
        {Text::SoundAs("MP3"), "mp3"}, {Text::SoundAs("M4A"), "m4a"}};
    return all;
}

const ConversionChoices &videoCodecs()
{
    static const ConversionChoices all = {
        {Text::AsItIs(), "copy"}, {"H.264", "libx264"}, {"HEVC", "libx265"}};
    return all;
}

const ConversionChoices &videoSizes()
{
    static const ConversionChoices all = {{Text::AsItIs()}, {"1920", "scale=1920:-2"},
        {"1280", "scale=1280:-2"}, {"960", "scale=960:-2"}, {"640", "scale=640:-2"}};
    return all;
}

const ConversionChoices &videoBitrates()
{
    static const ConversionChoices all = {{Text::AutomaticBitRate()}, {"256 kbit/s", "256k"}, {},
        {"1 Mbit/s", "1M"}, {"2 Mbit/s", "2M"}, {"3 Mbit/s", "3M"}, {"5 Mbit/s", "5M"}, {"10 Mbit/s", "10M"}};
    return all;
}

const ConversionChoices &frameRates()
{
    static const ConversionChoices all = {{Text::AsItIs()}, {"12", "fps=12"}, {"24", "fps=24"},
        {"29.97", "fps=30*1000/1001"}, {"30", "fps=30"}, {"48", "fps=48"}, {"50", "fps=50"}, {"60", "fps=60"},
        {"120", "fps=120"}, {"240", "fps=240"}};
    return all;
}

const ConversionChoices &movieAudioFormats()
{
    static const ConversionChoices all = {
        {Text::AsItIs(), "copy"}, {"MP3", "mp3"}, {"AAC", "aac"}, {Text::SoundOfOtherFile()}};
    return all;
}

namespace {
// By default, ffmpeg copies the title and the location.
const QStringList withoutMetadata = {"-map_metadata", "-1"};

// Converts HDR to colors that every screen can show. HDR's reference white (203 nits) stays almost white, and
// brighter areas share the remaining range.
QStringList toneMapping(const SourceTrack &picture)
{
    // zscale fails if colors are unknown or unnamed.
    const bool knowsPrimaries = QStringList{"bt709", "smpte431", "smpte432"}.contains(picture.primaries);
    const bool knowsMatrix = QStringList{"bt709", "gbr", "ictcp"}.contains(picture.matrix);
    const QString named = QString("setparams=color_trc=%1:color_primaries=%2:colorspace=%3")
                              .arg(picture.transfer, knowsPrimaries ? picture.primaries : "bt2020",
                                  knowsMatrix ? picture.matrix : "bt2020nc");
    return {named, "zscale=t=linear:npl=203", "format=gbrpf32le", "zscale=p=bt709",
        "tonemap=mobius:param=0.5:desat=0", "zscale=t=bt709:m=bt709:r=tv"};
}

bool mapsTones(const MovieConversion &wanted, const SourceTrack &picture)
{
    return wanted.videoCodecWanted == MovieConversion::H264 && picture.isHdr();
}

QStringList filtersFor(const MovieConversion &wanted, const SourceTrack &picture)
{
    // Both fields of an interlaced frame are needed only if the frame rate changes.
    const QString frames = wanted.videoFPSWanted ? "field" : "frame";
    QStringList filters = {"bwdif=mode=send_" + frames + ":parity=auto:deint=interlaced"};
    if (!wanted.videoSizeWanted && (picture.width % 2 || picture.height % 2))
        filters << "crop=trunc(iw/2)*2:trunc(ih/2)*2"; // encoders reject odd sizes
    for (const char *filter : {videoSizes().value(wanted.videoSizeWanted).argument,
             frameRates().value(wanted.videoFPSWanted).argument}) {
        if (filter)
            filters << filter;
    }
    if (mapsTones(wanted, picture))
        filters << toneMapping(picture);
    return filters;
}

// True if ffmpeg writes this combination only with a special option.
bool isExperimental(const MovieConversion &wanted, const QList<SourceTrack> &tracks)
{
    if (wanted.fileFormatWanted == MovieConversion::Avi)
        return wanted.videoCodecWanted == MovieConversion::Hevc;
    const bool copiesVideo = wanted.videoCodecWanted == MovieConversion::SameVideo;
    const bool copiesAudio = wanted.audioFormatWanted == MovieConversion::SameAudio;
    return wanted.fileFormatWanted == MovieConversion::Mp4
        && std::ranges::any_of(tracks, [&](const SourceTrack &track) {
               return (copiesVideo && track.isDolbyVision)
                   || (copiesAudio && (track.codec == "flac" || track.codec == "truehd"));
           });
}

QStringList videoOptions(
    const MovieConversion &wanted, const QList<SourceTrack> &tracks, const QString &which, int emptyInput)
{
    QStringList options;
    addChoice(options, "-c:v", videoCodecs(), wanted.videoCodecWanted);
    if (isExperimental(wanted, tracks))
        options += {"-strict", "-2"};
    const SourceTrack picture = tracks.value(0);
    if (wanted.videoCodecWanted == MovieConversion::SameVideo) {
        // MP4 and Matroska keep the two without the start codes by which AVI players find each frame.
        const bool lacksStartCodes = picture.codec == "h264" || picture.codec == "hevc";
        if (wanted.fileFormatWanted == MovieConversion::Avi && lacksStartCodes)
            options +=
                {"-tag:" + which, picture.codec.toUpper(), "-bsf:" + which, picture.codec + "_mp4toannexb"};
        return options;
    }
    // Joined, because ffmpeg uses only the last filter option.
    const QString filters = filtersFor(wanted, picture).join(',');
    if (mapsTones(wanted, picture))
        options
            << "-filter_complex"
            << QString("[0:%1]%2[picture];[%3:v]nullsink").arg(picture.number).arg(filters).arg(emptyInput);
    else
        options << "-filter:" + which << filters;
    if (wanted.videoCodecWanted == MovieConversion::Hevc)
        options += {"-tag:" + which, "hvc1"}; // QuickTime can't play it without this tag
    else if (!QStringList{"", "yuv420p", "yuvj420p"}.contains(picture.pixelFormat))
        options += {"-pix_fmt:" + which, "yuv420p"}; // hardly any player supports other H.264 formats
    addChoice(options, "-b:v", videoBitrates(), wanted.videoBitrateWanted);
    return options;
}

QStringList audioOptions(const MovieConversion &wanted)
{
    QStringList options;
    addChoice(options, "-c:a", movieAudioFormats(), wanted.audioFormatWanted);
    if (wanted.audioFormatWanted == MovieConversion::AudioToMp3
        || wanted.audioFormatWanted == MovieConversion::AudioToAac) {
        addChoice(options, "-ac", audioChannels(), wanted.audioChannelWanted);
        addChoice(options, "-b:a", audioBitrates(), wanted.audioBitrateWanted);
    }
    return options;
}

// Matroska stores covers as attached files. If the cover were mapped as a track, it would become a video with
// a single frame.
void attachCover(const QString &source, QList<SourceTrack> &tracks, ConversionOrder &order)
{
    const auto cover = std::ranges::find(tracks, SourceTrack::Cover, &SourceTrack::kind);
    if (cover == tracks.end() || (cover->codec != "png" && cover->codec != "mjpeg"))
        return;
    const QByteArray picture = pictureOf(source, *cover);
    if (picture.isEmpty())
        return;
    const bool isPng = cover->codec == "png";
    tracks.erase(cover);
    const auto attached = std::ranges::count(tracks, SourceTrack::Attachment, &SourceTrack::kind);
    const QString texts = "-metadata:s:t:" + QString::number(attached);
    order.input = picture;
    order.arguments +=
        {"-nostdin", "-attach", "/dev/stdin", texts, isPng ? "filename=cover.png" : "filename=cover.jpg",
            texts, isPng ? "mimetype=image/png" : "mimetype=image/jpeg"};
}

// AVI can't tell players to turn the picture, so a video shot upright is encoded upright.
MovieConversion withPictureUpright(MovieConversion wanted, const SourceTrack &picture)
{
    if (wanted.fileFormatWanted == MovieConversion::Avi
        && wanted.videoCodecWanted == MovieConversion::SameVideo && picture.isTurned)
        wanted.videoCodecWanted = MovieConversion::H264;
    return wanted;
}

ConversionOrder filmArguments(const MovieConversion &chosen, const QString &source)
{
    QList<SourceTrack> tracks = tracksOf(source);
    const SourceTrack picture = tracks.value(0);
    const MovieConversion wanted = withPictureUpright(chosen, picture);
    const bool replacesAudio = wanted.audioFormatWanted == MovieConversion::OtherAudio;
    ConversionOrder order = {{source}, conversionSource(source)};
    if (replacesAudio) {
        order.sources << wanted.replacementAudioFilePath;
        order.arguments << conversionSource(wanted.replacementAudioFilePath);
    }
    const QString mapped = mapsTones(wanted, picture) ? "[picture]" : QString();
    // A second input is needed, because ffmpeg labels the output of single-input filters as HDR or Dolby
    // Vision if the source is.
    if (!mapped.isNull())
        order.arguments += {"-f", "lavfi", "-i", "nullsrc=s=16x16:d=1"};
    if (!wanted.copyMetadata)
        order.arguments += withoutMetadata;
    else if (wanted.fileFormatWanted == MovieConversion::Mkv)
        // Includes the capture date, which exiftool can't write to MKV.
        order.arguments += {"-map_metadata", "0"};

    if (wanted.fileFormatWanted == MovieConversion::Mkv && !replacesAudio)
        attachCover(source, tracks, order);
    const ConversionOrder kept = keptTracks(wanted, tracks, mapped);
    const QString which = kept.arguments.isEmpty() ? "v" : "v:0"; // with "v:0", a cover is copied unchanged
    order.arguments += videoOptions(wanted, tracks, which, 1 + replacesAudio) + audioOptions(wanted)
        + kept.arguments + QStringList{"-stats"};
    order.leftOut = kept.leftOut;
    return order;
}
}

ConversionOrder movieArguments(const MovieConversion &wanted, const QString &source)
{
    if (wanted.makesFilm())
        return filmArguments(wanted, source);
    QStringList arguments = conversionSource(source);
    if (wanted.fileFormatWanted == MovieConversion::Srt)
        return {{source}, arguments + QStringList{"-map", "0:s:0", "-stats"}};
    if (!wanted.copyMetadata)
        arguments += withoutMetadata;
    return {{source}, arguments + QStringList{"-vn", "-b:a", "192K", "-stats"}};
}
