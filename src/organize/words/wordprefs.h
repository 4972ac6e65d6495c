#pragma once

#include "core/preferences/pref.h"

namespace Prefs {
inline const Pref<bool> keywordsOnlyFromList{"kywdOnlyFromList", false};
inline const Pref<bool> keywordsAutoAdd{"kywdAutoAdd", true};
inline const Pref<bool> peopleOnlyFromList{"personsOnlyFromList", false};
inline const Pref<bool> peopleAutoAdd{"personsAutoAdd", true};
inline const Pref<QStringList> recentKeywords{"recentKeywords"}; // the latest first
inline const Pref<QStringList> recentPeople{"recentPersons"};
inline const Pref<bool> importAppendsWords{"importKeywordsAppend", true};
inline const Pref<QString> replacementDelimiter{"txtReplacementsDelimiterChar", "*"};
}
