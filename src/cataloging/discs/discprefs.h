#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<bool> readDiscCodes{"catAudioReadISRC", true};
inline const Pref<bool> askMusicBrainz{"catAudioQueryMusicBrainz", true};
inline const Pref<bool> loadDiscCovers{"catAudioCoverArt", true};
inline const Pref<int> discPreviews{"audioCDpreview", 0}; // a value of discPreviewLengths
inline const Pref<bool> logMusicBrainzData{"LogMusicBrainzData", false};

inline const Pref<QString> musicBrainzAddress{"musicBrainzAddress", "https://musicbrainz.org"};
inline const Pref<QString> coverArchiveAddress{"coverArtArchiveAddress", "https://coverartarchive.org"};
inline const Pref<QString> shopImageAddress{"shopImageAddress"}; // empty: no shop is asked
}

// Any other stored value means that no previews are made.
inline constexpr struct {
    int stored;
    quint32 seconds;
} discPreviewLengths[] = {{2, 5}, {3, 10}, {4, 15}, {5, 20}, {6, 30}};
