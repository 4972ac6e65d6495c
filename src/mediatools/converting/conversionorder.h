#pragma once

#include <QByteArray>
#include <QStringList>

// Instructions for ffmpeg to convert a file.
struct ConversionOrder {
    QStringList sources; // the file to convert, and perhaps one with the new sound
    QStringList arguments; // without the path of the result, which comes last
    QByteArray input = {}; // written to ffmpeg's standard input
    QByteArray id3 = {}; // for WAV files, because ffmpeg can't write some tags and the cover there
    QStringList leftOut = {}; // descriptions of tracks that the new format can't hold
};
