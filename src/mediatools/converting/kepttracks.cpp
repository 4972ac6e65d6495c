#include "mediatools/converting/kepttracks.h"

#include "mediatools/converting/converting.texts.h"

#include <QMap>
#include <QRegularExpression>

namespace {
constexpr const char *any = ".*", *none = "-";

// The tracks that a format can hold: for each kind, a pattern of ffmpeg's codec names or, for data tracks, of
// their tags.
struct Container {
    const char *codecs[SourceTrack::Data + 1];
    const char *text; // other text subtitles are converted to this codec
};

const Container containers[] = {
    {{any, "aac|ac3|eac3|dts|alac|mp2|mp3|amr_.*|adpcm_ima_qt|pcm_(?!bluray|dvd).*", "mov_text", none, none,
         "gpmd"},
        "mov_text"},
    {{any, "aac|ac3|eac3|dts|alac|mp2|mp3|opus|vorbis|flac|truehd", "mov_text", "png|mjpeg", none, "gpmd"},
        "mov_text"},
    {{any, "(?!pcm_bluray|pcm_dvd|aac_latm).+", "subrip|ass|ssa|webvtt|text|(hdmv_pgs|dvd|dvb)_subtitle",
         none, any, none},
        "ass"},
    {{any, "aac|ac3|eac3|dts|mp2|mp3|vorbis|wma.*|adpcm_ms|adpcm_ima_wav|pcm_(u8|alaw|mulaw|[sf]\\d+le)",
         "xsub", none, none, none},
        nullptr},
};

bool isAmong(const QString &codec, const char *pattern)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(codec).hasMatch();
}

// Returns null if the track doesn't fit, or an empty text if it gets the codec that people chose.
QString codecFor(const SourceTrack &track, const MovieConversion &wanted)
{
    const Container &container = containers[wanted.fileFormatWanted];
    const bool isEncoded =
        track.kind == SourceTrack::Audio && wanted.audioFormatWanted != MovieConversion::SameAudio;
    const QString &codec = track.kind == SourceTrack::Data ? track.tag : track.codec;
    const bool isFromDisc = track.kind == SourceTrack::Audio && isAmong(codec, "pcm_bluray|pcm_dvd");
    if (isFromDisc && !isEncoded && isAmong("pcm_s24le", container.codecs[track.kind]))
        return "pcm_s24le"; // the same samples in the usual byte order
    if (isEncoded || isAmong(codec, container.codecs[track.kind]))
        return track.kind <= SourceTrack::Audio ? "" : "copy";
    const bool isText =
        track.kind == SourceTrack::Subtitles && isAmong(codec, "subrip|ass|ssa|webvtt|text|mov_text");
    return isText ? container.text : QString();
}

// True if people won't miss the track: ffmpeg writes new chapters and time codes, some cameras add data for
// their own use, and broadcasts contain unnamed data. exiftool copies the cover of an MP4, which has no file
// name, to a MOV.
bool isNoLoss(const SourceTrack &track, const MovieConversion &wanted)
{
    if (track.kind == SourceTrack::Cover)
        return wanted.fileFormatWanted == MovieConversion::Mov && !track.texts.contains("filename");
    return track.kind == SourceTrack::Data && track.codec != "klv"
        && !isAmong(track.tag, "(?!text|tmcd|mebx|fdsc)[a-z]{4}");
}

// In a MOV, languages are numbers, and ffmpeg knows those by one code each. With any other code, such as the
// "fre" of Matroska, the track would have no language.
QString languageFor(const SourceTrack &track, const MovieConversion &wanted)
{
    static const QHash<QString, QString> codes = {{"bod", "tib"}, {"cym", "wel"}, {"cze", "ces"},
        {"deu", "ger"}, {"ell", "gre"}, {"eus", "baq"}, {"fas", "per"}, {"fre", "fra"}, {"hrv", "hr "},
        {"hye", "arm"}, {"isl", "ice"}, {"kat", "geo"}, {"mkd", "mac"}, {"msa", "may"}, {"mya", "bur"},
        {"nld", "dut"}, {"nno", "nor"}, {"nob", "nor"}, {"rum", "ron"}, {"slo", "slk"}, {"sqi", "alb"},
        {"srp", "sr "}, {"swe", "sve"}, {"zho", "chi"}};
    const QString code = track.texts.value("language");
    return wanted.fileFormatWanted == MovieConversion::Mov ? codes.value(code, code) : code;
}

