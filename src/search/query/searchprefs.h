#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<int> findThreads{"numFindThreads", 8};
inline const Pref<bool> logQuery{"logQuery", false};
inline const Pref<bool> ignoreDiacritics{"ignoreDiacriticals", false};
inline const Pref<double> panoramaFactor{"findPanoramaFactor", 2}; // the smallest ratio of width to height
}
