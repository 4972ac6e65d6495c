#pragma once

#include "mediatools/converting/movieconversion.h"
#include "mediatools/converting/sourcetracks.h"

// Returns ffmpeg's arguments for the tracks that the new format can hold, or none if ffmpeg would choose the
// same ones anyway. `picture` names the source of the first track; if null, the video's own picture is used.
ConversionOrder keptTracks(
    const MovieConversion &wanted, const QList<SourceTrack> &tracks, const QString &picture);
