/*
 * Checks keyword trees whose levels are separated by a bar, the reading and importing of their
 * text form, and the files in which such lists are shared. The first tests work on values in
 * memory: wordsOf builds a list, and paths shows one level of it at a time. The tests with the
 * SharedLists fixture use a test database on disk. They typically write a file directly, as
 * another computer would, then go through the lists and compare the bytes left in the file.
 * Changes are passed as functions that edit the content, and the result is an error number with 0
 * for success.
 */
#include "catalog/fixtures/testdatabase.h"

#include "core/files/fileengine.h"
#include "organize/words/textreplacements.h"
#include "organize/words/wordimport.h"
#include "organize/words/wordlist.h"
#include "organize/words/wordservices.h"

#include <cerrno>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

// Adds the lines in one call. Their order doesn't matter for the expectations about the tree,
// because siblings come back sorted.
static Words wordsOf(const QStringList &lines)
{
    Words words;
    words.add(lines);
    return words;
}

// Lists the direct children of parent, or the top level if parent is empty, with their full paths.
// A bar at the end marks a child that has children itself, so "Animals|" turning into "Animals"
// means that nothing is left below it.
static QStringList paths(const Words &words, const QString &parent = {})
{
    QStringList paths;
    for (const Words::Child &child : words.children(parent))
        paths << child.path + (child.hasChildren ? "|" : "");
    return paths;
}

TEST(Words, AreSuggestedFromTheBeginningOfAnyLevelOrWord)
{
    // "Owls" and "owls" differ only in case and must give a single suggestion, in the spelling
    // that was added first.
    const Words words =
        wordsOf({"Animals|Birds|Snowy Owl", "Owls", "Bowling", "Café au lait", "owls", "Straße"});
    // For "OW", the entry that begins with the typed text comes before the one where a later word
    // does, and "Bowling" is missing because "ow" is in the middle of its word. Typed text may
    // continue across a bar, and an accent typed as a separate combining character must still
    // match. Blank text suggests nothing rather than the whole list.
    const struct {
        const char *typed;
        QStringList suggestions;
    } cases[] = {
        {"OW", {"Owls", "Animals|Birds|Snowy Owl"}},
        {"bir", {"Animals|Birds|Snowy Owl"}},
        {"animals|bi", {"Animals|Birds|Snowy Owl"}},
        {"cafe\u0301", {"Café au lait"}},
        {"STRA", {"Straße"}},
        {"ling", {}},
        {"", {}},
        {"\n", {}},
    };
    for (const auto &[typed, suggestions] : cases)
        EXPECT_EQ(words.suggestions(typed, 50), suggestions) << typed;
    // The limit must apply after ranking: both owls match "o", and the better match has to
    // survive.
    EXPECT_EQ(words.suggestions("o", 1), QStringList("Owls"));
}

TEST(Words, KeepTheSpellingOfLevelsThatAreNotRenamed)
{
    // The word is compared with "from" regardless of case, but "from" and "to" are compared
    // exactly, level by level. In the first case "Places" is the same in both, so the word keeps
    // its own "places", while "Italy" becomes "Italia". In the second, a change of case alone
    // still counts as a renaming. The last two move a word up or down, and the levels below it
    // follow.
    const struct {
        const char *word, *from, *to, *renamed;
    } cases[] = {
        {"places|italy", "Places|Italy", "Places|Italia", "places|Italia"},
        {"PLACES|italy|rome", "Places|Italy", "Places|ITALY", "PLACES|ITALY|rome"},
        {"places|italy|rome", "Places|Italy", "Italy", "Italy|rome"},
        {"italy|rome", "Italy", "Places|Italy", "Places|Italy|rome"},
    };
    // An empty list is enough here, because the result depends on the three arguments and not on
    // the words in the list.
    for (const auto &[word, from, to, renamed] : cases)
        EXPECT_EQ(Words().renamed(word, from, to), renamed);
}

TEST(Words, KeepTheirLevelsWhenRenamedAndRemoved)
{
    Words words =
        wordsOf({"Animals|Birds|Owl", "Animals|Birds", "Animal", "Animals Of Rome", "Animals|Cats"});
    // Comparing whole lines would put "Animals Of Rome" between "Animals" and "Animals|Birds",
    // since a space sorts before a bar. Levels must be compared one by one to keep a parent next
    // to its children.
    EXPECT_THAT(paths(words), ElementsAre("Animal", "Animals|", "Animals Of Rome"));
    // "Zoo" doesn't exist yet and has to be created on the way, and "Owl" must move along with its
    // parent.
    words.rename("Animals|Birds", "Zoo|Aves");
    EXPECT_THAT(paths(words), ElementsAre("Animal", "Animals|", "Animals Of Rome", "Zoo|"));
    EXPECT_THAT(paths(words, "Zoo|Aves"), ElementsAre("Zoo|Aves|Owl"));
    words.remove("Animals|Cats"); // the level above stays, although the file never listed it
    EXPECT_THAT(paths(words), ElementsAre("Animal", "Animals", "Animals Of Rome", "Zoo|"));
    words.remove("Zoo");
    words.remove("Zoo|Aves"); // people selected it together with its parent
    EXPECT_EQ(words.encode(), "Animal\nAnimals\nAnimals Of Rome\n");
    words = wordsOf({"Places|Italy|Rome"});
    // Moving the last word out of "Places|Italy" must not delete the levels it came from. The
    // encoded text has no separate line for "Places", because "Places|Italy" already implies it.
    words.rename("Places|Italy|Rome", "Rome");
    EXPECT_EQ(words.encode(), "Places|Italy\nRome\n");
}

