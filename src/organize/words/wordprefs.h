#pragma once

#include "core/preferences/pref.h"

// Preferences hold these numbers.
enum class KeywordDestination { Keywords, Tags, Both };

namespace Prefs {
inline const Pref<bool> keywordsOnlyFromList{"kywdOnlyFromList", false};
inline const Pref<bool> keywordsAutoAdd{"kywdAutoAdd", true};
inline const Pref<bool> peopleOnlyFromList{"personsOnlyFromList", false};
inline const Pref<bool> peopleAutoAdd{"personsAutoAdd", true};
inline const Pref<QStringList> recentKeywords{"recentKeywords"}; // the latest first
inline const Pref<QStringList> recentPeople{"recentPersons"};
// What a keyword that is given to items becomes.
inline const Pref<KeywordDestination> keywordDestination{"keywordDestination", KeywordDestination::Keywords,
    {KeywordDestination::Keywords, KeywordDestination::Both}};
inline const Pref<bool> importAppendsWords{"importKeywordsAppend", true};
inline const Pref<QString> replacementDelimiter{"txtReplacementsDelimiterChar", "*"};
}
