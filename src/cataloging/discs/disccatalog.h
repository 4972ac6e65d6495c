#pragma once

#include "catalog/storage/cataloglist.h"
#include "cataloging/discs/audiocd.h"
#include "cataloging/request/settings.h"

#include <functional>

namespace DiscResult {
enum { NoDiskName = -7, NoTrackNames = -8 };
}

// The sound to keep of a track; empty when there is none.
using TrackPreview = std::function<QByteArray(quint32 track)>;

// Turns a disc into a catalogue with an item for each track, which is then to be added to the database. The
// request says where to, with which label, comment and location. Answers 0, one of DiscResult, or why there
// is no memory.
int aCDStoreNewCatalog(
    const caAudioCD &disc, const catSettingsBlock &request, const TrackPreview &preview, NewCatalog &catalog);
