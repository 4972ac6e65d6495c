#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<QString> geoNamesAddress{"geoNamesAddress", "https://secure.geonames.org"};
inline const Pref<QString> geoNamesUserName{"geoNamesUserName"};
}
