#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<QString> colorScheme{"interfaceStyleName"};
inline const Pref<int> colorSchemeNumber{"interfaceStyle", 1}; // the older form of the choice
inline const Pref<bool> useSystemAppearance{"useSystemAppearance", false};
inline const Pref<bool> iconViewShadows{"IconViewShadows", true};
inline const Pref<bool> playSound{"playSound", false}; // when long work has ended
}
