/*
 * Turns the words in a list field into the smallest change that gives this list, and writes it.
 * writeWords() sets repeated words aside, filters the rest by the list of allowed words, compares
 * them with the row's previous text and asks before it removes words from several items. Only then
 * does it write, and the word lists learn of the added words after that has succeeded.
 */
#include "inspector/editing/wordchanges.h"

#include "catalog/changes/itemchange.h"
#include "catalog/hooks/wordlists.h"
#include "catalog/items/asseen.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "core/feedback/alerts.h"
#include "core/feedback/passingnotes.h"
#include "inspector/editing/editing.texts.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/sections/inspectorrows.h"

#include <QApplication>

using Tag = VXInspectorFieldTag;

// With "a, b, c" before and "a, c, d" now, "b" is removed and "d" added, which already gives the
// right order. With "d, a, c" now, this would give "a, c, d", so if the order counts, all old
// words are removed and all new ones added in their order.
ListChange changeOfWords(const QStringList &before, const QStringList &now, bool orderCounts)
{
    const QSet<QString> wordsBefore(before.begin(), before.end()), wordsNow(now.begin(), now.end());
    ListChange change;
    QStringList asWritten;
    for (const QString &word : before)
        (wordsNow.contains(word) ? asWritten : change.remove) << word;
    for (const QString &word : now) {
        if (!wordsBefore.contains(word))
            change.add << word;
    }
    if (orderCounts && asWritten + change.add != now)
        return {.add = now, .remove = before};
    return change;
}

bool askToRemove(const ItemList &items, const QStringList &words)
{
    QApplication::beep();
    return askAbout(items, [&] {
        return confirm(Text::RemoveQuestion("'" + words.join("', '") + "'"), {}, Text::RemoveValues);
    });
}

// Tags other than People use the list of keywords, Finder tags included.
static WordLists::Kind listFor(Tag tag)
{
    return tag == Tag::People ? WordLists::Kind::People : WordLists::Kind::Keywords;
}

static void tellUnlisted(Tag tag, const QStringList &words)
{
    const QString names = "'" + words.join("', '") + "'";
    const bool isOne = words.size() == 1, isOfPeople = tag == Tag::People;
    if (isOfPeople)
        tellInPassing(isOne ? Text::PersonIsNotInList(names) : Text::PeopleAreNotInList(names));
    else
        tellInPassing(isOne ? Text::KeywordIsNotInList(names) : Text::KeywordsAreNotInList(names));
}

// Keeps words that the items already have, even if the list of allowed words doesn't contain them.
static QStringList acceptedWords(Tag tag, const QStringList &before, const QStringList &words)
{
    // Known words must match exactly, but new ones are compared regardless of case. If the field
    // had "Sea" and now has "Sea, sea", the second isn't known and repeats an accepted word, so it
    // is dropped with a beep.
    const QSet<QString> known(before.begin(), before.end());
    QStringList accepted, unlisted;
    for (const QString &word : words) {
        const auto isNew = [&] { return !accepted.contains(word, Qt::CaseInsensitive); };
        const bool isKnown = known.contains(word);
        if (!isKnown && !ask<WordLists>()->allows(listFor(tag), word))
            unlisted << word;
        else if (isKnown || isNew())
            accepted << word;
        else
            QApplication::beep();
    }
    if (!unlisted.isEmpty())
        tellUnlisted(tag, unlisted);
    return accepted;
}

ItemChange changeOfList(Tag field, const ListChange &change)
{
    if (field == Tag::FinderTags)
        return {.tags = change};
    return field == Tag::People ? ItemChange{{.people = change}} : ItemChange{{.keywords = change}};
}

// If people type one name in the place of another, the face in the photo gets it, too.
static void followFace(const QStringList &before, const QStringList &now, ListChange &change)
{
    // Anything but one name removed and one added leaves the change from changeOfWords() as it is.
    ListChange renamed = differenceOf(before, now);
    if (!renamed.renames || renamed.add.size() != 1 || renamed.remove.size() != 1)
        return;
    change = renamed;
    change.addsMissing = true;
}

void writeWords(const ItemList &items, const InspectorRow &row, const QStringList &words)
{
    const bool isOne = items.size() == 1;
    // Where keywords are shown sorted, their order in the field says nothing about the order in
    // the file, so it must not cause a rewrite.
    const bool isSorted = row.tag != Tag::People && Prefs::sortKeywords.get();
    const QStringList before = row.text.split('\n', Qt::SkipEmptyParts);
    QStringList shown, again;
    QSet<QString> seen;
    for (const QString &word : words) {
        (seen.contains(word) ? again : shown) << word;
        seen.insert(word);
    }
    const QStringList accepted = acceptedWords(row.tag, before, shown);
    ListChange change = changeOfWords(before, accepted, isOne && !isSorted);
    if (isOne && row.tag == Tag::People)
        followFace(before, accepted, change);
    // If several items show "sea" and people type it again, the comparison finds no difference,
    // because "sea" was there before. The repeated word is therefore added here. For a single item
    // it would change nothing.
    if (!isOne)
        change.add += again;
    else if (!again.isEmpty())
        QApplication::beep();
    // If people refuse the removal, the added words are still written.
    if (!isOne && !change.remove.isEmpty() && !askToRemove(items, change.remove))
        change.remove.clear();
    if (change.isEmpty())
        return;
    if (writeChange(items, changeOfList(row.tag, change)) && (isOne || row.tag != Tag::FinderTags))
        ask<WordLists>()->wereGiven(listFor(row.tag), change.add);
}
