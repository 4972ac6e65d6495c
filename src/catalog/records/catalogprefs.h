#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
// Follow other computers' changes to the database.
inline const Pref<bool> coreSync{"CoreSyncOn", false};
inline const Pref<bool> forbidChanges{"NoChangePlease", false};
inline const Pref<bool> renameRealFile{"RenameRealFile", false};
inline const Pref<bool> readColorLabels{"ReadColorLabels", false}; // reads and writes them
inline const Pref<bool> markOnline{"markOnline", false};
inline const Pref<bool> sortFoldersTogether{"sortFoldersTogether", false};
inline const Pref<bool> sortKeywords{"sortKeywords", true};
inline const Pref<int> internalMovieXMP{"catalogInternalMovieXMP", 0}; // 0 is off
}
