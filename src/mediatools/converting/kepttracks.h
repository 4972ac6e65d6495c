#pragma once

#include "mediatools/converting/movieconversion.h"
#include "mediatools/converting/sourcetracks.h"

// The tracks of a film that its new format can hold, as the arguments of ffmpeg that name them: none when it
// chooses the same by itself. `picture` is what it takes for the first track; null: that of the film.
ConversionOrder keptTracks(
    const MovieConversion &wanted, const QList<SourceTrack> &tracks, const QString &picture);
