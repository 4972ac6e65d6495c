#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
// With {z}, {x} and {y} for the numbers of a tile; empty: the built-in map alone.
inline const Pref<QString> mapTileAddress{"mapTileAddress", "https://tile.openstreetmap.org/{z}/{x}/{y}.png"};
inline const Pref<QString> mapTileAttribution{"mapTileAttribution", "© OpenStreetMap contributors"};
}
