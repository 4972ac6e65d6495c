/*
 * Adds words to chosen items, and removes or renames a word in the items of the whole database.
 * Removing and renaming share WordChange: find() collects the items that would change, changeAll()
 * edits them and tellResult() reports, in this order, since each relies on what the step before
 * has stored in the object. One function from words to ListChange decides both which items are
 * found and how they are edited, so that search and edit follow the same rule. Renaming also saves
 * the word list, before and after the items.
 */
#include "organize/words/wordedits.h"

#include "catalog/changes/fieldsearch.h"
#include "catalog/changes/itemchange.h"
#include "catalog/changes/leftoutmedia.h"
#include "catalog/items/asseen.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/iptcrecord.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "core/text/countedtext.h"
#include "core/text/stringutils.h"
#include "organize/words/wordlist.h"
#include "organize/words/wordliststep.h"
#include "organize/words/wordprefs.h"
#include "organize/words/words.texts.h"

using Kind = WordLists::Kind;

static QStringList wordsOf(Kind kind, QByteArrayView iptc)
{
    if (kind == Kind::Keywords) {
        // Includes "lake" even if people see only "lake|shore".
        QString paths;
        iptcGetText(iptc, IptcText::HierarchicalKeywords, &paths);
        return changedList(componentLines(paths), {.add = iptcGetMixedKeywordsArrayForDisplay(iptc)});
    }
    QString names;
    return iptcGetText(iptc, IptcText::Persons, &names) == 0 ? componentLines(names) : QStringList();
}

static ListChange &wordsIn(ItemChange &change, Kind kind)
{
    return kind == Kind::Keywords ? change.keywords : change.people;
}

bool canTakeWords(Kind kind, const VextalItem &item)
{
    // Tags don't need XMP, so with the destination Tags or Both, an item that can't store XMP
    // still takes keywords. People always need it.
    const bool toTags =
        kind == Kind::Keywords && Prefs::keywordDestination.get() != KeywordDestination::Keywords;
    const RealItem real(item);
    return (real.isItem() || item.isFinderVextalItem()) && item.isOnlineNow()
        && !real.attribute(ItemAttribute::InsideArchive) && (toTags || item.canXMP());
}

static ItemChange additionTo(const VextalItem &item, Kind kind, const QStringList &words)
{
    ItemChange change;
    // giveWords() passes all items to changeItems(), so those that can't take the words must come
    // out with an empty change here.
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
    // Also true for an empty list of items, so that case ends with this message, too.
    if (std::ranges::none_of(items, takes)) {
        displayMessageAndInformation(Text::NobodyTakesWords(), Text::NobodyTakesWordsReason());
        return;
    }
    const ItemChangeJob job = {.title = Text::AddingWords,
        .operation = Text::ToAddWords,
        .use = items.size() == 1 ? ItemUse::EditsPhoto : ItemUse::Changes};
    const LeftOutMedia others([kind](const VextalItem &item) { return canTakeWords(kind, item); }, items);
    changeItems(items, job, [&](VextalItem &item) { return additionTo(item, kind, words); });
    ask<WordLists>()->wereGiven(kind, words);
    others.tell(Text::NobodyTakesWordsReason);
}

namespace {
// Renames or removes a word in all items, whether they have it as a keyword or as a tag.
class WordChange {
public:
    // Tells how to change a list of words. Also called on another thread.
    using ChangeOf = std::function<ListChange(const QStringList &words)>;

    WordChange(Kind kind, const ItemChangeJob &job, ChangeOf changeOf)
        : m_kind(kind)
        , m_job(job)
        , m_changeOf(std::move(changeOf))
    {
    }
    // Also shows the words of all items to `look`, on another thread. False when nothing may change: people
    // pressed Stop, or have been told why.
    bool find(const std::function<void(const QStringList &words)> &look = {});
    const ItemList &items() const { return m_items; }
    // Items whose files are offline stay unchanged, and are counted. Returns true if no item needs the change
    // any more.
    bool changeAll(ChangeWhere where);
    void tellResult(const std::function<QString(qsizetype items)> &result, const QString &details = {}) const;

private:
    ItemChange changeFor(const VextalItem &item) const;

