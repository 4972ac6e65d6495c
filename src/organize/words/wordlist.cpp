/*
 * Keeps a list of keywords or people in step with its shared file. Reading goes through take(),
 * which replaces m_words with the decoded content. Edits go through change(), which works on a
 * copy of the current content and adopts it only once the file has been saved. The recent words
 * are kept in the preferences instead, but changes of either post the same notification.
 */
#include "organize/words/wordlist.h"

#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "organize/words/wordprefs.h"
#include "organize/words/words.texts.h"

static constexpr quint64 largestWordList = 64 << 20;

WordList &WordList::of(Kind kind)
{
    static WordList keywords("Keywords.txt", Words::Levels::Many, Prefs::keywordsOnlyFromList,
        Prefs::keywordsAutoAdd, Prefs::recentKeywords);
    static WordList people("People.txt", Words::Levels::None, Prefs::peopleOnlyFromList, Prefs::peopleAutoAdd,
        Prefs::recentPeople);
    return kind == Kind::Keywords ? keywords : people;
}

WordList::WordList(const QString &fileName, Words::Levels levels, const Pref<bool> &onlyFromList,
    const Pref<bool> &autoAdd, const Pref<QStringList> &recents)
    : onlyFromListPref(onlyFromList)
    , autoAddPref(autoAdd)
    , m_levels(levels)
    , m_recents(recents)
    , m_file(fileName, largestWordList)
    , m_words(levels)
{
}

SharedFile::Take WordList::take()
{
    // Content that can't be decoded leaves an empty list here, not the previous one, and gives
    // false.
    return [this](const QByteArray &content) {
        const std::optional<Words> words = Words::decode(content, m_levels);
        m_words = words.value_or(Words(m_levels));
        return words.has_value();
    };
}

Result WordList::state()
{
    return m_file.read(take());
}

// The next read or change assigns to the list behind this reference, so make a copy to keep it.
const Words &WordList::words()
{
    static const Words none;
    return state() ? none : m_words;
}

Result WordList::change(const std::function<bool(Words &)> &edit)
{
    std::optional<Words> changed;
    bool canBeRead = true;
    const Result error = m_file.change(take(), [&] {
        changed = m_words;
        if (!edit(*changed)) {
            changed.reset();
            return QByteArray();
        }
        const QByteArray content = changed->encode();
        // Applies the limits that hold for reading, so that a list can't grow into a file that
        // decode() would reject.
        canBeRead = changed->count() <= Words::most && quint64(content.size()) <= largestWordList;
        return canBeRead ? content : QByteArray();
    });
    if (error || !changed)
        return error;
    if (!canBeRead)
        return Result::OutOfMemory; // the same result as for reading such a file
    m_words = std::move(*changed);
    m_hasToldFailure = false;
    Notifications::center().post(Notify::WordListChanged);
    return Result::Ok;
}

QStringList WordList::suggestionsForPartialString(const QString &typed)
{
    constexpr int most = 50;
    return words().suggestions(typed, most);
}

bool WordList::autoAddNewWordsToList() const
{
    return autoAddPref.get() && !onlyFromListPref.get() && !m_file.isLocked();
}

void WordList::addToList(const QStringList &added)
{
    // Skips the change if all words are entries already. Words that are only a level of an entry
    // are sorted out by addUnknown().
    if (words().has(added) && !state())
        return;
    const Result error = change([&](Words &words) { return words.addUnknown(added); });
    if (error && !std::exchange(m_hasToldFailure, true))
        ioErrorNameRef(Text::ToSaveList, error, m_file.name());
}

void WordList::addToRecents(const QStringList &added)
{
    QStringList recents = m_recents.get();
    for (const QString &word : added) {
        recents.removeIf([&](const QString &old) { return old.compare(word, Qt::CaseInsensitive) == 0; });
        // Later words end up first: adding "a" and "b" to "c" gives "b", "a", "c".
        recents.prepend(word);
    }
    m_recents.set(recents.mid(0, mostRecents));
    Notifications::center().post(Notify::WordListChanged);
}

void WordList::renameInRecents(const QString &from, const QString &to)
{
    QStringList recents = m_recents.get();
    for (QString &word : recents) {
        if (const QString name = m_words.renamed(word, from, to); !name.isNull())
            word = name;
    }
    // Two words may have got the same name.
    recents.removeDuplicates();
    m_recents.set(recents);
    Notifications::center().post(Notify::WordListChanged);
}
