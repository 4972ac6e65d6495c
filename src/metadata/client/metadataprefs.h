#pragma once

#include "core/preferences/pref.h"

#include <climits>

namespace Prefs {
inline const Pref<int> helperTimeOut{"crashGuardTimeout", 90}; // seconds
inline const Pref<int> thumbnailQuality{"ThumbnailQuality", 20, {1, 100}};
inline const Pref<bool> ignoreEXIFThumbnails{"ignoreEXIFTumbnails", false};
inline const Pref<bool> ignoreXMPThumbnails{"ignoreXMPThumbnails", false};
inline const Pref<int> textPreviewBytes{"numBytesForTextFiles", 256, {1, INT_MAX}};
inline const Pref<bool> entirePDFText{"catalogEntirePDFText", false};
inline const Pref<int> scanEntirePDFForXMP{"xmpScanEntirePDF", 0}; // on: 1
inline const Pref<int> sidecarOwnersCount{"supportXMPOriginalNames", 1}; // on: 1
inline const Pref<bool> ignoreCatalogSets{"IgnoreCatalogSets", false};
}