    const Kind m_kind;
    ItemChangeJob m_job;
    const ChangeOf m_changeOf;
    ItemList m_items;
    // find() hands out its address. An error in it makes changeAll() return false, since items may
    // have been missed.
    UnreadCatalog m_unread;
    qsizetype m_away = 0;
    bool m_isDone = false;
};

bool WordChange::find(const std::function<void(const QStringList &words)> &look)
{
    // `look` runs before the test, so it also sees lists that need no change.
    const auto concerns = [&](const QStringList &words) {
        if (look)
            look(words);
        return !m_changeOf(words).isEmpty();
    };
    FieldSearch search = {.title = m_job.title,
        .operation = m_job.operation,
        .matches = {{ItemField::Iptc,
            [=, this](const QByteArrayView &iptc) { return concerns(wordsOf(m_kind, iptc)); }}},
        .caption = Text::LookingForWord,
        .unread = &m_unread};
    if (m_kind == Kind::Keywords)
        search.matches[ItemField::FinderTags] = [=](const QByteArrayView &tags) {
            return concerns(componentLines(QString::fromUtf8(tags)));
        };
    // No value means that the search was stopped or failed. An empty list is a success, so that
    // callers go on and can report that nothing has changed.
    const std::optional<ItemList> items = findItems(search);
    m_items = items.value_or(ItemList());
    return items.has_value();
}

// Works out the change from what the item holds now, not from what find() saw. Tags get their own
// change, since an item may have a word only as a tag.
ItemChange WordChange::changeFor(const VextalItem &item) const
{
    ItemChange change;
    wordsIn(change, m_kind) = m_changeOf(wordsOf(m_kind, item.getXMPDataPtr()));
    if (m_kind == Kind::Keywords)
        change.tags = m_changeOf(item.finderTags());
    return change;
}

bool WordChange::changeAll(ChangeWhere where)
{
    m_job.where = where;
    // With 5 items found and 2 of them offline, 3 remain, m_away is 2, and the result is false
    // even if all 3 change.
    if (where != ChangeWhere::CatalogOnly)
        m_away = m_items.removeIf([](const ItemRef &item) { return !item->isOnlineNow(); });
    m_isDone = m_items.isEmpty()
        || changeItems(m_items, m_job, [this](const VextalItem &item) { return changeFor(item); });
    return m_isDone && m_away == 0 && !m_unread.error;
}

void WordChange::tellResult(
    const std::function<QString(qsizetype items)> &result, const QString &details) const
{
    if (m_unread.error)
        ioErrorNameRef(m_job.operation, m_unread.error, m_unread.name);
    const QString away =
        m_away > 0 ? CountedText{Text::OneItemIsAway, Text::ItemsAreAway}(m_away) : QString();
    // If some items are offline, the advice to repeat replaces `details`. If the change was
    // stopped and none is offline, nothing more is shown.
    if (m_isDone && !m_unread.error)
        displayMessageAndInformation(
            result(m_items.size()), away.isEmpty() ? details : away + ' ' + Text::RepeatLater());
    else if (!away.isEmpty())
        displayMessageAndInformation(away, Text::RepeatLater());
}
}

static std::optional<ChangeWhere> askWhere(const QString &question, const QString &warning = {})
{
    // The tests below depend on the order of these buttons. Trimming removes the blank line if
    // there's no warning.
    const int answer = runAlert({question, (warning + "\n\n" + Text::CatalogsOrFilesToo()).trimmed(),
        {Text::Cancel(), Text::CatalogsOnly(), Text::FilesToo()}});
    if (answer == AlertAnswer::SecondButton)
        return ChangeWhere::CatalogOnly;
    if (answer == AlertAnswer::ThirdButton)
        return ChangeWhere::FileAndCatalog;
    return {};
}

