#pragma once

#include "catalog/records/itemdetails.h"

#include <QStringList>

// Names of codecs, given as numbers whose first character is the most significant. A codec without a name
// of its own shows its four characters.
QString miAVCopyAudioCodecString(quint32 codec);
QString miGetVideoCodecString(quint32 codec);
QStringList miAVKnownAudioCodecs();

// The tracks and subtitles of a movie as people read them; null when there are none.
QString miAVVideoChannelDisplayString(const QList<AudioTrack> &tracks, const QString &separator);
QString miAVSubtitleDisplayStringFromCatalogString(const QString &languages);
