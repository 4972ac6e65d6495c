#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/discs/audiocd.h"
#include "cataloging/request/settings.h"

#include <functional>

namespace DiscResult {
enum { NoDiskName = -7, NoTrackNames = -8 };
}

// Returns the audio preview of a track; empty if there is none.
using TrackPreview = std::function<QByteArray(quint32 track)>;

// Makes a catalog with an item for each track. The caller adds it to the database. The request has the target
// folder, label, comment and location. Returns 0, one of DiscResult, or an out-of-memory error.
int aCDStoreNewCatalog(
    const caAudioCD &disc, const catSettingsBlock &request, const TrackPreview &preview, NewCatalog &catalog);
