/*
 * Offers the bitrate and channel menus, and builds ffmpeg arguments from a chosen index or a
 * source path.
 */
#include "mediatools/converting/conversionchoice.h"

#include "mediatools/converting/converting.texts.h"

const ConversionChoices &audioBitrates()
{
    // Index 3 yields 128K, so inserting or reordering entries changes what a stored index means.
    static const ConversionChoices all = {{Text::AutomaticBitRate()}, {"32 kbit/s", "32K"},
        {"64 kbit/s", "64K"}, {"128 kbit/s", "128K"}, {"192 kbit/s", "192K"}, {"256 kbit/s", "256K"}};
    return all;
}

const ConversionChoices &audioChannels()
{
    static const ConversionChoices all = {{Text::AsItIs()}, {Text::Mono(), "1"}, {Text::Stereo(), "2"}};
    return all;
}

QStringList conversionSource(const QString &path)
{
    static const char *const formatsOfOneFile = "mov,matroska,avi,flv,asf,mpeg,mpegts,mpegvideo,m4v,h264,"
                                                "hevc,mxf,dv,mp3,aac,ac3,dts,wav,w64,aiff,flac,"
                                                "caf,ogg,amr";
    // ffmpeg applies options to the next file named, so the whitelist must precede -i.
    return {"-format_whitelist", formatsOfOneFile, "-i", path};
}

void addChoice(QStringList &arguments, const char *option, const ConversionChoices &choices, int chosen)
{
    // For an index out of range, value() returns a default entry, whose null argument also adds
    // nothing.
    if (const char *argument = choices.value(chosen).argument)
        arguments << option << argument;
}
