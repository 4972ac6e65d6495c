#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<int> viewTextSize{"gViewTextSize", 13, {6, 96}};
inline const Pref<bool> showFilenameSuffix{"showFilenameSuffix", true};
inline const Pref<bool> colorLabelOnName{"drawColorLabelOnName", false};
inline const Pref<bool> rememberSelection{"rememberSourceSelection", true};
inline const Pref<bool> iconViewNames{"showNameInIconView", true};
inline const Pref<bool> iconViewRatings{"showIconViewRatings", true};
inline const Pref<bool> iconViewGeotags{"showIconViewGPSGeoTags", true};
inline const Pref<bool> iconViewQuickEdit{"enableIVQuickEdit", true};
}
