#pragma once

#include <QString>
#include <span>

// A video format, selected by the file's suffix. It tells how Glintwick reads the file and which type the
// catalog stores.
struct MovieFormat {
    enum Way {
        QuickTime, // with QuickTime's keys, codec codes and rounding, unless the content is in another format
        Container, // with FFmpeg's
        Red,
        BlackmagicRaw,
        ExifTool,
    };

    const char *suffix;
    Way way;
    quint16 type; // MediaType
    const char *logLabel = "Video Metadata:";
};

std::span<const MovieFormat> allMovieFormats();
// Ignores case. A name with any other suffix counts as a QuickTime video.
const MovieFormat &movieFormatOf(const QString &name);
