#pragma once

#include "core/preferences/pref.h"

// These numbers are stored in the preferences.
enum class KeywordDestination { Keywords, Tags, Both };

namespace Prefs {
inline const Pref<bool> keywordsOnlyFromList{"kywdOnlyFromList", false};
inline const Pref<bool> keywordsAutoAdd{"kywdAutoAdd", true};
inline const Pref<bool> peopleOnlyFromList{"personsOnlyFromList", false};
inline const Pref<bool> peopleAutoAdd{"personsAutoAdd", true};
inline const Pref<QStringList> recentKeywords{"recentKeywords"}; // newest first
inline const Pref<QStringList> recentPeople{"recentPersons"};
// How a keyword that people add to items is stored.
inline const Pref<KeywordDestination> keywordDestination{"keywordDestination", KeywordDestination::Keywords,
    {KeywordDestination::Keywords, KeywordDestination::Both}};
inline const Pref<bool> importAppendsWords{"importKeywordsAppend", true};
inline const Pref<QString> replacementDelimiter{"txtReplacementsDelimiterChar", "*"};
}
