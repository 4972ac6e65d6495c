#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<bool> showFoldersInCatalogs{"shwFldersInCats", true}; // shows them in the library
// Remembers values that people type and suggests them.
inline const Pref<bool> remembersTypedValues{"inspUseXMPTaggerCache", true};
inline const Pref<bool> inspectorIconOnlyInLists{"inspShowIconOnlyInLists", false};
inline const Pref<bool> marksFaces{"inspShowFaces", false}; // marks faces in previews
}
