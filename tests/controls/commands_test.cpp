/*
 * Checks which object runs a command, when a text field handles it or its key itself, and how menu
 * items run and undo commands. Commands::offer ties a command's name to an object, and
 * Commands::run tries the offers from the focused widget outward to its window and the program.
 * Tests that depend on the focus therefore show a window and wait until it is active before they
 * set it.
 */
#include "controls/commands/commands.h"
#include "controls/commands/itemmenus.h"
#include "core/base/undo.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QSpinBox>
#include <QTest>
#include <QTextEdit>
#include <gtest/gtest.h>

TEST(Commands, TheObjectNearestToTheFocusRunsThem)
{
    QObject program;
    QWidget window;
    auto *list = new QListWidget(&window);
    auto *other = new QListWidget(&window);
    auto *field = new QLineEdit("words", &window);
    QString answered;
    Commands::offer(&program, "selectAll", [&] { answered = "program"; });
    Commands::offer(&window, "selectAll", [&] { answered = "window"; });
    Commands::offer(list, "selectAll", [&] { answered = "list"; });
    const auto whoAnswers = [&] {
        answered.clear();
        Commands::run("selectAll");
        return answered.toStdString();
    };
    // The window isn't shown yet, so nothing has the focus and only the program's offer is left.
    EXPECT_EQ(whoAnswers(), "program");

    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    list->setFocus();
    EXPECT_EQ(whoAnswers(), "list");
    // This list offers nothing itself, so the command moves on to the window around it.
    other->setFocus();
    EXPECT_EQ(whoAnswers(), "window");
    field->setFocus();
    // Makes sure that the selection found below can only come from the command.
    field->deselect();
    EXPECT_EQ(whoAnswers(), "");
    EXPECT_EQ(field->selectedText(), "words");
    EXPECT_FALSE(Commands::run("nobodyOffersThis"));
}

TEST(Commands, SelectedTextCanBeCopiedEvenIfItCannotBeEdited)
{
    QWidget window;
    auto *text = new QTextEdit("a caption", &window);
    text->setReadOnly(true);
    Commands::offer(&window, "copy", [] { QApplication::clipboard()->setText("an item"); });
    // Does nothing on purpose: if the window got this command instead of the text, nothing would
    // be selected and the second copy would give "an item" again.
    Commands::offer(&window, "selectAll", [] {});
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    text->setFocus();
    Commands::run("copy");
    EXPECT_EQ(QApplication::clipboard()->text(), "an item");
    Commands::run("selectAll");
    Commands::run("copy");
    EXPECT_EQ(QApplication::clipboard()->text(), "a caption");
}

TEST(Commands, NumberFieldsUndoOnlyWhatWasTypedInThem)
{
    QWidget window;
    auto *number = new QSpinBox(&window);
    int undone = 0;
    Commands::offer(&window, "undo", [&] { ++undone; });
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    number->setFocus();
    // Qt sends this kind of event to ask the focused widget whether it wants a key before a
    // shortcut gets it. True means that the command may have the key.
    const QKeyEvent key(QEvent::ShortcutOverride, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_TRUE(Commands::fieldLeavesKeyAlone(key));

    QTest::keyClicks(number, "7");
    // Now there is typing to undo, so the field keeps Ctrl+Z. It returns to "0" without the
    // window's undo being called.
    EXPECT_FALSE(Commands::fieldLeavesKeyAlone(key));
    Commands::run("undo");
    EXPECT_EQ(number->text(), "0");
    EXPECT_EQ(undone, 0);
}

TEST(Commands, FieldsDoNotDeleteTextWithTheKeysOfCommands)
{
    QWidget window;
    auto *field = new QLineEdit("tulips", &window);
    auto *list = new QListWidget(&window);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    // On Linux, a QLineEdit deletes text with Ctrl+U and Ctrl+K, so those keys must go to the
    // commands. Ctrl+A stays with the field, as it only selects. With the list focused, no field
    // is asked.
    for (const auto &[key, isForCommand] :
        {std::pair(Qt::Key_U, true), {Qt::Key_K, true}, {Qt::Key_A, false}}) {
        SCOPED_TRACE(key);
        const QKeyEvent event(QEvent::ShortcutOverride, key, Qt::ControlModifier);
        field->setFocus();
        EXPECT_EQ(Commands::fieldLeavesKeyAlone(event), isForCommand);
        list->setFocus();
        EXPECT_FALSE(Commands::fieldLeavesKeyAlone(event));
    }
}

TEST(Commands, MenuItemsAreGrayOnlyWhileTheirMenuIsOpen)
{
    QObject program;
    bool enabled = false;
    int runs = 0;
    Commands::offer(
        &program, "count", [&] { ++runs; }, [&] { return enabled; });
    QMenu menu;
    QAction *item = Commands::addTo(&menu, "Count", "count");
    menu.popup({});
    EXPECT_FALSE(item->isEnabled());
    menu.hide();
    // The condition still says no, so the command must not run even though the menu is closed.
    item->trigger();
    EXPECT_EQ(runs, 0);
    enabled = true;
    // The menu hasn't opened again since. Had the item stayed gray, trigger would do nothing.
    item->trigger();
    EXPECT_EQ(runs, 1);
}

TEST(Commands, AMenuItemIsOneUndoStep)
{
    QObject program;
    int value = 0;
    const auto addTwice = [&] {
        // Registers two undo actions for one run. If they weren't grouped, one undo would leave 1
        // instead of 0.
        for (int i = 0; i < 2; ++i)
            UndoManager::singleton().registerUndo(&program, "Addition", [&] { --value; });
        value += 2;
    };
    Commands::offer(&program, "addTwice", addTwice);
    QMenu menu;
    for (QAction *item :
        {Commands::addTo(&menu, "Add Twice", "addTwice"), addItemEntry(&menu, "Add Twice", addTwice)}) {
        item->trigger();
        // The command may run only after trigger has returned.
        EXPECT_TRUE(QTest::qWaitFor([&] { return value == 2; }));
        UndoManager::singleton().undo();
        EXPECT_EQ(value, 0) << "after one undo";
        // The registered actions refer to local variables and must not outlive them.
        UndoManager::singleton().removeAllActions(&program);
    }
}
