#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<bool> showFoldersInCatalogs{"shwFldersInCats", true}; // in the library
inline const Pref<bool> remembersTypedValues{"inspUseXMPTaggerCache", true}; // and suggests them
inline const Pref<bool> inspectorIconOnlyInLists{"inspShowIconOnlyInLists", false};
inline const Pref<bool> marksFaces{"inspShowFaces", false}; // in previews
}
