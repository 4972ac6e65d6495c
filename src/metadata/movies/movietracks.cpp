/*
 * Turns FFmpeg's description of an opened video into the values that catalogs store about its
 * tracks. readMovieTracks() goes through the streams once and gets codec codes from the pair of
 * functions its caller passes: containerCodes translates FFmpeg's codec ids, while quickTimeCodes
 * also uses the four-character codes found in the file. Both end with FFmpeg's codec name if
 * nothing better is known. The bit rate of the video is the one its stream states, or else what
 * remains of the file's total.
 */
#include "metadata/movies/movietracks.h"

#include <QtEndian>

namespace {
// How MPEG-1 marks a variable bit rate; FFmpeg mistakes it for a real one.
constexpr qint64 variableBitRate = 0x3FFFF * 400;

struct CodecOfId {
    AVCodecID id;
    const char *code;
};

// Returns 0 if the codec isn't in the table.
quint32 codeIn(std::initializer_list<CodecOfId> table, const AVCodecParameters &codec)
{
    for (const CodecOfId &row : table) {
        if (row.id == codec.codec_id)
            return codecCode(row.code);
    }
    return 0;
}

// Returns the code in the sample description, if the format has one of four characters.
quint32 describedCode(const AVCodecParameters &codec)
{
    // FFmpeg keeps the first character in the lowest byte and the fourth in the highest. Below
    // 0x20 the highest byte can't be a printable character, so plain format numbers such as 0x55
    // are ruled out. Swapping turns "avc1" from 0x31637661 into 0x61766331, with the first
    // character on top.
    constexpr quint32 firstOfFour = 0x20000000;
    return codec.codec_tag >= firstOfFour ? qbswap(codec.codec_tag) : 0;
}

quint32 codeOfName(const AVCodecParameters &codec)
{
    // For an unknown codec FFmpeg's name would just be "none", so the code from the file is the
    // only hint left.
    return codec.codec_id == AV_CODEC_ID_NONE ? describedCode(codec)
                                              : codecCode(ffmpeg().avcodec_get_name(codec.codec_id));
}

quint32 containerVideoCode(const AVCodecParameters &codec)
{
    // Lists only codecs whose FFmpeg name would give a different code: "hevc" has to become
    // "h265", whereas "h264" is right as it is and needs no row.
    const quint32 code = codeIn(
        {{AV_CODEC_ID_MJPEG, "MJPG"}, {AV_CODEC_ID_MPEG2VIDEO, "MPG2"}, {AV_CODEC_ID_MPEG1VIDEO, "MPG1"},
            {AV_CODEC_ID_HEVC, "h265"}, {AV_CODEC_ID_MPEG4, "mp4v"}, {AV_CODEC_ID_MSMPEG4V3, "DIV3"}},
        codec);
    return code ? code : codeOfName(codec);
}

quint32 containerSoundCode(const AVCodecParameters &codec)
{
    // Catalogs have always stored "mp2,", which is one of the codes shown as MP2.
    const quint32 code =
        codeIn({{AV_CODEC_ID_MP2, "mp2,"}, {AV_CODEC_ID_MP3ADU, "mp3"}, {AV_CODEC_ID_MP3ON4, "mp3"},
                   {AV_CODEC_ID_AAC_LATM, "aac"}, {AV_CODEC_ID_AC3, "ac-3"}, {AV_CODEC_ID_EAC3, "ac-3"}},
            codec);
    // Names are cut to four characters here. Without its row above, "aac_latm" would become
    // "aac_".
    return code ? code : codeOfName(codec);
}

quint32 quickTimeVideoCode(const AVCodecParameters &codec)
{
    constexpr int linesOfPal = 576;
    // The file's own code wins, so variants of one codec such as "avc1" and "avc3" stay distinct.
    if (const quint32 described = describedCode(codec))
        return described;
    // The height decides between the DV codes: 576 lines give "dvcp", other heights such as 480
    // give "dvc".
    const quint32 code = codeIn({{AV_CODEC_ID_MPEG1VIDEO, "mp1v"}, {AV_CODEC_ID_MPEG2VIDEO, "mp2v"},
                                    {AV_CODEC_ID_DVVIDEO, codec.height == linesOfPal ? "dvcp" : "dvc"}},
        codec);
    return code ? code : containerVideoCode(codec);
}

quint32 quickTimeSoundCode(const AVCodecParameters &codec)
{
    // Covers every PCM variant, such as "pcm_s16le", and comes first so that the file's own code
    // for it isn't used.
    if (QByteArrayView(ffmpeg().avcodec_get_name(codec.codec_id)).startsWith("pcm_"))
        return codecCode("lpcm");
    const quint32 code =
        codeIn({{AV_CODEC_ID_AAC, "aac"}, {AV_CODEC_ID_MP2, ".mp2"}, {AV_CODEC_ID_MP3, ".mp3"}}, codec);
    const quint32 described = describedCode(codec);
    // Unlike for video, the table goes before the file's code. "mp4a" is skipped because it covers
    // several codecs: AC-3 stored under it gets "ac-3" from containerSoundCode().
    return code ? code : described && described != codecCode("mp4a") ? described : containerSoundCode(codec);
}

QByteArray languageOf(const AVStream &track)
{
    constexpr int letters = 3;
    const QString language = dictionaryText(track.metadata, "language");
    // Anything but a three-letter code such as "eng" counts as no language.
    return language.size() == letters ? language.toLatin1() : QByteArray();
}

QString chapterList(const MediaContainer &container)
{
    QString lines;
    for (const MediaContainer::Chapter &chapter : container.chapters()) {
        // simplified() turns tabs and line breaks inside a title into spaces, so they can't be
        // mistaken for the separators added here. A chapter without a title is left out.
        if (!chapter.title.isEmpty())
            lines += QString::number(chapter.start, 'f', 2) + '\t' + chapter.title.simplified() + '\n';
    }
    return lines;
}
}

