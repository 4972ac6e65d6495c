#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
// Contains {z}, {x} and {y} for the numbers of a tile. If it's empty, only the built-in map is used.
inline const Pref<QString> mapTileAddress{"mapTileAddress", "https://tile.openstreetmap.org/{z}/{x}/{y}.png"};
inline const Pref<QString> mapTileAttribution{"mapTileAttribution", "© OpenStreetMap contributors"};
// The same for satellite pictures. They need both an address and a credit. There is no default, because no
// service is open to everyone.
inline const Pref<QString> mapSatelliteTileAddress{"mapSatelliteTileAddress"};
inline const Pref<QString> mapSatelliteTileAttribution{"mapSatelliteTileAttribution"};
}
