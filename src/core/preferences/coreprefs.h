#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<QString> databaseFolder{"dbFolderPath"}; // empty before the first start
inline const Pref<QString> temporaryFolder{"tmpFolder"};
inline const Pref<bool> loggerActive{"TavLoggerActive", false};
// While there is no web site, everything that opens one of its pages is hidden.
inline const Pref<bool> hasWebSite{"hasWebSite", false};
inline const Pref<bool> kiloIs1000{"KiloIs1000", true};
inline const Pref<bool> useColorLabels{"useColorLabels", true};
inline const Pref<int> nextSerial{"catalogNextSerial", 1}; // 0: catalogs get no number
inline const Pref<QString> serialPrefix{"catalogSerialPrefix", ""};
inline const Pref<QString> serialSuffix{"catalogSerialSuffix", ""};

inline constexpr int labelCount = 15, extraFieldCount = 5; // labels and fields are numbered from 1
Pref<QString> labelName(int label);
Pref<RgbColor> labelColor(int label);
Pref<QString> extraFieldName(int field);
}
