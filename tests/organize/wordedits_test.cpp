/*
 * Checks that renaming, removing and adding words keeps the word list, the catalog items, the
 * files and the undo history in step. The answer in alerts.button decides how far a change goes:
 * catalogs only, catalogs and files, or nowhere. A recording metadata tool takes the place of real
 * file writing, so a test can compare what the catalog holds with what was sent to each file. The
 * fixture gives the photos their first keywords in the catalog only, so that record starts empty.
 */
#include "catalog/fixtures/samplevolume.h"

#include "catalog/changes/itemchange.h"
#include "catalog/hooks/metadatatool.h"
#include "core/base/undo.h"
#include "core/desktop/fileinfo.h"
#include "organize/words/wordedits.h"
#include "organize/words/wordlist.h"
#include "organize/words/wordprefs.h"
#include "organize/words/wordservices.h"
#include "support/hitoflivesearch.h"

#include <QMutex>
#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using Kind = WordLists::Kind;

namespace {
// Files that contain the same values as the catalog.
struct FilesWithWords : MetadataTool {
    bool canWrite(const QString &) override { return true; }
    // Writes may come from several threads, hence the lock. Changes are kept by file name without
    // folder, and a second write to the same file replaces the first.
    MetadataWritten write(const QString &path, const MetadataChange &change) override
    {
        const QMutexLocker lock(&mutex);
        changes.insert(QFileInfo(path).fileName(), change);
        return {.wroteFile = true};
    }
    QMutex mutex;
    QMap<QString, MetadataChange> changes;
};

class WordEdits : public testing::Test {
protected:
    // Rome and rome are the same word in different case, while Romeo merely begins with it, so a
    // match has to ignore case but cover the whole word.
    WordEdits()
    {
        give("a.jpg", {"Rome", "Animals|Birds"});
        give("b.jpg", {"rome"});
        give("c.jpg", {"Romeo", "Animals|Birds", "Animals|Birds|Owl"}); // the last one hides the second
    }
    // Preferences outlast a single test. Resetting them here works even if an ASSERT ended the
    // test early.
    ~WordEdits() override
    {
        Prefs::keywordDestination.reset();
        Prefs::recentKeywords.reset();
    }

    void give(const QString &name, const QStringList &keywords) const
    {
        ItemChange change;
        change.keywords.add = keywords;
        ASSERT_EQ(changeItem(*disk.at(name), change, ChangeWhere::CatalogOnly), 0);
    }
    // Empties the record while returning its names, so a second call reports only later writes.
    // Look at single changes before calling it. The names are sorted because they are the keys of
    // a QMap.
    QStringList changed() { return std::exchange(files->changes, {}).keys(); }

    SampleLibrary library;
    SampleVolume disk{library, {{"a.jpg"}, {"b.jpg"}, {"c.jpg"}, {"notes.zip"}}};
    AnsweredAlerts alerts;
    Installed<FilesWithWords> files;
    WordServices services;
};
}

TEST_F(WordEdits, RenamingALevelChangesTheListAndAllItems)
{
    WordList &keywords = WordList::of(Kind::Keywords);
    ASSERT_EQ(keywords.change([](Words &words) { return words.add({"Animals|Birds|Owl"}); }), 0);
    alerts.button = "Catalogs Only";
    EXPECT_TRUE(renameWord(Kind::Keywords, "Animals|Birds", "Animals|Aves"));
    // Only the middle level was named, yet the longer path below it changes too. Parents get no
    // line of their own.
    EXPECT_EQ(keywords.words().encode(), "Animals|Aves|Owl\n");
    EXPECT_THAT(disk.at("a.jpg")->xmpMixedKeywordsForDisplay(), UnorderedElementsAre("Animals|Aves", "Rome"));
    EXPECT_THAT(
        disk.at("c.jpg")->xmpMixedKeywordsForDisplay(), UnorderedElementsAre("Animals|Aves|Owl", "Romeo"));
    EXPECT_THAT(changed(), IsEmpty());

    alerts.button = "Cancel";
    EXPECT_FALSE(renameWord(Kind::Keywords, "Animals", "Zoo"));
    EXPECT_EQ(keywords.words().encode(), "Animals|Aves|Owl\n");
}

