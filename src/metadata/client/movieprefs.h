#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<int> movieStillPercent{"MovieStillFrame", 10, {0, 100}}; // percentage of the duration
inline const Pref<bool> ignoreVideoCoverArt{"ignoreVideoCoverArt", false};
inline const Pref<bool> readVideoProfileNames{"readVideoProfileNames", false};
inline const Pref<bool> readKynoSidecars{"readKYNO", true};
inline const Pref<bool> alwaysWriteSidecarXMP{"alwaysWriteSidecarXMP", false};
inline const Pref<bool> tryToPlayMXF{"tryToPlayMXF", true};
}
