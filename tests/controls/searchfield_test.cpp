/*
 * Checks that a search field stores confirmed searches under a preference and offers them in its
 * menu. A first field is typed into; a second one with the same preference must then show what the
 * first has stored. The helper lists the menu's usable choices.
 */
#include "controls/widgets/searchfield.h"
#include "core/preferences/pref.h"

#include <QMenu>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

static QList<QAction *> choices(const SearchField &field)
{
    // The menu is never really opened, so the signal that precedes opening is sent by hand.
    Q_EMIT field.searchMenu()->aboutToShow();
    QList<QAction *> actions = field.searchMenu()->actions();
    actions.removeIf([](const QAction *action) { return action->isSeparator() || !action->isEnabled(); });
    return actions;
}

TEST(SearchField, RemembersSearchesConfirmedWithReturn)
{
    SearchField field("Search", Pref<QStringList>("testRecentSearches"));
    for (const char *keys : {"sea\r", "rock & roll\r", "never finished", "  \r", "sea\r"}) {
        QTest::keyClicks(&field, keys);
        QTest::keyClick(&field, Qt::Key_Escape);
        EXPECT_EQ(field.text(), "");
    }

    SearchField next("Search", Pref<QStringList>("testRecentSearches"));
    const QSignalSpy searches(&next, &QLineEdit::returnPressed);
    // "sea" counts once and blank or unconfirmed text not at all, which leaves two searches and
    // the action that empties the list.
    ASSERT_EQ(choices(next).size(), 3);
    EXPECT_EQ(choices(next)[0]->text(), "sea");
    QTest::keyClicks(&next, "ro");
    choices(next)[1]->trigger();
    EXPECT_EQ(next.text(), "rock & roll");
    EXPECT_EQ(searches.size(), 1);
    // A choice replaces the typed text as one edit, so undo brings "ro" back.
    next.undo();
    EXPECT_EQ(next.text(), "ro");

    choices(next).last()->trigger();
    EXPECT_TRUE(choices(next).isEmpty());
}