TEST_F(WordEdits, RenamingIsUndoneInItemsAndInTheListAtOnce)
{
    WordList &keywords = WordList::of(Kind::Keywords);
    UndoManager &history = UndoManager::singleton();
    // With an empty history, canUndo() at the end of each round proves that the list and the items
    // were changed in one step.
    history.removeAllActions(qApp); // the keywords that the photos were given
    const struct {
        const char *to, *renamed, *undone;
    } cases[] = {
        {"Roma", "Oslo\nRoma\n", "later\nOslo\nRome\n"},
        {"Oslo", "Oslo\n", "later\nOslo\nRome\n"}, // which is in the list, too
        {"ROME", "Oslo\nROME\n", "later\nOslo\nRome\n"},
    };
    alerts.button = "Catalogs Only";
    for (const auto &[to, renamed, undone] : cases) {
        // Each round starts from the same two words, whatever the round before left in the list.
        const auto start = [](Words &words) {
            words.clear();
            return words.add({"Rome", "Oslo"});
        };
        ASSERT_EQ(keywords.change(start), 0);
        keywords.addToRecents({"Rome"});
        ASSERT_TRUE(renameWord(Kind::Keywords, "Rome", to));
        EXPECT_EQ(keywords.words().encode(), renamed);
        EXPECT_THAT(keywords.recents(), ElementsAre(to));
        // A word added after the rename must survive undo, so undo can't simply restore the old
        // list. For Roma the list goes from Oslo, Roma to later, Oslo, Rome. In the Oslo case two
        // entries had become one, and both must return.
        ASSERT_EQ(keywords.change([](Words &words) { return words.add({"later"}); }), 0);
        history.undo();
        EXPECT_EQ(keywords.words().encode(), undone);
        EXPECT_THAT(keywords.recents(), ElementsAre("Rome"));
        EXPECT_TRUE(disk.at("a.jpg")->iptcKeywords().contains("Rome"));
        history.redo();
        EXPECT_EQ(keywords.words().encode(), QByteArray("later\n") + renamed);
        EXPECT_TRUE(disk.at("a.jpg")->iptcKeywords().contains(to));
        // Gives the photos back their old word, which the next round needs.
        history.undo();
        EXPECT_FALSE(history.canUndo());
    }
    history.removeAllActions(qApp);
}

TEST_F(WordEdits, AllSpellingsOfAnEntryAreRenamedAndRemoved)
{
    // The same é as one character, as e with a combining accent and a trailing space, and as the
    // upper level of a path. All three count as one entry.
    give("a.jpg", {"Caf\u00e9"});
    give("b.jpg", {"cafe\u0301 "});
    give("c.jpg", {"Cafe\u0301|New  York"});
    alerts.button = "Catalogs Only";
    EXPECT_TRUE(renameWord(Kind::Keywords, "Caf\u00e9", "Bar"));
    EXPECT_THAT(disk.at("a.jpg")->iptcKeywords(), Contains("Bar"));
    EXPECT_THAT(disk.at("b.jpg")->iptcKeywords(), ElementsAre("rome", "Bar"));
    // The double space in the level below becomes a single one, although only the level above was
    // renamed.
    EXPECT_THAT(disk.at("c.jpg")->xmpMixedKeywordsForDisplay(), Contains("Bar|New York"));

    give("b.jpg", {" Rome  "});
    EXPECT_TRUE(bulkRemoveKeyword("Rome"));
    // The photo was given both "rome" and " Rome  ", and one removal takes away either spelling.
    EXPECT_THAT(disk.at("b.jpg")->iptcKeywords(), ElementsAre("Bar"));
    EXPECT_EQ(alerts.shown.last().information, "");

    WordList &keywords = WordList::of(Kind::Keywords);
    ASSERT_EQ(keywords.change([](Words &words) { return words.add({"Animals|Birds"}); }), 0);
    EXPECT_TRUE(bulkRemoveKeyword("Animals"));
    EXPECT_EQ(alerts.shown.last().information, "Levels below 'Animals' were not included.");
}

TEST_F(WordEdits, TagsAreRenamedAndRemovedLikeKeywords)
{
    Prefs::keywordDestination.set(KeywordDestination::Both);
    const ItemRef photo = disk.at("a.jpg");
    giveWords(Kind::Keywords, {"urgent", "paid"}, {photo});
    alerts.button = "Catalogs and Files";
    EXPECT_TRUE(renameWord(Kind::Keywords, "urgent", "later"));
    // The photo counts once, although the word was changed in both its keywords and its tags.
    EXPECT_EQ(alerts.shown.last().message, "'urgent' is now 'later' in one item.");
    EXPECT_THAT(photo->finderTags(), ElementsAre("later", "paid"));
    EXPECT_THAT(photo->iptcKeywords(), Contains("later"));
    EXPECT_TRUE(bulkRemoveKeyword("later"));
    EXPECT_THAT(photo->finderTags(), ElementsAre("paid"));
    // Asks for the tags by path, so this doesn't rely on what the catalog item says.
    EXPECT_THAT(feCopyItemTags(photo->POSIXPath(), false), "paid");
}

TEST_F(WordEdits, TheListKeepsAnOldNameWhileOfflineItemsHaveIt)
{
    WordList &keywords = WordList::of(Kind::Keywords);
    ASSERT_EQ(keywords.change([](Words &words) { return words.add({"Rome"}); }), 0);
    alerts.button = "Catalogs and Files";
    disk.isMounted = false;
    EXPECT_TRUE(renameWord(Kind::Keywords, "Rome", "Roma"));
    EXPECT_EQ(alerts.shown.last().message, "No items were changed.");
    // The items couldn't be changed and still have Rome, so the list keeps it beside the new name.
    // The call returns true nevertheless, and repeating it with the disk mounted completes the
    // rename.
    EXPECT_EQ(keywords.words().encode(), "Roma\nRome\n");
    disk.isMounted = true;
    EXPECT_TRUE(renameWord(Kind::Keywords, "Rome", "Roma"));
    // The first rename showed two alerts, a question and a result, so index 2 is the question of
    // the second. Roma exists by then because the first attempt added it to the list.
    EXPECT_TRUE(alerts.shown.at(2).information.startsWith("'Roma' already exists."));
    EXPECT_EQ(keywords.words().encode(), "Roma\n");
    EXPECT_THAT(disk.at("b.jpg")->iptcKeywords(), ElementsAre("Roma"));
}

