#include "mediatools/converting/kepttracks.h"

#include "mediatools/converting/converting.texts.h"

#include <QMap>
#include <QRegularExpression>

namespace {
constexpr const char *any = ".*", *none = "-";

// What a format can hold of each kind of track, as patterns for ffmpeg's names of codecs, and for data those
// of its tags.
struct Container {
    const char *codecs[SourceTrack::Data + 1];
    const char *text; // the codec to which other subtitles of text are converted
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

// Null: the track does not fit. Empty: it gets the codec that people chose.
QString codecFor(const SourceTrack &track, const MovieConversion &wanted)
{
    const Container &container = containers[wanted.fileFormatWanted];
    const bool isEncoded =
        track.kind == SourceTrack::Audio && wanted.audioFormatWanted != MovieConversion::SameAudio;
    const QString &codec = track.kind == SourceTrack::Data ? track.tag : track.codec;
    const bool isFromDisc = track.kind == SourceTrack::Audio && isAmong(codec, "pcm_bluray|pcm_dvd");
    if (isFromDisc && !isEncoded && isAmong("pcm_s24le", container.codecs[track.kind]))
        return "pcm_s24le"; // the same samples in the usual order
    if (isEncoded || isAmong(codec, container.codecs[track.kind]))
        return track.kind <= SourceTrack::Audio ? "" : "copy";
    const bool isText =
        track.kind == SourceTrack::Subtitles && isAmong(codec, "subrip|ass|ssa|webvtt|text|mov_text");
    return isText ? container.text : QString();
}

// ffmpeg writes chapters and time codes anew, some cameras note things for themselves, and broadcasts have
// data without a name. exiftool gives a MOV the cover of an MP4, which has no file name.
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

// `source` becomes the track at that place of the new film. ffmpeg copies languages and titles only with all
// other metadata.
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
        arguments << metadata << "handler_name=" + title; // players of MOV and MP4 look there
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
    const bool anyAudioFits = std::ranges::any_of(tracks,
        [&](const SourceTrack &track) { return isAudio(track) && !codecFor(track, wanted).isNull(); });
    QStringList arguments;
    QMap<SourceTrack::Kind, QStringList> leftOut;
    int place = 0;
    bool isUsual = picture.isNull(); // one picture with one sound, which ffmpeg takes by itself
    for (const SourceTrack &track : tracks) {
        if (track.kind == SourceTrack::Video && place
            && wanted.videoCodecWanted != MovieConversion::SameVideo) {
            isUsual = false; // only the largest picture is encoded
            continue;
        }
        QString codec = codecFor(track, wanted);
        if (isAudio(track) && !anyAudioFits)
            codec = ""; // so that ffmpeg refuses the film, rather than making a silent one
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
    // Otherwise ffmpeg would have the first subtitles shown to everybody.
    arguments += {"-disposition:0", "default"};
    return {.arguments = isUsual ? QStringList() : arguments, .leftOut = described(leftOut)};
}
