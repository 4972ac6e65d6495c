/*
 * Turns codec codes, audio tracks and subtitle languages into the text that people see. Audio and
 * video codecs have separate tables but share one lookup, which falls back to the characters of
 * the code. The text of a track combines the codec name with channels, sample rate and language,
 * and a video's tracks are joined with the caller's separator. Unknown languages are recognized in
 * one place for both tracks and subtitles.
 */
#include "catalog/media/codecnames.h"

#include "core/base/format.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"
#include "core/values/conversions.h"

#include <QtEndian>
#include <span>

namespace {
// The fifth byte of the code has room for the end of the string literal; the lookup compares only
// the first four.
struct CodecName {
    char codec[5]; // some contain a zero byte
    const char *name;
};

// The comparison is exact, including case and padding, so a codec needs a row for each way its
// code is written, such as "ac3" with a zero byte and with a space.
constexpr CodecName audioCodecs[] = {
    {".mp2", "MP2"},
    {"mp2\0", "MP2"},
    {"mp2,", "MP2"},
    {".mp3", "MP3"},
    {"mp3\0", "MP3"},
    {"mp3 ", "MP3"},
    {"aac\0", "AAC"},
    {"aac ", "AAC"},
    {"ac-3", "AC-3"},
    {"ac3\0", "AC-3"},
    {"ac3 ", "AC-3"},
    {"eac3", "AC-3"},
    {"dts ", "DTS"},
    {"flac", "FLAC"},
    {"ima4", "IMA.4:1"},
    {"lpcm", "LPCM"},
    {"mpga", "MPGA"},
    {"paac", "Protected AAC"},
    {"pcm_", "PCM"},
    {"true", "TrueHD"},
    {"vorb", "VORBIS"},
    {"wmav", "WMAV"},
};

constexpr CodecName videoCodecs[] = {
    {"av1 ", "AOMedia Video 1 (AV1)"},
    {"vp8 ", "On2 Technologies VP8"},
    {"gif ", "GIF"},
    {"png ", "PNG"},
    {"SVQ1", "Sorenson Video 1 (SVQ1)"},
    {"SVQ3", "Sorensen Video 3 SVQ3"},
    {"dmb1", "Motion - JPEG (dmb1)"},
    {"jpeg", "Photo - JPEG"},
    {"avc1", "H.264"},
    {"h264", "H.264"},
    {"MPG4", "H.264"},
    {"hvc1", "HEVC (H.265)"},
    {"h265", "HEVC (H.265)"},
    {"hevc", "HEVC (H.265)"},
    {"hev1", "HEVC ('hev1')"},
    {"wmv1", "WMV (v1)"},
    {"wmv2", "WMV (v2)"},
    {"wmv3", "WMV (v3)"},
    {"rpza", "QuickTime Video (1991)"},
    {"icod", "Apple Intermediate HDV (icod)"},
    {"ap4h", "Apple ProRes 4444 (ap4h)"},
    {"apch", "Apple ProRes 422 High Quality (apch)"},
    {"apcn", "Apple ProRes 422 Standard Definition (apcn)"},
    {"apcs", "Apple ProRes 422 LT (apcs)"},
    {"drmi", "Apple DRM Protected Video"},
    {"dvcp", "DVC (PAL)"},
    {"mp1v", "MPEG-1 Video (mp1v)"},
    {"mp4v", "MPEG-4 Video (mp4v)"},
};

QString codecName(quint32 codec, std::span<const CodecName> names)
{
    for (const CodecName &row : names) {
        // Reads the characters with the first one most significant on any processor: "aac "
        // becomes 0x61616320.
        if (qFromBigEndian<quint32>(row.codec) == codec)
            return QString::fromLatin1(row.name);
    }
    // Puts the first character first in memory again, the reverse of the comparison above.
    return PMRStringMakeOSTypeString(qToBigEndian(codec));
}

QString channelsText(quint32 channels)
{
    // Six and eight channels are taken to be the usual surround layouts; other numbers are shown
    // plainly, such as "4ch".
    switch (channels) {
    case 1:
        return QStringLiteral("mono");
    case 2:
        return QStringLiteral("stereo");
    case 6:
        return QStringLiteral("5.1");
    case 8:
        return QStringLiteral("7.1");
    default:
        return formatText("%ich", {channels});
    }
}

// "und" is the ISO 639 code for an undetermined language.
bool isUnknownLanguage(const QString &language)
{
    return language.compare(QLatin1String("unk"), Qt::CaseInsensitive) == 0
        || language.compare(QLatin1String("und"), Qt::CaseInsensitive) == 0;
}

QString trackText(const AudioTrack &track)
{
    const QString text = formatText("%@, %@, %@ Hz",
        {miAVCopyAudioCodecString(track.codec), channelsText(track.channels),
            PMRStringMakeGroupedNumberString(track.sampleRate)});
    // first() must not get more than the size, so shorter codes are taken whole and longer ones
    // are cut to three characters.
    const QString language =
        QString::fromLatin1(track.language.first(qMin<qsizetype>(3, track.language.size())));
    // An AAC track with two channels in "eng" starts with "AAC, stereo" and ends with "(eng)"; for
    // "und", the parentheses are left out.
    return language.isEmpty() || isUnknownLanguage(language) ? text : formatText("%@ (%@)", {text, language});
}
}

QString miAVCopyAudioCodecString(quint32 codec)
{
    return codecName(codec, audioCodecs);
}

QString miGetVideoCodecString(quint32 codec)
{
    return codecName(codec, videoCodecs);
}

QStringList miAVKnownAudioCodecs()
{
    // Each of these is also a name in audioCodecs, so renaming one there means changing it here
    // too.
    return {"AAC", "AC-3", "TrueHD", "MP3", "MP2"};
}

QString miAVVideoChannelDisplayString(const QList<AudioTrack> &tracks, const QString &separator)
{
    QStringList texts;
    for (const AudioTrack &track : tracks)
        texts.append(trackText(track));
    return texts.isEmpty() ? QString() : texts.join(separator);
}

QString miAVSubtitleDisplayStringFromCatalogString(const QString &languages)
{
    const QStringList lines = componentLines(languages);
    if (lines.isEmpty())
        return {};
    // A single unknown language is shown as just the number. Among several, it stays in the list,
    // as in "2 (eng, und)".
    if (lines.size() == 1 && isUnknownLanguage(lines.first()))
        return QStringLiteral("1");
    return formatText("%i (%@)", {lines.size(), lines.join(QStringLiteral(", "))});
}
