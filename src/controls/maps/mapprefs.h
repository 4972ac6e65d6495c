#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
// With {z}, {x} and {y} for the numbers of a tile; empty: the built-in map alone.
inline const Pref<QString> mapTileAddress{"mapTileAddress", "https://tile.openstreetmap.org/{z}/{x}/{y}.png"};
inline const Pref<QString> mapTileAttribution{"mapTileAttribution", "© OpenStreetMap contributors"};
// The same for satellite pictures. Both are needed; there is no service that everybody may use.
inline const Pref<QString> mapSatelliteTileAddress{"mapSatelliteTileAddress"};
inline const Pref<QString> mapSatelliteTileAttribution{"mapSatelliteTileAttribution"};
}
