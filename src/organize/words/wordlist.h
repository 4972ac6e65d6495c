#pragma once

#include "catalog/database/sharedfile.h"
#include "catalog/hooks/wordlists.h"
#include "core/base/notification.h"
#include "core/preferences/pref.h"
#include "organize/words/words.h"

namespace Notify {
inline constexpr Notification<> WordListChanged{
    "wordListChanged"}; // keywords or people, or their latest ones
}

// The keywords or the people that are known to everybody who works with the open database. Main thread.
class WordList {
public:
    using Kind = WordLists::Kind;

    static WordList &of(Kind kind);

    const Words &words(); // as the file has them now
    Result state(); // not 0: the file cannot be read, and words() is empty
    // Changes what the file has by then; `edit` answers whether anything changed. After a failure nothing
    // has.
    Result change(const std::function<bool(Words &)> &edit);

    QStringList suggestionsForPartialString(const QString &typed);
    bool onlyAllowWordsFromList() const { return onlyFromListPref.get(); }
    bool autoAddNewWordsToList() const; // no while the file is locked
    // For words that came with items: those that are no level of a keyword yet. People are told once when the
    // file takes none.
    void addToList(const QStringList &words);

    static constexpr qsizetype mostRecents = 30;
    QStringList recents() const { return m_recents.get(); } // the latest first
    void addToRecents(const QStringList &words);

    const Pref<bool> onlyFromListPref, autoAddPref;

private:
    WordList(const QString &fileName, Words::Levels levels, const Pref<bool> &onlyFromList,
        const Pref<bool> &autoAdd, const Pref<QStringList> &recents);

    SharedFile::Take take();

    const Words::Levels m_levels;
    const Pref<QStringList> m_recents;
    SharedFile m_file;
    Words m_words; // as they were read or stored last
    bool m_hasToldFailure = false;
};
