/*
 * Drives the word windows and the tree model behind them with key presses, drops and direct calls,
 * then checks both what is shown and what is stored. A test sets alerts.button before the step
 * that asks a question and reads alerts.shown afterwards. Lists, replacements and undo history are
 * reached through shared objects, so a window and its test see the same data. Some results arrive
 * only through the event loop, which is why those checks wait with qWaitFor.
 */
#include "catalog/fixtures/samplevolume.h"

#include "controls/commands/commands.h"
#include "controls/commands/itemwindows.h"
#include "controls/editors/tokenfield.h"
#include "core/base/undo.h"
#include "core/files/fileengine.h"
#include "organize/windows/quickwords.h"
#include "organize/windows/replacementswindow.h"
#include "organize/windows/wordtreemodel.h"
#include "organize/windows/wordwindow.h"
#include "organize/words/wordlist.h"
#include "organize/words/wordprefs.h"
#include "search/query/findquery.h"
#include "support/dialogs.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLineEdit>
#include <QListWidget>
#include <QMimeData>
#include <QTableWidget>
#include <QTest>
#include <QTreeView>
#include <gmock/gmock.h>

using testing::ElementsAre;
using Kind = WordLists::Kind;

namespace {
// Stands in for the real windows so that a Find command leaves its word in a list. Only the value
// of the first row is noted, so a query must have at least one.
struct NotedSearches : ItemWindows {
    void runQuery(const findQueryRecord &query) override { words << query.rows.at(0).value; }
    QStringList words;
};

class WordWindows : public testing::Test {
protected:
    // Replaces the keywords file without going through WordList, with one path per line and "|"
    // between levels. ASSERT_EQ leaves only this helper on failure, not the calling test.
    void write(const QByteArray &words) const
    {
        library.makeFolder("Shared.Database.Information");
        ASSERT_EQ(feSaveFile(library.path("Shared.Database.Information/Keywords.txt"), words), 0);
    }
    // Encodes the list again instead of reading the file, so expected texts must have the order
    // and form that the list produces.
    static QByteArray stored() { return WordList::of(Kind::Keywords).words().encode(); }

    SampleLibrary library;
    AnsweredAlerts alerts;
    Installed<NotedSearches> windows;
};

// Walks depth-first and skips what is below collapsed rows. Rows come from the model, so a filter
// is noticed only if the model itself drops rows; rows hidden by the view would still be listed.
QStringList shownBelow(const QTreeView &tree, const QModelIndex &parent = {})
{
    QStringList rows;
    for (int row = 0; row < tree.model()->rowCount(parent); ++row) {
        const QModelIndex index = tree.model()->index(row, 0, parent);
        rows << index.data().toString();
        if (tree.isExpanded(index))
            rows += shownBelow(tree, index);
    }
    return rows;
}
}

TEST_F(WordWindows, CanBeEditedFilteredAndSearchedWithTheKeyboard)
{
    write("Animals|Birds|Owl\nanimals|Cats\nRome\nÄpfel\n");
    QSRKeywordsController window;
    window.showGUI();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    auto &tree = *window.findChild<QTreeView *>();
    // "Animals|…" and "animals|…" share one top row because case is ignored, and Ä is sorted with
    // A, before R.
    EXPECT_THAT(shownBelow(tree), ElementsAre("Animals", "Äpfel", "Rome"));

    auto &filter = *window.findChild<QLineEdit *>();
    QTest::keyClicks(&filter, "owl");
    // The match is on the third level, so its parents stay and are opened, while Cats and the
    // other branches disappear.
    EXPECT_THAT(shownBelow(tree), ElementsAre("Animals", "Birds", "Owl"));
    filter.clear(); // the found word stays visible

    tree.setFocus();
    QTest::keyClick(&tree, Qt::Key_End);
    ASSERT_TRUE(Commands::run("renameItem"));
    // The editor exists only after the command has run, so it has to be fetched here. End had
    // moved to the last row, Rome.
    QWidget *editor = QApplication::focusWidget();
    QTest::keyClicks(editor, "Roma");
    alerts.button = "Catalogs Only";
    QTest::keyClick(editor, Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([&] { return stored().contains("Roma\n"); }));
    EXPECT_FALSE(stored().contains("Rome"));
    EXPECT_THAT(shownBelow(tree), ElementsAre("Animals", "Birds", "Owl", "Cats", "Äpfel", "Roma"));

    write("Animals|Birds|Owl\nOslo\n"); // like another computer
    alerts.button = "Delete";
    QTest::keyClick(&tree, Qt::Key_Home);
    QTest::keyClick(&tree, Qt::Key_Delete);
    EXPECT_EQ(alerts.shown.last().message, "Delete 'Animals' and everything below it from the list?");
    // The deletion applies to the newly written content: Oslo survives, and Roma from the earlier
    // state doesn't return.
    EXPECT_EQ(stored(), "Oslo\n");
    UndoManager::singleton().undo();
    EXPECT_EQ(stored(), "Animals|Birds|Owl\nOslo\n");
    UndoManager::singleton().redo();
    EXPECT_THAT(shownBelow(tree), ElementsAre("Oslo"));
    for (QAction *command : tree.actions()) {
        if (command->text().startsWith("Find"))
            command->trigger();
    }
    EXPECT_THAT(windows->words, ElementsAre("Oslo"));
}