// Returns the arguments that make `source` the track at index `place`. ffmpeg copies languages and titles
// only along with all other metadata, so they are set here.
QStringList mapping(const QString &source, int place, const SourceTrack &track, const QString &codec,
    const MovieConversion &wanted)
{
    const QString which = QString::number(place), metadata = "-metadata:s:" + which;
    QStringList arguments = {"-map", source};
    if (!codec.isEmpty())
        arguments << "-c:" + which << codec;
    if (const QString language = languageFor(track, wanted); !language.isEmpty())
        arguments << metadata << "language=" + language;
    for (const char *key : {"title", "filename", "mimetype", "timecode"}) {
        if (const QString text = track.texts.value(key); !text.isEmpty())
            arguments << metadata << key + ('=' + text);
    }
    const QString title = track.texts.value("title");
    if (!title.isEmpty() && wanted.fileFormatWanted <= MovieConversion::Mp4)
        arguments << metadata << "handler_name=" + title; // MOV and MP4 players read the title from here
    return arguments;
}

QStringList described(const QMap<SourceTrack::Kind, QStringList> &tracks)
{
    const QMap<SourceTrack::Kind, TextID> titles = {{SourceTrack::Audio, Text::SoundAs},
        {SourceTrack::Subtitles, Text::SubtitlesAs}, {SourceTrack::Cover, Text::CoverAs},
        {SourceTrack::Attachment, Text::AttachedFilesAs}, {SourceTrack::Data, Text::DataAs}};
    QStringList lines;
    for (auto kind = tracks.begin(); kind != tracks.end(); ++kind)
        lines << titles.value(kind.key())(kind.value().join(", "));
    return lines;
}
}

ConversionOrder keptTracks(
    const MovieConversion &wanted, const QList<SourceTrack> &tracks, const QString &picture)
{
    const auto isAudio = [](const SourceTrack &track) { return track.kind == SourceTrack::Audio; };
    const bool replacesAudio = wanted.audioFormatWanted == MovieConversion::OtherAudio;
    const bool anyAudioFits = std::ranges::any_of(tracks,
        [&](const SourceTrack &track) { return isAudio(track) && !codecFor(track, wanted).isNull(); });
    QStringList arguments;
    QMap<SourceTrack::Kind, QStringList> leftOut;
    int place = 0;
    bool isUsual = picture.isNull(); // one video and one audio track, which ffmpeg selects by default
    for (const SourceTrack &track : tracks) {
        if (track.kind == SourceTrack::Video && place
            && wanted.videoCodecWanted != MovieConversion::SameVideo) {
            isUsual = false; // only the largest video track is encoded
            continue;
        }
        if (replacesAudio && track.kind != SourceTrack::Video) {
            if (!isAudio(track) && !isNoLoss(track, wanted))
                leftOut[track.kind] << track.name();
            continue;
        }
        QString codec = codecFor(track, wanted);
        if (isAudio(track) && !anyAudioFits)
            codec = ""; // makes ffmpeg fail instead of writing a silent video
        if (codec.isNull()) {
            if (!isNoLoss(track, wanted))
                leftOut[track.kind] << track.name();
            continue;
        }
        isUsual = isUsual && place == track.kind && codec.isEmpty()
            && languageFor(track, wanted) == track.texts.value("language");
        const bool isFiltered = place == 0 && !picture.isNull();
        const QString from = isFiltered ? picture : "0:" + QString::number(track.number);
        arguments << mapping(from, place++, track, codec, wanted);
    }
    // Otherwise, ffmpeg would turn on the first subtitles by default.
    arguments += {"-disposition:0", "default"};
    if (replacesAudio) { // a cover or subtitles among the tracks would count as the shortest
        isUsual = false;
        arguments += {"-map", "1:a", "-shortest"};
        if (place == 0)
            arguments += {"-map", "0:V"}; // so that ffmpeg refuses a film without a picture
    }
    return {.arguments = isUsual ? QStringList() : arguments, .leftOut = described(leftOut)};
}
