/*
 * Sends synthetic mouse, context menu and drag events to an icon view and checks the selection and
 * the calls the view makes on its delegate and data source. The tests build a fresh ShownNames,
 * act on it, then read selected(), selectionReports, dragged or told. Because told keeps the order
 * of the calls, one comparison at the end of a test covers what happened and also what must not
 * have happened. The drop tests share drop(), which plays enter, move and drop in that order.
 */
#include "shownnames.h"

using testing::ElementsAre;

TEST(IconViewMouse, ClicksSelect)
{
    // The steps share one view, so each starts from the selection that the step before it left.
    // With {5, 7} selected, a Shift click on 3 fills 3 to 5 and keeps 7. The Shift click on 7 that
    // follows changes nothing, so it must not be reported.
    const struct {
        int index;
        Qt::KeyboardModifiers modifiers;
        std::vector<int> after;
        int reports;
    } steps[] = {
        {2, Qt::ShiftModifier, {0, 1, 2}, 1},
        {5, Qt::NoModifier, {5}, 1},
        {7, Qt::ControlModifier, {5, 7}, 1},
        {3, Qt::ShiftModifier, {3, 4, 5, 7}, 1},
        {7, Qt::ShiftModifier, {3, 4, 5, 7}, 0},
        {4, Qt::ShiftModifier, {3, 4}, 1},
        {6, Qt::ShiftModifier, {3, 4, 5, 6}, 1},
        {5, Qt::ControlModifier, {3, 4, 6}, 1},
        {4, Qt::NoModifier, {4}, 1},
    };
    ShownNames view;
    for (const auto &[index, modifiers, after, reports] : steps) {
        view.selectionReports = 0;
        view.click(index, modifiers);
        EXPECT_EQ(view.selected(), after);
        EXPECT_EQ(view.selectionReports, reports);
    }
    // The corner at (3, 3) is outside the items, so this click clears the selection.
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(3, 3));
    EXPECT_THAT(view.selected(), ElementsAre());

    view.setCanSelectMultipleItems(false);
    view.click(1);
    // Without multiple selection, Control replaces the selected item instead of adding to it.
    view.click(2, Qt::ControlModifier);
    EXPECT_THAT(view.selected(), ElementsAre(2));
}

TEST(IconViewMouse, ADoubleClickOpensTheItemUnderThePointerEvenAtTheEdge)
{
    ShownNames view;
    // Item 9 is in the third row, which the lower edge cuts off, so y comes from the viewport's
    // height and not from the item's middle.
    const QPoint edge(view.middleOf(9).x(), view.viewport()->height() - 2);
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, edge);
    view.mouse(QEvent::MouseButtonDblClick, edge);
    EXPECT_THAT(view.selected(), ElementsAre(9));
    // The number is the count of selected items, not an index.
    EXPECT_THAT(view.told, ElementsAre("open 1"));
}

TEST(IconViewMouse, TheContextMenuIsForTheSelectionOrTheClickedItem)
{
    ShownNames view;
    view.selectAllItemsBetween(0, 2, false);
    // Item 1 belongs to the selection, so its menu is for all three items. Item 5 doesn't, so it
    // becomes the selection. The empty corner leaves nothing selected.
    for (const QPoint at : {view.middleOf(1), view.middleOf(5), QPoint(3, 3)}) {
        QContextMenuEvent event(QContextMenuEvent::Mouse, at, at);
        QCoreApplication::sendEvent(view.viewport(), &event);
    }
    view.selectAll();
    QContextMenuEvent key(QContextMenuEvent::Keyboard, {}, {});
    QCoreApplication::sendEvent(&view, &key);
    EXPECT_THAT(view.told, ElementsAre("menu for 3", "menu for 1", "menu for 0", "menu for 22"));
}

TEST(IconViewMouse, TheRubberBandSelectsAndScrolls)
{
    ShownNames view;
    // The band must start beside an item, here 3 pixels left of item 2, because a press on an item
    // starts a drag instead.
    view.mouse(QEvent::MouseButtonPress, {view.rectForItemAtIndex(2).left() - 3, 3});
    view.mouse(QEvent::MouseMove, view.middleOf(7));
    EXPECT_THAT(view.selected(), ElementsAre(2, 3, 6, 7));
    view.selectionReports = 0;
    // The band grows by a pixel but covers the same items, so there is nothing to report.
    view.mouse(QEvent::MouseMove, view.middleOf(7) + QPoint(1, 1));
    EXPECT_EQ(view.selectionReports, 0);

    // A pointer held below the view keeps it scrolling without further events. The band's start
    // stays with the content: it now spans column 1 from the first row to the last, 1 to 21 in
    // steps of four.
    view.mouse(QEvent::MouseMove, {view.middleOf(1).x(), view.height() + 100});
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return view.gridLayout().offset == view.gridLayout().maximumOffset(); }));
    view.mouse(QEvent::MouseButtonRelease, {}, {});
    // After the release, scrolling must no longer change the selection.
    view.scrollBy(-300);
    EXPECT_THAT(view.selected(), ElementsAre(1, 5, 9, 13, 17, 21));
    EXPECT_THAT(view.told, ElementsAre());
}

