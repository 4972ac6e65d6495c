#pragma once

#include "catalog/records/itemdetails.h"

#include <QStringList>

// Names of codecs, whose codes are four characters, the first one most significant. Unknown codecs are shown
// as these characters.
QString miAVCopyAudioCodecString(quint32 codec);
QString miGetVideoCodecString(quint32 codec);
QStringList miAVKnownAudioCodecs();

// The audio tracks and subtitles of a video as shown to people; null if there are none.
QString miAVVideoChannelDisplayString(const QList<AudioTrack> &tracks, const QString &separator);
QString miAVSubtitleDisplayStringFromCatalogString(const QString &languages);
