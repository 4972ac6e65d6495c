#pragma once

#include "catalog/hooks/wordlists.h"
#include "catalog/storage/catalogfolders.h"

#include <QStringList>
#include <functional>

class Words;

// A change of the list of keywords or people that can be undone. It exchanges only these entries, since other
// people can add more at any time. Main thread.
struct WordListStep {
    WordLists::Kind kind;
    QStringList gone, added;
    QString from = {}, to = {}; // the names, if a word is renamed
    QString database = CatalogFolders::singleton().databasePath(); // another one has its own list

    // Finds out what `edit` would change, but doesn't change it yet.
    static WordListStep of(WordLists::Kind kind, const std::function<void(Words &)> &edit);
    // Tells people about a failure and returns false. Also returns false if another database is open by now.
    bool carryOut() const;
    void offerToTakeBack() const;
};

// Changes the list and offers Undo. Tells people about a failure and returns false.
bool changeWordList(WordLists::Kind kind, const std::function<void(Words &)> &edit);
