#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<bool> coreSync{"CoreSyncOn", false}; // follow what other computers do to the database
inline const Pref<bool> forbidChanges{"NoChangePlease", false};
inline const Pref<bool> renameRealFile{"RenameRealFile", false};
inline const Pref<bool> readColorLabels{"ReadColorLabels", false}; // and write them
inline const Pref<bool> markOnline{"markOnline", false};
inline const Pref<bool> sortFoldersTogether{"sortFoldersTogether", false};
inline const Pref<bool> sortKeywords{"sortKeywords", true};
inline const Pref<int> internalMovieXMP{"catalogInternalMovieXMP", 0}; // off: 0
}
