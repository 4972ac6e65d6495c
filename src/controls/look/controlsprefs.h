#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<QString> colorScheme{"interfaceStyleName"};
inline const Pref<int> colorSchemeNumber{"interfaceStyle", 1}; // older setting for the color scheme
inline const Pref<bool> useSystemAppearance{"useSystemAppearance", false};
inline const Pref<bool> iconViewShadows{"IconViewShadows", true};
inline const Pref<bool> playSound{"playSound", false}; // when a long task has finished
}
