#include "inspector/editing/wordchanges.h"

#include "catalog/hooks/wordlists.h"
#include "catalog/items/itemchange.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "core/feedback/alerts.h"
#include "inspector/editing/editing.texts.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/sections/inspectorrows.h"

#include <QApplication>

using Tag = VXInspectorFieldTag;

ListChange changeOfWords(const QStringList &before, const QStringList &now, bool orderCounts)
{
    ListChange change;
    QStringList asWritten;
    for (const QString &word : before)
        (now.contains(word) ? asWritten : change.remove) << word;
    for (const QString &word : now) {
        if (!before.contains(word))
            change.add << word;
    }
    if (orderCounts && asWritten + change.add != now)
        return {.add = now, .remove = before};
    return change;
}

bool askToRemove(const QStringList &words)
{
    QApplication::beep();
    return confirm(Text::RemoveQuestion("'" + words.join("', '") + "'"), {}, Text::RemoveValues);
}

static WordLists::Kind listFor(Tag tag)
{
    return tag == Tag::People ? WordLists::Kind::People : WordLists::Kind::Keywords;
}

// Names of people are taken whole.
static QStringList acceptedWords(Tag tag, const QStringList &typed)
{
    QStringList parts, accepted;
    for (const QString &word : typed)
        parts += tag == Tag::People ? QStringList(word) : word.split(';', Qt::SkipEmptyParts);
    for (const QString &part : std::as_const(parts)) {
        const QString word = part.trimmed();
        const bool isKnown = accepted.contains(word, Qt::CaseInsensitive);
        if (!word.isEmpty() && !isKnown && ask<WordLists>()->allows(listFor(tag), word))
            accepted << word;
    }
    if (accepted.size() < parts.size())
        QApplication::beep();
    return accepted;
}

ItemChange changeOfList(Tag field, const ListChange &change)
{
    if (field == Tag::FinderTags)
        return {.tags = change};
    return field == Tag::People ? ItemChange{{.people = change}} : ItemChange{{.keywords = change}};
}

void writeWords(const ItemList &items, const InspectorRow &row, const QStringList &words)
{
    const bool isOne = items.size() == 1;
    const bool isSorted = row.tag != Tag::People && Prefs::sortKeywords.get();
    ListChange change = changeOfWords(
        row.text.split('\n', Qt::SkipEmptyParts), acceptedWords(row.tag, words), isOne && !isSorted);
    if (!isOne && !change.remove.isEmpty() && !askToRemove(change.remove))
        change.remove.clear();
    if (change.isEmpty())
        return;
    if (writeChange(items, changeOfList(row.tag, change)) && (isOne || row.tag != Tag::FinderTags))
        ask<WordLists>()->wereGiven(listFor(row.tag), change.add);
}
