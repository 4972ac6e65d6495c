#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
// If an address is empty, the service is never contacted.
inline const Pref<QString> geoNamesAddress{"geoNamesAddress", "https://secure.geonames.org"};
inline const Pref<QString> geoNamesUserName{"geoNamesUserName"};
inline const Pref<QString> nominatimAddress{"nominatimAddress", "https://nominatim.openstreetmap.org"};

inline const Pref<QString> movieDatabaseAddress{"movieDatabaseAddress", "https://api.themoviedb.org"};
inline const Pref<QString> ratedFilmsAddress{"ratedFilmsAddress", "https://www.imdb.com"};
inline const Pref<QString> backblazeAddress{"backblazeAddress", "https://api.backblazeb2.com"};
// The application key itself is stored in the keyring.
inline const Pref<QString> backblazeKeyID{"B2AccountID"};

// Whether places that people give to items are added to the list of places.
inline const Pref<bool> placesAutoAdd{"placesAutoAdd", true};
}
