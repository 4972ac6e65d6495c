/*
 * Declares the stored preferences for cataloging. Each constant ties a key to a type and a
 * default, and the numbers also have a lowest and a highest value. The first group stands on its
 * own, while the second supplies the starting values for the settings of a run. The constants are
 * inline, so the source files that include this header share one object for each preference.
 */
#pragma once

#include "core/preferences/pref.h"

#include <climits>

namespace Prefs {
inline const Pref<bool> askSettings{"catalogAskSettings", true};
inline const Pref<bool> onlyKnownSuffixes{"catalogOnlyKnownSuffixes", true};
// The key differs from the constant's name here and in many lines below. A constant can be renamed
// freely, but with another key, a saved choice would no longer be found and the default would
// apply.
inline const Pref<bool> walkAsTree{"useScanEngine9", true};
inline const Pref<bool> cdrDiskImages{"catCDRDiskImages", false};
inline const Pref<bool> noDeviceIDFile{"noDeviceIDFile", false};
inline const Pref<bool> ignoreAutoMount{"ignoreAutoMount", false};

// The settings that cataloging starts with. Each one is for the member of catSettingsBlock with the same
// name.
inline const Pref<bool> catalogPhotoMeta{"catalogPhotoMeta", true};
// The range starts at 0, which rules out negative sizes, and INT_MAX adds no limit beyond that of
// the type.
inline const Pref<int> catalogPhotoThumbSize{"catalogNewThumbPhotoSize", 640, {0, INT_MAX}};
inline const Pref<bool> catalogVideoMeta{"catalogVideoMeta", true};
inline const Pref<int> catalogVideoThumbSize{"catalogNewThumbVideoSize", 640, {0, INT_MAX}};
inline const Pref<bool> catalogAudioMeta{"catalogMusicMetaData", true};
// In seconds, from 0 to 120.
inline const Pref<int> catalogAudioPreviewSeconds{"audioPreviewDuration7", 0, {0, 120}};
inline const Pref<bool> catalogTextPreviews{"catalogTextPreviews", false};
inline const Pref<bool> catalogFonts{"catalogFonts", false};
inline const Pref<int> catalogDepth{"catalogDepth", 0, {0, INT_MAX}};
inline const Pref<bool> catalogFinderComments{"catalogComments", false};
inline const Pref<bool> catalogFileCheck{"catalogFileCheck", false};
inline const Pref<bool> catalogFinderTags{"catalogOpenMeta", false};
inline const Pref<bool> catalogDiskImages{"catalogDiskImages", false};
inline const Pref<bool> catalogZipArchives{"catalogZIP", false};
// The spelling of this key is part of the stored data and has to stay as it is.
inline const Pref<bool> catalogStuffItArchives{"catalogSuffIttt", false};
inline const Pref<bool> catalogRarArchives{"catalogRAR", false};
inline const Pref<bool> catalogTarArchives{"catalogTAR", false};
// Of the four preferences for ignoring things, this one and the next two are on by default, and
// the one for labels is off.
inline const Pref<bool> catalogIgnoreInvisibles{"catIgnoreInvisibles", true};
inline const Pref<bool> catalogIgnoreAliases{"catIgnoreAliases", true};
inline const Pref<bool> catalogIgnorePackageContents{"catIgnorePackages", true};
inline const Pref<bool> catalogIgnoreLabels{"catIgnoreLabels", false};
inline const Pref<bool> catalogDetectFileSequences{"catDetectFileSequences", false};
inline const Pref<bool> catalogVideoContactSheet{"videoMiniContactSheet", false};
inline const Pref<bool> catalogLogFileCheckPaths{"LogFileCheckPaths", false};
inline const Pref<bool> catalogJarIsZip{"JARisZIP", true};
inline const Pref<bool> catalogLogMediaPaths{"LogMediaPaths", false};
inline const Pref<bool> catalogAllFolderIcons{"catalogALLFolderIcons", false};
inline const Pref<bool> catalogFolderIcons{"catalogFolderIcons", false};
inline const Pref<bool> catalogLogStatus{"logStatusData", true};
inline const Pref<bool> catalogBundleSizes{"getBundlesSizes", false};
inline const Pref<bool> catalogOnlyFinderLabels{"useOnlyFinderLabels", false};
inline const Pref<bool> catalogAppleScriptComments{"tryAppleScriptForComments", false};
inline const Pref<bool> catalogOpenMetaTags{"readOpenMeta", false};
inline const Pref<bool> catalogTypeCreator{"catalogFileTypeCreator", false};
inline const Pref<bool> catalogPhotoFallbackDecode{"photoTransWarpSpeed", true};
}
