#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<bool> showGlobalMenuBar{"showGlobalMenuBar", true}; // Skelmar runs now and starts at login
}
