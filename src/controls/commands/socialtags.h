#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<QString> mastodonAddress{"MastodonBaseURL"}; // counts only with "https://" in it
}

// The pages that show what others have tagged alike, on Pixelfed and on people's own Mastodon server. They
// open in the browser; a tag without a letter opens nothing.
class TavSocMedConnector {
public:
    static void searchForTagOnPixelfed(const QString &tag);
    static void searchForTagOnMastodon(const QString &tag);

    static QString pageOnPixelfed(const QString &tag); // null: none
    static QString pageOnMastodon(const QString &tag);
};
