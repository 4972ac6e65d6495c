#pragma once

#include "catalog/database/sharedfile.h"
#include "catalog/hooks/wordlists.h"
#include "core/base/notification.h"
#include "core/preferences/pref.h"
#include "organize/words/words.h"

namespace Notify {
inline constexpr Notification<> WordListChanged{
    "wordListChanged"}; // the keywords, the people, or the recently used ones have changed
}

// The list of keywords or people, shared by everyone who uses the open database. Use this on the main thread.
class WordList {
public:
    using Kind = WordLists::Kind;

    static WordList &of(Kind kind);

    Words::Levels levels() const { return m_levels; }
    const Words &words(); // reads the current file
    Result state(); // if not 0, the file can't be read and words() is empty
    // Applies `edit` to the current contents of the file. `edit` returns whether it changed anything. If this
    // fails, nothing has changed.
    Result change(const std::function<bool(Words &)> &edit);

    QStringList suggestionsForPartialString(const QString &typed);
    bool onlyAllowWordsFromList() const { return onlyFromListPref.get(); }
    bool autoAddNewWordsToList() const; // false while the file is locked
    // Adds words found in items, except those that already are a level of a keyword. If the file can't be
    // changed, people are told only once.
    void addToList(const QStringList &words);

    static constexpr qsizetype mostRecents = 30;
    QStringList recents() const { return m_recents.get(); } // newest first
    void addToRecents(const QStringList &words);
    void renameInRecents(const QString &from, const QString &to); // and everything below it

    const Pref<bool> onlyFromListPref, autoAddPref;

private:
    WordList(const QString &fileName, Words::Levels levels, const Pref<bool> &onlyFromList,
        const Pref<bool> &autoAdd, const Pref<QStringList> &recents);

    SharedFile::Take take();

    const Words::Levels m_levels;
    const Pref<QStringList> m_recents;
    SharedFile m_file;
    Words m_words; // as last read or saved
    bool m_hasToldFailure = false;
};