TEST_F(WordWindows, KeywordsCanBeDraggedToFieldsAndBetweenLevels)
{
    WordTreeModel tree(Kind::Keywords);
    Words words;
    words.add({"Animals|Birds|Owl", "Zoo"});
    tree.setWords(words);
    QStringList renamed;
    // Old and new name are appended in turn, so one move gives exactly two entries.
    tree.renamed = [&](const QString &from, const QString &to) { renamed << from << to; };

    const QModelIndex birds = tree.indexOf("animals|birds"), zoo = tree.indexOf("Zoo");
    const std::unique_ptr<QMimeData> drag(tree.mimeData({birds}));
    EXPECT_THAT(
        VextalTokenField::namesIn(*drag, VextalTokenField::keywordsType), ElementsAre("Animals|Birds"));
    // A word can't be dropped on itself, on the parent it already has or on a word below it, which
    // would make a loop. Row and column -1 mean "onto the target".
    for (const QModelIndex &target : {birds, tree.indexOf("Animals"), tree.indexOf("Animals|Birds|Owl")})
        EXPECT_FALSE(tree.canDropMimeData(drag.get(), Qt::MoveAction, -1, -1, target));
    ASSERT_TRUE(tree.canDropMimeData(drag.get(), Qt::MoveAction, -1, -1, zoo));
    tree.dropMimeData(drag.get(), Qt::MoveAction, -1, -1, zoo);
    // The move is reported with a delay. The last level is kept: Animals|Birds dropped on Zoo
    // becomes Zoo|Birds.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !renamed.isEmpty(); }));
    EXPECT_THAT(renamed, ElementsAre("Animals|Birds", "Zoo|Birds"));
}

TEST_F(WordWindows, AWordThatIsAddedAgainStaysUnderThePointer)
{
    WordList &keywords = WordList::of(Kind::Keywords);
    keywords.addToRecents({"Rome", "Oslo", "Kyiv"});
    TavQuickTagController window;
    window.showGUI();
    const auto second = [&] { return window.findChild<QListWidget *>()->item(1)->text(); };
    EXPECT_EQ(second(), "Oslo");
    // The recents are now Oslo, Rome, Kyiv, but the open window keeps its rows. Bern then makes
    // them Bern, Oslo, Rome, Kyiv. After Rome they are Rome, Bern, Oslo, Kyiv, which shows only
    // once the window is reopened.
    keywords.addToRecents({"Oslo"}); // like a click
    EXPECT_EQ(second(), "Oslo");
    keywords.addToRecents({"Bern"});
    EXPECT_EQ(second(), "Oslo"); // the second to last
    keywords.addToRecents({"Rome"});
    window.close();
    window.showGUI();
    EXPECT_EQ(second(), "Bern");
    Prefs::recentKeywords.reset();
}

TEST_F(WordWindows, ReplacementsCanBeTypedFromCellToCell)
{
    TextReplacements &replacements = TextReplacements::singleton();
    ASSERT_EQ(replacements.change([](auto &texts) { texts.insert("zz", "last"); }), 0);
    VXTextReplacementsController window;
    window.showGUI();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (QAbstractButton *button : window.findChildren<QAbstractButton *>()) {
        if (button->toolTip() == "New replacement")
            button->click();
    }
    QTest::keyClicks(QApplication::focusWidget(), "kr");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    // The code is stored as soon as its cell is left, before there is a text. Focus is then in the
    // text cell of the same row, although "zz" is also in the table.
    ASSERT_TRUE(QTest::qWaitFor([&] { return replacements.texts().contains("kr"); }));
    QTest::keyClicks(QApplication::focusWidget(), "Kind regards");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    EXPECT_TRUE(QTest::qWaitFor([&] { return replacements.texts().value("kr") == "Kind regards"; }));
    EXPECT_EQ(replacements.texts().value("zz"), "last");
}

TEST_F(WordWindows, ACodeCannotContainTheDelimiter)
{
    TextReplacements &replacements = TextReplacements::singleton();
    ASSERT_EQ(replacements.change([](auto &texts) { texts.insert("a.b", "text"); }), 0);
    VXTextReplacementsController window;
    window.showGUI();
    auto &table = *window.findChild<QTableWidget *>();
    ASSERT_EQ(table.rowCount(), 1);
    // True means only that the window reacted, either with an alert or by storing the code. The
    // checks after each call tell which of the two happened.
    const auto typeCode = [&](const QString &code) {
        const qsizetype told = alerts.shown.size();
        table.item(0, 0)->setText(code);
        return QTest::qWaitFor(
            [&] { return alerts.shown.size() > told || replacements.texts().contains(code); });
    };
    EXPECT_TRUE(typeCode("c*d"));
    EXPECT_EQ(table.item(0, 0)->text(), "a.b");
    EXPECT_TRUE(typeCode("c.d"));
    EXPECT_EQ(replacements.texts(), TextReplacements::Texts({{"c.d", "text"}}));

    auto &delimiter = *window.findChild<QLineEdit *>();
    // "." is refused because the code "c.d" contains it, and an empty delimiter is refused as
    // well. setText doesn't emit editingFinished, so the signal is sent by hand.
    for (const auto &[typed, kept] : {std::pair{".", "*"}, {"", "*"}, {"#", "#"}}) {
        delimiter.setText(typed);
        Q_EMIT delimiter.editingFinished();
        EXPECT_EQ(delimiter.text(), kept);
    }
    Prefs::replacementDelimiter.reset();
}