TEST(IconViewMouse, ThePictureOfManyDraggedItemsStaysSmall)
{
    ShownNames view;
    view.selectAll();
    view.mouse(QEvent::MouseButtonPress, view.middleOf(6));
    view.mouse(QEvent::MouseMove, view.middleOf(6) + QPoint(20, 0));
    const auto &[hotSpot, size] = view.dragged;
    // One side fills its limit and neither exceeds it, so the picture is scaled to fit 160 x 120
    // with its proportions kept.
    EXPECT_TRUE(size.width() == 160 || size.height() == 120);
    EXPECT_EQ(size.boundedTo({160, 120}), size);
    EXPECT_FALSE(QRect(QPoint(), size).contains(hotSpot));
}

TEST(IconViewMouse, ADragStartsAfterFivePixels)
{
    ShownNames view;
    view.mouse(QEvent::MouseButtonPress, view.middleOf(1));
    // Five pixels on both axes are not yet a drag, although the distance is about seven; six
    // pixels on one axis are.
    view.mouse(QEvent::MouseMove, view.middleOf(1) + QPoint(5, -5));
    EXPECT_THAT(view.told, ElementsAre());
    view.mouse(QEvent::MouseMove, view.middleOf(1) + QPoint(0, 6));
    view.mouse(QEvent::MouseMove, view.middleOf(6));
    // The 1 means that the drag has a picture. The later move to item 6 neither starts a second
    // drag nor changes the selection.
    EXPECT_THAT(view.told, ElementsAre("drag with picture 1"));
    EXPECT_THAT(view.selected(), ElementsAre(1));
}

TEST(IconViewMouse, TheQuickEditAnchorOpensOnAClickAndWhenThePointerRests)
{
    ShownNames view;
    view.setAllowQuickEdit(true);
    const auto anchorOf = [&](int index) {
        return view.rectForItemAtIndex(index).topLeft() + QPoint(10, 10);
    };
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, anchorOf(1));
    EXPECT_THAT(view.selected(), ElementsAre());
    // The pointer passes 0 and 3 without a pause and rests on 2, so 2 is the one that opens. Item
    // 3 has no quick edit, so the click on it below adds nothing.
    for (const int index : {0, 3, 2})
        view.mouse(QEvent::MouseMove, anchorOf(index), {});
    EXPECT_TRUE(QTest::qWaitFor([&] { return view.told.size() > 1; }));
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, anchorOf(3));
    EXPECT_THAT(view.told, ElementsAre("quick edit 1", "quick edit 2"));
}

// Returns true if the drop was accepted.
static bool drop(
    ShownNames &view, const QString &format, const QPoint &at, const std::function<void()> &before = {})
{
    QMimeData data;
    data.setData(format, "x");
    QDragEnterEvent enter(at, Qt::CopyAction, &data, Qt::LeftButton, {});
    QDragMoveEvent move(at, Qt::CopyAction, &data, Qt::LeftButton, {});
    QDropEvent drop(at, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(view.viewport(), &enter);
    if (!enter.isAccepted())
        return false;
    QCoreApplication::sendEvent(view.viewport(), &move);
    // Runs while the drag hovers over the view, when a gap for the drop would be open.
    if (before)
        before();
    QCoreApplication::sendEvent(view.viewport(), &drop);
    // What the view promised during the move must hold for the drop.
    EXPECT_EQ(move.isAccepted(), drop.isAccepted());
    return drop.isAccepted();
}

TEST(IconViewDrops, AreAcceptedWhereTheDataSourceAllows)
{
    ShownNames view;
    EXPECT_FALSE(drop(view, "test/other", view.middleOf(1)));
    // Item 0 is refused by validateDrop, whereas "test/other" is not a registered type at all.
    EXPECT_FALSE(drop(view, "test/items", view.middleOf(0)));
    EXPECT_TRUE(drop(view, "test/items", view.middleOf(1)));
    EXPECT_TRUE(drop(view, "test/keywords", view.middleOf(2)));
    EXPECT_THAT(view.told, ElementsAre("drop on 1", "drop on -1"));
}

TEST(IconViewDrops, RearrangingOpensAGap)
{
    ShownNames view;
    view.setCanRearrangeOrder(true);
    const QPoint between = view.middleOf(1) + QPoint(50, 0);
    const auto shiftOf = [&](int index) {
        return view.rectForItemAtIndex(index).x() - view.gridLayout().cellRect(index).x();
    };
    drop(view, "test/items", between, [&] {
        // The gap before item 2 moves the rest of its row, 2 and 3, by 16 pixels. Item 4 starts
        // the next row and stays.
        EXPECT_THAT(std::vector({shiftOf(1), shiftOf(2), shiftOf(3), shiftOf(4)}), ElementsAre(0, 16, 16, 0));
    });
    EXPECT_EQ(shiftOf(2), 0);
    // Keywords are not items to arrange, so at the same point they go to item 1.
    drop(view, "test/keywords", between);

    // This drop happens inside runDrag, while the view itself is the source, so it becomes a move
    // and not an insertion.
    view.whileDragging = [&] { drop(view, "test/items", between); };
    view.mouse(QEvent::MouseButtonPress, view.middleOf(5));
    view.mouse(QEvent::MouseMove, between);
    EXPECT_THAT(
        view.told, ElementsAre("insert before 2", "drop on 1", "drag with picture 1", "move before 2"));
}