TEST(Words, AreRecognizedAsAWholeByLevelOrByBeginning)
{
    // Unlike suggestions, this needs complete levels: a single level at any depth or a path from
    // the top. "Owl" is just one word of the level "Snowy Owl", and "Animals|Snowy" stops in the
    // middle of a level.
    const Words words = wordsOf({"Animals|Snowy Owl"});
    for (const char *known : {"animals", "Snowy Owl", "Animals|Snowy owl", "Animals"})
        EXPECT_TRUE(words.contains(known)) << known;
    for (const char *unknown : {"Owl", "Snowy", "Snowy Owl|Animals", "Animals|Snowy", ""})
        EXPECT_FALSE(words.contains(unknown)) << unknown;
    Words more = words;
    EXPECT_FALSE(more.addUnknown({"Animals", "snowy owl"}));
    // The order matters: once "Animals|Cats" has been added, "Cats" is known as a level, so it
    // doesn't become a word at the top.
    EXPECT_TRUE(more.addUnknown({"Rome", "Animals|Cats", "Cats"}));
    EXPECT_THAT(paths(more), ElementsAre("Animals|", "Rome"));
}

TEST(Words, AreReadOnlyFromListsOfWords)
{
    const auto decode = [](const QByteArray &file) { return Words::decode(file, Words::Levels::Many); };
    // The byte order mark, surrounding blanks, and empty lines or levels are dropped, and repeated
    // spaces become one. The last line therefore has two levels, although it contains two bars.
    const auto read = decode("\xEF\xBB\xBFRome\r\n\n || \n  Two   words |\t| x\n");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->encode(), "Rome\nTwo words|x\n");
    // Refused are a byte that isn't valid UTF-8, a zero byte, a line that is too long, and too
    // many lines, even if they are empty. The explicit size 3 is needed because the literal would
    // otherwise end at the zero byte and be a valid "a".
    for (const QByteArray &file : {QByteArray("Rom\xE9\n"), QByteArray("a\0b", 3), QByteArray(5000, 'x'),
             QByteArray("\n").repeated(Words::most + 1)})
        EXPECT_FALSE(decode(file));
}

TEST(Words, AreImportedWithLevelsFromLinesOrTabs)
{
    const auto imported = [](const QByteArray &file) { return wordsOfTextFile(file).join(", "); };
    // The number of leading tabs is the depth, so "Cats" with one tab goes back up and becomes a
    // sibling of "Birds".
    EXPECT_EQ(imported("Animals\r\n\tBirds\r\n\t\tOwl\r\n\tCats\r\nRome\r\n"),
        "Animals, Animals|Birds, Animals|Birds|Owl, Animals|Cats, Rome");
    // Indentation without a line above it adds no empty levels. A tab between two words separates
    // levels, as a bar does.
    EXPECT_EQ(imported("\t\tOwl\nAnimals|Birds\nZoo\tCats \n\n"), "Owl, Animals|Birds, Zoo|Cats");
    // UTF-16 with a byte order mark. The literal is split after \xFE because the A would otherwise
    // be taken as another digit of that number.
    EXPECT_EQ(imported(QByteArray("\xFF\xFE"
                                  "A\0\n\0"
                                  "B\0",
                  8)),
        "A, B");
    EXPECT_EQ(imported("M\xFCnchen\r\nCaf\xE9\r\n"), "München, Café"); // as Windows saves it
    // The beginning of a JPEG picture, chosen by mistake, must not turn into words.
    EXPECT_EQ(imported(QByteArray("\xFF\xD8\xFF\xE0\0\x10JFIF\0\n", 12)), "");
}

namespace {
class SharedLists : public testing::Test {
protected:
    SharedLists() { database.open(); }

    QString path(const QString &name) { return database.path("Shared.Database.Information/" + name); }
    // Creates the folder first, since a test may write before the lists have saved anything. A
    // failed assertion leaves this function but not the test that called it.
    void write(const QString &name, const QByteArray &content)
    {
        database.makeFolder("Shared.Database.Information");
        ASSERT_EQ(feSaveFile(path(name), content), 0);
    }
    QByteArray content(const QString &name)
    {
        QByteArray content;
        feLoadFile(path(name), &content);
        return content;
    }

    // Members are created in this order, so the services exist before the lists are asked for. The
    // database is opened after that, in the constructor's body.
    TestDatabase database;
    WordServices services;
    std::shared_ptr<WordLists> lists = ask<WordLists>();
    WordList &keywords = WordList::of(WordList::Kind::Keywords);
};
}

