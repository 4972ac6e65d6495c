#include "organize/words/wordedits.h"

#include "catalog/items/fieldsearch.h"
#include "catalog/items/itemchange.h"
#include "catalog/items/realitem.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "organize/words/wordlist.h"
#include "organize/words/wordprefs.h"
#include "organize/words/words.texts.h"

#include <QCoreApplication>
#include <QSet>

using Kind = WordLists::Kind;

static QString listName(Kind kind)
{
    return kind == Kind::Keywords ? Text::Keywords() : Text::People();
}

static QStringList wordsOf(Kind kind, QByteArrayView iptc)
{
    if (kind == Kind::Keywords)
        return iptcGetMixedKeywordsArrayForDisplay(iptc);
    QString names;
    return iptcGetText(iptc, IptcText::Persons, &names) == 0 ? componentLines(names) : QStringList();
}

static ListChange &wordsIn(ItemChange &change, Kind kind)
{
    return kind == Kind::Keywords ? change.keywords : change.people;
}

bool canTakeWords(Kind kind, const VextalItem &item)
{
    const bool toTags =
        kind == Kind::Keywords && Prefs::keywordDestination.get() != KeywordDestination::Keywords;
    const RealItem real(item);
    return (real.isItem() || item.isFinderVextalItem()) && item.isOnlineNow()
        && !real.attribute(ItemAttribute::InsideArchive) && (toTags || item.canXMP());
}

static ItemChange additionTo(const VextalItem &item, Kind kind, const QStringList &words)
{
    ItemChange change;
    if (!canTakeWords(kind, item))
        return change;
    const KeywordDestination destination = Prefs::keywordDestination.get();
    if (item.canXMP() && (kind == Kind::People || destination != KeywordDestination::Tags))
        wordsIn(change, kind).add = words;
    if (kind == Kind::Keywords && destination != KeywordDestination::Keywords)
        change.tags.add = words;
    return change;
}

void giveWords(Kind kind, const QStringList &words, const ItemList &items)
{
    const auto takes = [kind](const ItemRef &item) { return canTakeWords(kind, *item); };
    if (words.isEmpty())
        return;
    if (std::ranges::none_of(items, takes)) {
        displayMessageAndInformation(Text::NobodyTakesWords(), Text::NobodyTakesWordsReason());
        return;
    }
    const ItemChangeJob job = {Text::AddingWords, Text::ToAddWords};
    changeItems(items, job, [&](VextalItem &item) { return additionTo(item, kind, words); });
    ask<WordLists>()->wereGiven(kind, words);
}

namespace {
// Matches a word in items, ignoring case. If it is being renamed, also matches everything below it.
struct WordInItems {
    Kind kind;
    QString word;
    bool withAllBelow;

    bool isIt(const QString &other) const
    {
        return other.compare(word, Qt::CaseInsensitive) == 0
            || (withAllBelow && other.startsWith(word + '|', Qt::CaseInsensitive));
    }
    QStringList among(const QStringList &words) const
    {
        QStringList found = words;
        found.removeIf([this](const QString &other) { return !isIt(other); });
        return found;
    }
};

struct FoundWords {
    ItemList items;
    UnreadCatalog unread;
};
}

// None when nothing may change: people pressed Stop, or have been told why.
static std::optional<FoundWords> findInAllCatalogs(const WordInItems &word, const ItemChangeJob &look)
{
    FoundWords found;
    const auto isIn = [&](const QByteArrayView &iptc) {
        return !word.among(wordsOf(word.kind, iptc)).isEmpty();
    };
    std::optional<ItemList> items = findItems({.title = look.title,
        .operation = look.operation,
        .field = ItemField::Iptc,
        .matches = isIn,
        .caption = Text::LookingForWord,
        .unread = &found.unread});
    if (!items)
        return {};
    found.items = std::move(*items);
    return found;
}

