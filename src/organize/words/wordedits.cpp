#include "organize/words/wordedits.h"

#include "catalog/items/itemchange.h"
#include "catalog/items/realitem.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/text/stringutils.h"
#include "organize/words/wordlist.h"
#include "organize/words/wordprefs.h"
#include "organize/words/words.texts.h"

using Kind = WordLists::Kind;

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
    std::vector<pmrToken> items;
    int error = Result::Ok; // of the first catalog that couldn't be searched
    QString unreadCatalog;
};
}

static FoundWords findInAllCatalogs(const WordInItems &word, Progress &progress)
{
    FoundWords found;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        if (progress.isCancelled())
            break;
        progress.setItemName(catalog->name());
        const CatalogSnapshot snapshot(catalog);
        if (snapshot.result() && !found.error) {
            found.error = snapshot.result();
            found.unreadCatalog = catalog->name();
        }
        for (const flexRecord &record : snapshot.data().fields) {
            if (record.field == ItemField::Iptc && !word.among(wordsOf(word.kind, record.data)).isEmpty())
                found.items.push_back({ItemClass::Item, catalog->id(), record.id});
        }
    }
    return found;
}

// Items whose files are offline stay unchanged, and are counted.
static void changeEverywhere(const WordInItems &word, ChangeWhere where, const ItemChangeJob &look,
    const std::function<void(ListChange &, const QStringList &)> &changeFor)
{
    FoundWords found;
    const auto find = [&](Progress &progress) {
        found = findInAllCatalogs(word, progress);
        return progress.isCancelled() ? Result::Cancelled : Result::Ok;
    };
    if (runJob(ProgressLook{.title = look.title(), .caption = Text::LookingForWord}, find) != Result::Ok)
        return;
    ItemList items;
    quint64 away = 0;
    for (const pmrToken &token : found.items) {
        ItemRef item = VextalItem::itemWithCatItem(token.catID, token.catItemID);
        if (where == ChangeWhere::CatalogOnly || item->isOnlineNow())
            items << std::move(item);
        else
            ++away;
    }
    ItemChangeJob job = look;
    job.where = where;
    const auto change = [&](VextalItem &item) {
        ItemChange change;
        changeFor(wordsIn(change, word.kind), word.among(wordsOf(word.kind, item.getXMPDataPtr())));
        return change;
    };
    const bool isDone = items.isEmpty() || changeItems(items, job, change);
    if (found.error)
        ioErrorNameRef(look.operation, found.error, found.unreadCatalog);
    if (away > 0)
        displayMessageAndInformation(
            away == 1 ? Text::OneItemIsAway() : Text::ItemsAreAway(away), Text::ItemsAwayStayUnchanged());
    else if (isDone && !found.error)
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
    changeEverywhere({kind, word, false}, *where, {Text::RemovingWord, Text::ToRemoveWord},
        [](ListChange &change, const QStringList &words) { change.remove = words; });
    return true;
}

bool renameWord(Kind kind, const QString &from, const QString &to)
{
    const auto where = askWhere(Text::RenameWordQuestion(from, to));
    if (!where)
        return false;
    const auto rename = [&](Words &words) {
        words.rename(from, to);
        return true;
    };
    if (const Result error = WordList::of(kind).change(rename)) {
        ioErrorNameRef(Text::ToSaveList, error, from);
        return false;
    }
    changeEverywhere({kind, from, true}, *where, {Text::RenamingWord, Text::ToRenameWord},
        [&](ListChange &change, const QStringList &words) {
            change.remove = words;
            for (const QString &word : words)
                change.add << to + word.sliced(from.size());
        });
    return true;
}
