#pragma once

#include "catalog/media/mediatexts.h"

#include <span>

// What an audio format keeps about its sound; empty: not kept.
struct AudioValues {
    std::optional<quint32> bitRate;
    std::optional<quint32> sampleRate;
    std::optional<quint32> bitsPerSample;
    std::optional<quint32> channels;
};

// One media type and what it can say about itself. A new kind of media is a new row in one of the tables.
struct MediaFormat {
    quint16 type;
    QString (*text)(const tmMediaInfo &, const QString &duration) = nullptr;
    AudioValues (*audioValues)(const tmMediaInfo &) = nullptr;
    QString (*photoFormat)(const tmMediaInfo &) = nullptr;
};

std::span<const MediaFormat> audioMediaFormats();
std::span<const MediaFormat> photoMediaFormats();
std::span<const MediaFormat> documentMediaFormats();

// Movies of all types say the same.
QString miGetVideoMediaInfoString(const tmMediaInfo &info, const ItemDetails &details);

quint32 millimetresFromPoints(quint32 points);
QString groupedSizeText(quint32 width, quint32 height); // 4,000 x 3,000; null when a side is 0
