/*
 * Answers questions about keywords, people and text replacements from the program's word lists,
 * and feeds words back into them. ListsOfWords keeps nothing itself and looks up the list in each
 * call. WordsOfCatalogs reads a whole catalog on a thread of its own, then has the main thread add
 * what it found. WordServices holds both through Private.
 */
#include "organize/words/wordservices.h"

#include "catalog/records/iptcrecord.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/request/keywordlists.h"
#include "core/base/runloop.h"
#include "core/text/stringutils.h"
#include "organize/words/textreplacements.h"
#include "organize/words/wordlist.h"

#include <QSet>
#include <QThreadPool>

namespace {
class ListsOfWords : public WordLists {
public:
    QStringList suggestions(Kind kind, const QString &typed) override
    {
        return WordList::of(kind).suggestionsForPartialString(typed);
    }
    bool allows(Kind kind, const QString &word) override
    {
        WordList &list = WordList::of(kind);
        return !list.onlyAllowWordsFromList() || list.words().contains(word);
    }
    void wereGiven(Kind kind, const QStringList &words) override
    {
        WordList &list = WordList::of(kind);
        list.addToRecents(words);
        if (list.autoAddNewWordsToList())
            list.addToList(words);
    }

    QChar replacementDelimiter() override { return TextReplacements::delimiter(); }
    QString replacementForCode(const QString &code) override
    {
        return TextReplacements::singleton().texts().value(code);
    }
};

struct WordsOfItems {
    QSet<QString> keywords, people;
};

// Collects into sets, since many items can share a word and the lists need it only once.
WordsOfItems wordsOfItems(const CatalogSnapshot &catalog)
{
    WordsOfItems words;
    for (const flexRecord &record : catalog.data().fields) {
        if (record.field != ItemField::Iptc)
            continue;
        for (const QString &keyword : iptcGetMixedKeywordsArrayForDisplay(record.data))
            words.keywords.insert(keyword);
        QString people;
        if (iptcGetText(record.data, IptcText::Persons, &people) == 0) {
            for (const QString &name : componentLines(people))
                words.people.insert(name);
        }
    }
    return words;
}

class WordsOfCatalogs : public KeywordLists {
public:
    // With a single thread, catalogs are read one after another.
    WordsOfCatalogs() { m_thread.setMaxThreadCount(1); }
    // The job uses members of this object, so they must outlive it.
    ~WordsOfCatalogs() override { m_thread.waitForDone(); }

    void addKeywordsFromCatalog(quint32 catalog) override
    {
        // Saves reading the catalog when neither list would take its words.
        if (!keywords.autoAddNewWordsToList() && !people.autoAddNewWordsToList())
            return;
        m_thread.start([this, catalog] {
            const WordsOfItems words = wordsOfItems(CatalogSnapshot(catalog));
            // Refers to the lists themselves and has its own copy of the words, so it needs
            // neither this object nor the job's local variables when it runs.
            const auto take = [&list = keywords, &names = people, words] {
                // Asked again because the setting may have changed while the catalog was read.
                if (list.autoAddNewWordsToList())
                    list.addToList(words.keywords.values());
                if (names.autoAddNewWordsToList())
                    names.addToList(words.people.values());
            };
            RunLoop::onMain(take, false);
        });
    }

private:
    WordList &keywords = WordList::of(WordList::Kind::Keywords);
    WordList &people = WordList::of(WordList::Kind::People);
    QThreadPool m_thread;
};
}

struct WordServices::Private {
    Installed<ListsOfWords> lists;
    Installed<WordsOfCatalogs> catalogs;
};

WordServices::WordServices()
    : d(std::make_unique<Private>())
{
}

WordServices::~WordServices() = default;