// Video comes first, then sound. Both functions have the same type, so the compiler wouldn't
// notice if they were swapped.
const CodecCodes quickTimeCodes = {quickTimeVideoCode, quickTimeSoundCode};
const CodecCodes containerCodes = {containerVideoCode, containerSoundCode};

void readMovieTracks(const Movie &movie, const CodecCodes &codes, MovieRecords &records)
{
    QList<AudioTrack> sounds;
    QByteArrayList subtitles;
    for (const AVStream *track : movie.container().tracks()) {
        const AVCodecParameters &codec = *track->codecpar;
        const QByteArray language = languageOf(*track);
        if (codec.codec_type == AVMEDIA_TYPE_AUDIO) {
            sounds.append({codes.sound(codec), language, quint32(codec.ch_layout.nb_channels),
                quint32(codec.sample_rate)});
        } else if (codec.codec_type == AVMEDIA_TYPE_SUBTITLE) {
            // The placeholder keeps one line per subtitle track even if the language is unknown.
            subtitles.append(language.isEmpty() ? "und" : language);
        }
    }
    records.details.setAudioTracks(sounds);
    records.details.setText(ItemDetail::Subtitles, QString::fromLatin1(subtitles.join('\n')));
    records.details.setText(ItemDetail::Chapters, chapterList(movie.container()));
    // Replaces all facts at once, so callers have to make their own changes to them after this
    // call. A silent video gets a default AudioTrack.
    records.facts = {
        .duration = movie.container().duration(),
        .size = movie.size(),
        .frameRate = movie.frameRate(),
        .videoCodec = codes.video(*movie.video().codecpar),
        .firstSound = sounds.value(0),
        .timeCode = movie.container().value("timecode"),
    };
}

qint64 bitRateOfFile(const Movie &movie)
{
    // If FFmpeg estimated the duration from the bit rate and that rate is only the mark for a
    // variable one, the file's rate has no real basis and is reported as unknown.
    const bool isGuessed =
        movie.container().format().duration_estimation_method == AVFMT_DURATION_FROM_BITRATE;
    return isGuessed && movie.video().codecpar->bit_rate == variableBitRate ? 0 : movie.container().bitRate();
}

qint64 bitRateOfVideo(const Movie &movie)
{
    if (const qint64 told = movie.video().codecpar->bit_rate; told > 0 && told != variableBitRate)
        return told;
    qint64 rest = bitRateOfFile(movie);
    for (const AVStream *track : movie.container().tracks()) {
        // With 10,000,000 for the file and 256,000 for its sound, 9,744,000 remain. The clamp
        // ignores negative rates and keeps the rest from dropping below 0.
        if (track != &movie.video())
            rest -= std::clamp<qint64>(track->codecpar->bit_rate, 0, rest);
    }
    return rest;
}

QString colorProfileName(const AVCodecParameters &video)
{
    static constexpr std::pair<AVColorPrimaries, const char *> names[] = {
        {AVCOL_PRI_BT709, "BT.709"},
        {AVCOL_PRI_BT470M, "BT.470 M"},
        {AVCOL_PRI_BT470BG, "BT.601 PAL"},
        {AVCOL_PRI_SMPTE170M, "BT.601 NTSC"},
        {AVCOL_PRI_SMPTE240M, "SMPTE 240M"},
        {AVCOL_PRI_FILM, "Film"},
        {AVCOL_PRI_BT2020, "BT.2020"},
        {AVCOL_PRI_SMPTE428, "XYZ"},
        {AVCOL_PRI_SMPTE431, "DCI-P3"},
        {AVCOL_PRI_SMPTE432, "Display P3"},
        {AVCOL_PRI_EBU3213, "EBU 3213"},
    };
    for (const auto &[primaries, name] : names) {
        // The numbers are primaries, transfer and matrix, so BT.2020 with PQ gives "BT.2020
        // (9-16-9)".
        if (primaries == video.color_primaries)
            return QString::asprintf("%s (%i-%i-%i)", name, primaries, video.color_trc, video.color_space);
    }
    return {};
}