// Changes items only and leaves the list alone. The result is true even if the search was stopped,
// since people had already chosen where.
bool bulkRemoveWord(Kind kind, const QString &word)
{
    const auto where = askWhere(Text::RemoveWordQuestion(word));
    if (!where)
        return false;
    // Used as a set that ignores case, so "Lake" goes, too. It matches whole entries: removing
    // "lake" keeps "lake|shore".
    Words removed(WordList::of(kind).levels());
    removed.add({word});
    const auto remove = [&](QStringList words) {
        words.removeIf([&](const QString &other) { return !removed.has({other}); });
        return ListChange{.remove = words};
    };
    WordChange change(kind, {Text::RemovingWord, Text::ToRemoveWord}, remove);
    if (change.find()) {
        change.changeAll(*where);
        const bool hasLevels = !WordList::of(kind).words().children(word).empty();
        const auto result = [&](qsizetype items) {
            return items == 0 ? Text::NoItemsWereChanged()
                : items == 1  ? Text::RemovedFromOneItem(word)
                              : Text::RemovedFromItems(word, quint64(items));
        };
        change.tellResult(result, hasLevels ? Text::LevelsBelowStay(word) : QString());
    }
    return true;
}

// Saves the new names first, then changes the items, and only then drops the old names from the
// list, so that a failure in between leaves both in the list.
bool renameWord(Kind kind, const QString &from, const QString &to)
{
    // Stays empty; it only lends its rules for levels to renamed(), so that the search thread
    // needn't touch the shared list.
    const Words list(WordList::of(kind).levels());
    // Each removed word and its new name have the same place in the two lists: from "lake" to
    // "pond", "lake|shore" is paired with "pond|shore".
    const auto rename = [&](const QStringList &words) {
        ListChange change = {.renames = true};
        for (const QString &word : words) {
            if (const QString name = list.renamed(word, from, to); !name.isNull()) {
                change.remove << word;
                change.add << name;
            }
        }
        return change;
    };
    Words others = WordList::of(kind).words();
    // Without this, changing only the case, such as "lake" to "Lake", would count as joining two
    // names.
    others.remove(from);
    // `to` may exist only as the first levels of a longer entry, which has() doesn't find.
    bool isTaken = others.has({to}) || !others.children(to).empty();
    // Looks for `to` or something below it, except for words that the rename itself moves. It sets
    // isTaken on the search thread; the question reads it only after find() has returned.
    const auto lookForNewName = [&](const QStringList &words) {
        isTaken = isTaken || std::ranges::any_of(words, [&](const QString &word) {
            return !list.renamed(word, to, to).isNull() && list.renamed(word, from, to).isNull();
        });
    };
    WordChange change(kind, {Text::RenamingWord, Text::ToRenameWord}, rename);
    if (!change.find(lookForNewName))
        return false; // and the list keeps the old name, so people can try again
    std::optional<ChangeWhere> where;
    const auto question = [&] {
        where = askWhere(Text::RenameWordQuestion(from, to), isTaken ? Text::NamesBecomeOne(to) : QString());
        return where.has_value();
    };
    // `where` is read below without a test, so this may go on only after people have made a
    // choice.
    if (!askAbout(change.items(), question))
        return false;
    const UndoScope step; // the list and all items
    WordListStep inList = WordListStep::of(kind, [&](Words &words) { words.rename(from, to); });
    inList.from = from;
    inList.to = to;
    // `from` and `to` stay empty in this step, so the recent words aren't renamed yet.
    if (!WordListStep{kind, {}, inList.added}.carryOut())
        return false; // before any item has changed
    // The list keeps the old name while items have it, so that people can rename those later.
    if (!change.changeAll(*where))
        inList.gone.clear();
    if (inList.carryOut())
        inList.offerToTakeBack();
    change.tellResult([&](qsizetype items) { return renamedInItemsText(from, to, items); });
    return true;
}
