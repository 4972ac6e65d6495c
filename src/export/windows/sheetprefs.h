/*
 * Defines the stored settings that the dialog and the sheet share, each with its key and, where
 * given, a default and a range. Changing a key would make people lose the value they have saved
 * under it.
 */
#pragma once

#include "core/preferences/pref.h"

// The settings for contact sheets of photos.
namespace Prefs {
inline const Pref<int> photoSheetColumns{"PhotoContactSheetNumColumns", 4, {1, 12}};
// The parts of a color go from 0 to 1, so this default is white.
inline const Pref<RgbColor> photoSheetColor{"photoContactSheetBGColor", {1, 1, 1}};
inline const Pref<int> photoSheetOrder{"pcsSortBy", 0, {0, 11}}; // an index into galleryOrders()
inline const Pref<bool> photoSheetNames{"ContactSheetShowNameInIconView", true};
inline const Pref<bool> photoSheetRatings{"pcsShowRatings", false};
inline const Pref<bool> photoSheetGeotags{"pcsShowGeotags", false};
inline const Pref<bool> photoSheetOnlyThumbnails{"pcsOnlyThumbnails", false};
inline const Pref<bool> photoSheetHeader{"pcsHeader", true};

inline const Pref<QString> photoSheetFooter{"footerPrefsKey"};
inline const Pref<QString> photoSheetFooterFont{"pcsFooterFontName"};
inline const Pref<int> photoSheetFooterSize{"pcsFooterFontSize", 10, {6, 48}};
// 0 is left, 1 centered and 2 right, as in sideOf().
inline const Pref<int> photoSheetFooterSide{"pcsFooterSide", 1, {0, 2}};
inline const Pref<RgbColor> photoSheetFooterColor{"pcsFooterTextColor", {0, 0, 0}};
inline const Pref<bool> photoSheetFooterHasGround{"pcsFooterHasBGColor", false};
inline const Pref<RgbColor> photoSheetFooterGround{"pcsFooterBGColor", {0.9, 0.9, 0.9}};

// The paper's size in points, margins and orientation.
inline const Pref<QVariantMap> photoSheetPaper{"pcsPrintSetup"};

// For each photoSheetDetail().
inline Pref<int> photoSheetDetailLines(int row)
{
    // Rows count from 0 but keys from 1: row 0 is stored as kcsAnnNumLines1.
    return {QString("kcsAnnNumLines%1").arg(row + 1), 1, {1, 5}};
}
}