TEST_F(WordEdits, RenamingWarnsIfOtherItemsAlreadyHaveTheNewName)
{
    const struct {
        const char *from, *to;
        bool warns;
    } cases[] = {
        {"Rome", "Romeo", true}, // which isn't in the list
        {"Rome", "Animals", true}, // has words below it
        {"Rome", "ROME", false},
        {"Rome", "Lima", false},
        {"Animals|Birds|Owl", "Animals|Owl", false},
    };
    // Cancelling leaves the items as they were, so no case affects the next. That is also why each
    // call returns false.
    alerts.button = "Cancel";
    for (const auto &[from, to, warns] : cases) {
        EXPECT_FALSE(renameWord(Kind::Keywords, from, to));
        EXPECT_EQ(alerts.shown.last().information.contains("already exists"), warns) << to;
    }
}

TEST_F(WordEdits, ARenamedPersonKeepsTheirPlaceAndFaces)
{
    ASSERT_EQ(changeItem(*disk.at("a.jpg"), {{.people = {.add = {"Ann", "Bo"}}}}), 0);
    alerts.button = "Catalogs and Files";
    EXPECT_TRUE(renameWord(Kind::People, "Ann", "Ann Lee"));
    // The file gets one change marked as a rename, not an unrelated removal and addition. In the
    // catalog, Ann Lee stays ahead of Bo, where Ann was.
    EXPECT_EQ(files->changes.value("a.jpg").people,
        (ListChange{.add = {"Ann Lee"}, .remove = {"Ann"}, .renames = true}));
    EXPECT_EQ(disk.at("a.jpg")->xmpPersonsArray(), QStringList({"Ann Lee", "Bo"}));
}

TEST_F(WordEdits, RemovingAffectsExactlyTheWordAndCountsMissingFiles)
{
    alerts.button = "Catalogs and Files";
    EXPECT_TRUE(bulkRemoveKeyword("ROME"));
    // The removal names the spelling that the item has, not the one that was asked for. This must
    // come before changed(), which empties the record.
    EXPECT_EQ(files->changes.value("b.jpg").keywords.remove, QStringList("rome"));
    EXPECT_THAT(changed(), ElementsAre("a.jpg", "b.jpg"));

    disk.isMounted = false;
    EXPECT_TRUE(bulkRemoveKeyword("Romeo"));
    EXPECT_EQ(alerts.shown.last().information,
        "One item was not changed because its file is not available. You can repeat this later.");
    // Without its file the item keeps the word in the catalog too, so that the removal can be
    // repeated later.
    EXPECT_TRUE(disk.at("c.jpg")->iptcKeywords().contains("Romeo"));
    EXPECT_EQ(disk.timesAskedFor, 0);
}

TEST_F(WordEdits, NewKeywordsAreReplacedByThePreferredOnes)
{
    const ItemList items = {disk.at("a.jpg"), disk.at("notes.zip")};
    const struct {
        KeywordDestination destination;
        bool toKeywords, toTags;
    } cases[] = {
        {KeywordDestination::Keywords, true, false},
        {KeywordDestination::Tags, false, true},
        {KeywordDestination::Both, true, true},
    };
    for (const auto &[destination, toKeywords, toTags] : cases) {
        Prefs::keywordDestination.set(destination);
        // Every destination gets its own word, since those from earlier rounds are still on the
        // items and would otherwise satisfy the checks.
        const QString word = "word" + QString::number(int(destination));
        giveWords(Kind::Keywords, {word}, items);
        // If nothing was written, value() gives an empty change, which is the expected result for
        // tags alone.
        EXPECT_EQ(files->changes.value("a.jpg").keywords.add.contains(word), toKeywords);
        EXPECT_EQ(disk.at("a.jpg")->finderTags().contains(word), toTags);
        EXPECT_EQ(WordList::of(Kind::Keywords).recents().value(0), word);
        changed();
    }
    Prefs::keywordDestination.reset();
    // A search hit for the same file as a.jpg, but not its catalog item. Neither it nor the
    // archive can be given people.
    const ItemRef hit = std::make_shared<HitOfLiveSearch>(disk.at("a.jpg")->realFinderPath());
    for (const ItemRef &refused : {disk.at("notes.zip"), hit}) {
        // Old alerts have to go first, so that entry 0 belongs to this round.
        alerts.shown.clear();
        giveWords(Kind::People, {"Ada"}, {refused});
        EXPECT_EQ(alerts.shown.value(0).message, "Nothing was added.");
    }
}
