/*
 * Reduces an edit of a word list to the entries it takes out and puts in, so that it can be
 * applied to whatever the list holds by then, and undone by swapping the two. of() tries the edit
 * on a copy, carryOut() saves it, and offerToTakeBack() registers the reverse step, which offers
 * its own reverse once it has run.
 */
#include "organize/words/wordliststep.h"

#include "catalog/records/fields.texts.h"
#include "core/base/undo.h"
#include "core/feedback/leftalone.h"
#include "organize/words/wordlist.h"
#include "organize/words/words.texts.h"

#include <QCoreApplication>
#include <QSet>

static QString listName(WordLists::Kind kind)
{
    return kind == WordLists::Kind::Keywords ? Text::Keywords() : Text::People();
}

// Keeps the spelling, so a change of case counts as one entry gone and one added.
static QStringList entriesOf(const Words &words)
{
    return QString::fromUtf8(words.encode()).split('\n', Qt::SkipEmptyParts);
}

static QStringList without(QStringList entries, const QStringList &others)
{
    entries.removeIf(
        [gone = QSet(others.begin(), others.end())](const QString &entry) { return gone.contains(entry); });
    return entries;
}

WordListStep WordListStep::of(WordLists::Kind kind, const std::function<void(Words &)> &edit)
{
    Words words = WordList::of(kind).words();
    const QStringList before = entriesOf(words);
    edit(words);
    const QStringList after = entriesOf(words);
    return {kind, without(before, after), without(after, before)};
}

bool WordListStep::carryOut() const
{
    if (CatalogFolders::singleton().databasePath() != database)
        return false;
    WordList &list = WordList::of(kind);
    const Result error = list.change([this](Words &words) {
        // Starts from the current entries, so that what others have added since then stays. These
        // come before `added`, so their spelling wins if two are equal.
        const QStringList others = without(entriesOf(words), gone);
        words.clear();
        words.add(others + added);
        return true;
    });
    if (error)
        tellAndKeepStep(Text::ToSaveList, error, listName(kind));
    else if (!from.isEmpty())
        list.renameInRecents(from, to);
    return !error;
}

void WordListStep::offerToTakeBack() const
{
    // Swaps both pairs, so that taking back a rename also restores the recent words.
    const WordListStep back = {kind, added, gone, to, from};
    const auto takeBack = [back] {
        if (back.carryOut())
            back.offerToTakeBack();
    };
    const qsizetype characters = (gone + added).join('\n').size();
    UndoManager::singleton().registerUndo(qApp, listName(kind), takeBack, characters * qint64(sizeof(QChar)));
}

bool changeWordList(WordLists::Kind kind, const std::function<void(Words &)> &edit)
{
    const WordListStep step = WordListStep::of(kind, edit);
    if (step.gone.isEmpty() && step.added.isEmpty())
        return true;
    if (!step.carryOut())
        return false;
    step.offerToTakeBack();
    return true;
}