// Items whose files are offline stay unchanged, and are counted.
static void changeEverywhere(const WordInItems &word, const FoundWords &found, const ItemChangeJob &job,
    const std::function<void(ListChange &, const QStringList &)> &changeFor)
{
    ItemList items = found.items;
    const auto away = job.where == ChangeWhere::CatalogOnly
        ? 0
        : quint64(items.removeIf([](const ItemRef &item) { return !item->isOnlineNow(); }));
    const auto change = [&](VextalItem &item) {
        ItemChange change;
        changeFor(wordsIn(change, word.kind), word.among(wordsOf(word.kind, item.getXMPDataPtr())));
        return change;
    };
    const bool isDone = items.isEmpty() || changeItems(items, job, change);
    if (found.unread.error)
        ioErrorNameRef(job.operation, found.unread.error, found.unread.name);
    if (away > 0)
        displayMessageAndInformation(
            away == 1 ? Text::OneItemIsAway() : Text::ItemsAreAway(away), Text::ItemsAwayStayUnchanged());
    else if (isDone && !found.unread.error)
        displayMessage(
            items.size() == 1 ? Text::ChangedOneItem() : Text::ChangedItems(quint64(items.size())));
}

static std::optional<ChangeWhere> askWhere(const QString &question)
{
    const int answer = runAlert(
        {question, Text::CatalogsOrFilesToo(), {Text::Cancel(), Text::CatalogsOnly(), Text::FilesToo()}});
    if (answer == AlertAnswer::SecondButton)
        return ChangeWhere::CatalogOnly;
    if (answer == AlertAnswer::ThirdButton)
        return ChangeWhere::FileAndCatalog;
    return {};
}

bool bulkRemoveWord(Kind kind, const QString &word)
{
    const auto where = askWhere(Text::RemoveWordQuestion(word));
    if (!where)
        return false;
    const WordInItems removed = {kind, word, false};
    const ItemChangeJob job = {Text::RemovingWord, Text::ToRemoveWord, *where};
    if (const auto found = findInAllCatalogs(removed, job))
        changeEverywhere(removed, *found, job,
            [](ListChange &change, const QStringList &words) { change.remove = words; });
    return true;
}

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

// Undo exchanges only these entries of the list, since more can have been added meanwhile.
static void offerToExchangeBack(Kind kind, const QStringList &gone, const QStringList &added)
{
    const auto exchangeBack = [=, database = CatalogFolders::singleton().databasePath()] {
        if (CatalogFolders::singleton().databasePath() != database)
            return; // another one has its own list
        const Result error = WordList::of(kind).change([&](Words &words) {
            const QStringList others = without(entriesOf(words), added);
            words.clear();
            words.add(others + gone);
            return true;
        });
        if (error)
            ioErrorNameRef(Text::ToSaveList, error, listName(kind));
        else
            offerToExchangeBack(kind, added, gone);
    };
    UndoManager::singleton().registerUndo(qApp, listName(kind), exchangeBack);
}

bool renameWord(Kind kind, const QString &from, const QString &to)
{
    const auto where = askWhere(Text::RenameWordQuestion(from, to));
    if (!where)
        return false;
    const WordInItems renamed = {kind, from, true};
    const ItemChangeJob job = {Text::RenamingWord, Text::ToRenameWord, *where};
    const auto found = findInAllCatalogs(renamed, job);
    if (!found)
        return false; // and the list keeps the old name, so people can try again
    const UndoScope step; // the list and all items
    QStringList before, after;
    const auto rename = [&](Words &words) {
        before = entriesOf(words);
        words.rename(from, to);
        after = entriesOf(words);
        return true;
    };
    if (const Result error = WordList::of(kind).change(rename)) {
        ioErrorNameRef(Text::ToSaveList, error, from);
        return false;
    }
    changeEverywhere(renamed, *found, job, [&](ListChange &change, const QStringList &words) {
        change.renames = true;
        change.remove = words;
        for (const QString &word : words)
            change.add << to + word.sliced(from.size());
    });
    offerToExchangeBack(kind, without(before, after), without(after, before));
    return true;
}
