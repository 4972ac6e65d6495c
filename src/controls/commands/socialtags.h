#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<QString> mastodonAddress{"MastodonBaseURL"}; // ignored unless it contains "https://"
}

// Opens the pages on Pixelfed or the user's Mastodon server that show posts with a tag. They open in the
// browser. A tag without letters opens nothing.
class TavSocMedConnector {
public:
    static void searchForTagOnPixelfed(const QString &tag);
    static void searchForTagOnMastodon(const QString &tag);

    static QString pageOnPixelfed(const QString &tag); // null if there is no page
    static QString pageOnMastodon(const QString &tag);
};
