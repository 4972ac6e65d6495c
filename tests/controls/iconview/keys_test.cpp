/*
 * Sends keys to an icon view with 22 named items, four to a row, and checks the selection, the
 * scroll offset and the messages that the view's helper collects in told. Arrows work from the
 * ends of the selection or, if the selected items have gone, from the place they left. Letters
 * select by name, while other keys become commands.
 */
#include "shownnames.h"

using testing::ElementsAre;

TEST(IconViewKeys, ArrowsMoveFromTheEndOfTheSelection)
{
    const Qt::KeyboardModifiers alone, shift = Qt::ShiftModifier;
    const struct {
        std::vector<int> before;
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        std::vector<int> after;
    } cases[] = {
        {{5, 7}, Qt::Key_Right, alone, {8}},
        {{5, 7}, Qt::Key_Left, alone, {4}},
        {{5, 7}, Qt::Key_Up, alone, {1}},
        {{5, 17}, Qt::Key_Down, alone, {21}},
        {{5, 7}, Qt::Key_Right, shift, {5, 7, 8}},
        {{5, 7}, Qt::Key_Left, shift, {4, 5, 7}},
        {{5, 7}, Qt::Key_Up, shift, {1, 2, 3, 4, 5, 7}},
        {{5, 7}, Qt::Key_Down, shift, {5, 7, 8, 9, 10, 11}},
        {{0}, Qt::Key_Left, alone, {0}},
        {{3}, Qt::Key_Up, alone, {3}},
        {{18}, Qt::Key_Down, alone, {18}},
        {{}, Qt::Key_Right, alone, {21}},
        {{}, Qt::Key_Up, shift, {0}},
        {{5}, Qt::Key_Left, Qt::AltModifier, {5}},
    };
    // Right and Down start at the last selected item, Left and Up at the first: from 5 and 7, Up
    // gives 5 - 4 = 1. Shift adds the items on the way to the selection. Where there is no target
    // the selection stays, as Down from 18 would need item 22. Without a selection, Right takes
    // the last item and Up the first.
    ShownNames view;
    for (const auto &[before, key, modifiers, after] : cases) {
        view.deselectAll();
        for (const int index : before)
            view.selectItem(index, true);
        QTest::keyClick(&view, key, modifiers);
        EXPECT_EQ(view.selected(), after);
        EXPECT_TRUE(view.visibleItems().contains(view.selectionIndexes().anchor()));
    }
    view.selectAll();
    QTest::keyClick(&view, Qt::Key_Right);
    EXPECT_THAT(view.selected(), ElementsAre(21));
}

// For example, a filter hides a photo when people give it fewer stars.
TEST(IconViewKeys, ArrowsGoOnFromWhereTheSelectedItemsDisappeared)
{
    const struct {
        std::vector<int> gone;
        Qt::Key key;
        QString selected; // empty: there is no such item
    } cases[] = {
        {{5}, Qt::Key_Right, "name 6.jpg"},
        {{5}, Qt::Key_Left, "name 4.jpg"},
        {{5}, Qt::Key_Down, "name 9.jpg"},
        {{5}, Qt::Key_Up, "name 1.jpg"},
        {{5, 7}, Qt::Key_Right, "name 6.jpg"},
        {{0}, Qt::Key_Right, "name 1.jpg"},
        {{0}, Qt::Key_Left, {}},
        {{21}, Qt::Key_Right, {}},
        {{21}, Qt::Key_Left, "name 20.jpg"},
    };
    for (const auto &[gone, key, selected] : cases) {
        ShownNames view;
        for (const int index : gone)
            view.selectItem(index, true);
        // When item 5 goes, name 6 moves into its place, so Right must select index 5 and not 6.
        // Down still means four further than the lost item: name 9.
        view.changeNames([&] {
            for (const int index : gone)
                view.names.removeOne(QString("name %1.jpg").arg(index));
        });
        // An update that changes nothing must not make the view forget the place.
        view.changeNames([] {}); // such as the next refresh
        QTest::keyClick(&view, key);
        // value returns an empty string for an index outside the list, which is how a row without
        // a selected item passes.
        EXPECT_EQ(view.names.value(view.selectionIndexes().first()), selected);
    }
}

TEST(IconViewKeys, PageKeysScrollWithoutChangingTheSelection)
{
    ShownNames view;
    view.selectItem(1, false);
    QTest::keyClick(&view, Qt::Key_PageDown);
    EXPECT_EQ(view.gridLayout().offset, view.viewport()->height());
    QTest::keyClick(&view, Qt::Key_End);
    EXPECT_TRUE(view.viewport()->rect().contains(view.rectForItemAtIndex(21)));
    QTest::keyClick(&view, Qt::Key_Home);
    EXPECT_EQ(view.gridLayout().offset, 0);
    EXPECT_THAT(view.selected(), ElementsAre(1));
}

TEST(IconViewKeys, CommandsReachTheDelegate)
{
    const struct {
        QKeyCombination keys;
        QString told;
    } cases[] = {
        {Qt::Key_Tab, "tab 0"},
        {Qt::SHIFT | Qt::Key_Backtab, "tab 1"},
        {Qt::Key_Space, "quick look"},
        {Qt::Key_Plus, "viewer"},
        {Qt::Key_Delete, "delete"},
        {Qt::Key_Backspace, "delete"},
        {Qt::SHIFT | Qt::Key_Delete, "delete originals"},
        {Qt::CTRL | Qt::Key_Down, "open 0"},
        {Qt::Key_4, "rate 4"},
        {Qt::ALT | Qt::Key_Plus, "size 210"},
        {Qt::ALT | Qt::Key_Minus, "size 200"},
    };
    ShownNames view;
    for (const auto &[keys, told] : cases) {
        QTest::keyClick(&view, keys.key(), keys.keyboardModifiers());
        // exchange empties told, so the next row sees just its own message. The last two rows
        // depend on each other: the size goes up to 210 and back to 200.
        EXPECT_EQ(std::exchange(view.told, {}).join(','), told);
    }
    // Steps of 10 up from 1045 and down from 95 are not reported, and neither is Delete while
    // items can't be selected. The list emptied by the last row therefore stays empty.
    view.setCellSize({1045, 1045});
    QTest::keyClick(&view, Qt::Key_Plus, Qt::AltModifier);
    view.setCellSize({95, 95});
    QTest::keyClick(&view, Qt::Key_Minus, Qt::AltModifier);
    view.setCanSelectItems(false);
    QTest::keyClick(&view, Qt::Key_Delete);
    EXPECT_THAT(view.told, ElementsAre());
}

TEST(IconViewKeys, TypingANameSelectsIt)
{
    ShownNames view;
    // The blank and the digits belong to the name here, although alone they mean quick look and a
    // rating.
    QTest::keyClicks(&view, "name 14");
    EXPECT_THAT(view.selected(), ElementsAre(14));
    EXPECT_THAT(view.told, ElementsAre());

    // After this pause the typed name is forgotten. The blank is a command again, and n starts a
    // new search, which finds item 0.
    QTest::qWait(850);
    QTest::keyClicks(&view, " n");
    EXPECT_THAT(view.told, ElementsAre("quick look"));
    EXPECT_THAT(view.selected(), ElementsAre(0));
}

TEST(IconViewKeys, AStripAlsoShowsTheNextItem)
{
    ShownNames view;
    view.setMode(QSRIconViewMode::Strip);
    view.selectItem(9, false);
    QTest::keyClick(&view, Qt::Key_Right);
    EXPECT_THAT(view.selected(), ElementsAre(10));
    EXPECT_TRUE(view.viewport()->rect().contains(view.rectForItemAtIndex(11)));
}
