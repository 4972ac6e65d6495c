#pragma once

#include <QString>
#include <span>

// A kind of film, as its suffix tells it: Glintwick reads it in that way, and the catalogue keeps that type.
struct MovieFormat {
    enum Way {
        QuickTime, // with the keys, codes and rounding of QuickTime, where the file is what its name says
        Container, // with those of FFmpeg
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
// In any letter case. A name without such a suffix is taken for that of a QuickTime film.
const MovieFormat &movieFormatOf(const QString &name);
