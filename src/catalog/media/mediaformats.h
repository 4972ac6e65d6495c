#pragma once

#include "catalog/media/mediatexts.h"

#include <span>

// The values that an audio format stores; empty if it doesn't.
struct AudioValues {
    std::optional<quint32> bitRate;
    std::optional<quint32> sampleRate;
    std::optional<quint32> bitsPerSample;
    std::optional<quint32> channels;
};

// A media type and the functions that describe it. To add a media type, add a row to one of the tables.
struct MediaFormat {
    quint16 type;
    QString (*text)(const tmMediaInfo &, const QString &duration) = nullptr;
    AudioValues (*audioValues)(const tmMediaInfo &) = nullptr;
    QString (*photoFormat)(const tmMediaInfo &) = nullptr;
};

std::span<const MediaFormat> audioMediaFormats();
std::span<const MediaFormat> photoMediaFormats();
std::span<const MediaFormat> documentMediaFormats();

// The same for all types of videos.
QString miGetVideoMediaInfoString(const tmMediaInfo &info, const ItemDetails &details);

constexpr double pointsPerMillimetre = 72 / 25.4;
quint32 millimetresFromPoints(quint32 points);
QString groupedSizeText(quint32 width, quint32 height); // "4,000 x 3,000"; null if width or height is 0
