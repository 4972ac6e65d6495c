#include "mediatools/converting/movieconversion.h"

#include "mediatools/converting/converting.texts.h"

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
    static const ConversionChoices all = {{Text::AsItIs()}, {"256 kbit/s", "256k"}, {}, {"1 Mbit/s", "1M"},
        {"2 Mbit/s", "2M"}, {"3 Mbit/s", "3M"}, {"5 Mbit/s", "5M"}, {"10 Mbit/s", "10M"}};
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

static QStringList videoEncoding(const MovieConversion &wanted)
{
    QStringList arguments;
    if (wanted.videoCodecWanted == MovieConversion::Hevc)
        arguments += {"-tag:v", "hvc1"}; // without which QuickTime does not play it
    // Only another frame rate has a use for both halves of an interlaced frame.
    const QString frames = wanted.videoFPSWanted ? "field" : "frame";
    QStringList filters = {"bwdif=mode=send_" + frames + ":parity=auto:deint=interlaced"};
    for (const char *filter : {videoSizes().value(wanted.videoSizeWanted).argument,
             frameRates().value(wanted.videoFPSWanted).argument}) {
        if (filter)
            filters << filter;
    }
    arguments << "-filter:v" << filters.join(','); // of several such options ffmpeg obeys the last alone
    if (wanted.videoCodecWanted == MovieConversion::Hevc && wanted.fileFormatWanted == MovieConversion::Avi)
        arguments += {"-strict", "-2"};
    addChoice(arguments, "-b:v", videoBitrates(), wanted.videoBitrateWanted);
    return arguments;
}

QStringList movieArguments(const MovieConversion &wanted, const QString &source)
{
    QStringList arguments = conversionSource(source);
    if (wanted.fileFormatWanted == MovieConversion::Srt)
        return arguments + QStringList{"-map", "0:s:0", "-stats"};
    const bool replacesAudio = wanted.makesFilm() && wanted.audioFormatWanted == MovieConversion::OtherAudio;
    if (replacesAudio)
        arguments << conversionSource(wanted.replacementAudioFilePath);
    if (!wanted.copyMetadata)
        arguments += {"-map_metadata", "-1"}; // else ffmpeg copies the title and the place by itself
    if (!wanted.makesFilm())
        return arguments + QStringList{"-vn", "-b:a", "192K", "-stats"};

    addChoice(arguments, "-c:v", videoCodecs(), wanted.videoCodecWanted);
    if (wanted.videoCodecWanted != MovieConversion::SameVideo)
        arguments << videoEncoding(wanted);
    if (replacesAudio) // "V" leaves out the cover, which would count as the shortest
        return arguments + QStringList{"-map", "0:V", "-map", "1:a", "-shortest", "-stats"};
    addChoice(arguments, "-c:a", movieAudioFormats(), wanted.audioFormatWanted);
    if (wanted.audioFormatWanted != MovieConversion::SameAudio) {
        addChoice(arguments, "-ac", audioChannels(), wanted.audioChannelWanted);
        addChoice(arguments, "-b:a", audioBitrates(), wanted.audioBitrateWanted);
    }
    return arguments << "-stats";
}
