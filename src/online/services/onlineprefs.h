#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
// Without an address the service is never asked.
inline const Pref<QString> geoNamesAddress{"geoNamesAddress", "https://secure.geonames.org"};
inline const Pref<QString> geoNamesUserName{"geoNamesUserName"};
inline const Pref<QString> nominatimAddress{"nominatimAddress", "https://nominatim.openstreetmap.org"};

inline const Pref<QString> movieDatabaseAddress{"movieDatabaseAddress", "https://api.themoviedb.org"};
inline const Pref<QString> ratedFilmsAddress{"ratedFilmsAddress", "https://www.imdb.com"};
inline const Pref<QString> backblazeAddress{"backblazeAddress", "https://api.backblazeb2.com"};
inline const Pref<QString> backblazeKeyID{"B2AccountID"}; // the application key itself lies in the keyring

// Whether the places that people give to items join the list of places.
inline const Pref<bool> placesAutoAdd{"placesAutoAdd", true};
}