TEST_F(SharedLists, ReadChangesFromOtherComputers)
{
    lists->wereGiven(WordLists::Kind::Keywords, {"Rome"});
    EXPECT_EQ(content("Keywords.txt"), "Rome\n");
    write("Keywords.txt", "Oslo\nRome\n");
    EXPECT_THAT(lists->suggestions(WordLists::Kind::Keywords, "os"), ElementsAre("Oslo"));
    // "Oslo" and "Rome" are now gone from the file. "Berlin" must be added to what the file
    // contains at that moment, because saving a remembered list would bring both back.
    write("Keywords.txt", "Paris\n");
    lists->wereGiven(WordLists::Kind::Keywords, {"Berlin"});
    EXPECT_EQ(content("Keywords.txt"), "Berlin\nParis\n");
    // The recent words are kept apart from the file: "Rome" is still there, after the newer
    // "Berlin".
    EXPECT_THAT(keywords.recents().mid(0, 2), ElementsAre("Berlin", "Rome"));
}

TEST_F(SharedLists, DoNotChangeAFileTheyCannotRead)
{
    const QByteArray damaged("Rom\xE9\n");
    write("Keywords.txt", damaged);
    write("TextReplacements.xml", damaged);
    // If an unreadable file were treated as an empty list, this change would overwrite everybody's
    // words with "x".
    EXPECT_NE(keywords.change([](Words &words) { return words.add({"x"}); }), 0);
    EXPECT_NE(TextReplacements::singleton().change([](auto &texts) { texts.insert("a", "b"); }), 0);
    EXPECT_THAT(lists->suggestions(WordLists::Kind::Keywords, "ro"), IsEmpty());
    EXPECT_EQ(content("Keywords.txt"), damaged);
    EXPECT_EQ(content("TextReplacements.xml"), damaged);
}

// Otherwise, everybody who can open the database could read the private file.
TEST_F(SharedLists, NeitherReadNorReplaceALinkToAnotherFile)
{
    write("private.txt", "secret\n");
    // Creates the file, which has to exist so that it can be removed and replaced by the link.
    lists->wereGiven(WordLists::Kind::Keywords, {"Rome"});
    const QString list = path("Keywords.txt");
    ASSERT_TRUE(QFile::remove(list) && QFile::link(path("private.txt"), list));
    EXPECT_THAT(lists->suggestions(WordLists::Kind::Keywords, "s"), IsEmpty());
    EXPECT_EQ(keywords.change([](Words &words) { return words.add({"x"}); }), ELOOP);
    // Saving by renaming a new file over the old one would leave the private file alone, but
    // replace the link. That must not happen either.
    EXPECT_TRUE(QFileInfo(list).isSymLink());
    EXPECT_EQ(content("private.txt"), "secret\n");
}

TEST_F(SharedLists, CanBeEmptiedButNotGrowTooLargeToRead)
{
    write("Keywords.txt", "Rome\n");
    // Returning true reports that the words were changed and have to be saved.
    const auto removeRome = [](Words &words) {
        words.remove("Rome");
        return true;
    };
    EXPECT_EQ(keywords.change(removeRome), 0);
    EXPECT_EQ(content("Keywords.txt"), "");

    lists->wereGiven(WordLists::Kind::Keywords, {"Oslo"});
    const auto importTooMany = [](Words &words) {
        QStringList many;
        // Counting from 0 up to and including Words::most gives one word more than allowed.
        for (qsizetype i = 0; i <= Words::most; ++i)
            many << QString::number(i);
        return words.add(many);
    };
    EXPECT_NE(keywords.change(importTooMany), 0);
    EXPECT_EQ(content("Keywords.txt"), "Oslo\n");
    // The list in memory must also be without the refused words, or it would differ from the file.
    EXPECT_EQ(keywords.words().count(), 1);
}

TEST_F(SharedLists, LoseNothingWhenSeveralProgramsChangeThemAtOnce)
{
    constexpr int programs = 4, changes = 25;
    std::vector<std::thread> threads;
    for (int program = 0; program < programs; ++program) {
        // Each thread has its own SharedFile, so that they compete for the file like separate
        // programs.
        threads.emplace_back([program] {
            SharedFile file("Numbers.txt", 1 << 20);
            QByteArray content;
            const auto take = [&](const QByteArray &read) {
                content = read;
                return true;
            };
            for (int i = 0; i < changes; ++i) {
                // Gives each thread its own numbers, such as 25 to 49 for the second one, so no
                // two lines are equal.
                const QByteArray line = QByteArray::number(program * changes + i) + '\n';
                int error = EBUSY; // people try again if the others took too long
                while (error == EBUSY)
                    error = file.change(take, [&] { return content += line; });
                EXPECT_EQ(error, 0);
            }
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    // If a program wrote back content that it had read before another one's change, there would be
    // fewer than 4 * 25 = 100 lines.
    EXPECT_EQ(content("Numbers.txt").count("\n"), programs * changes);
}
