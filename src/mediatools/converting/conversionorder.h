#pragma once

#include <QByteArray>
#include <QStringList>

// What ffmpeg is to do with a file.
struct ConversionOrder {
    QStringList arguments; // up to the path of the result
    QByteArray input = {}; // what its standard input holds
    QByteArray id3 = {}; // for a WAV, in which ffmpeg has no place for some tags and the cover
    QStringList leftOut = {}; // what the new format can't hold, as people read it
};
