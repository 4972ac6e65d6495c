/*
 * Checks the geometry of the icon view at three levels: the parts of one cell, the grid as plain
 * arithmetic, and the real view while its items, width or cell size change. Index ranges are
 * half-open, so 0 to 6 means items 0 to 5. In the grid tests, points and rectangles follow from
 * the layout's fields alone, without a widget.
 */
#include "shownnames.h"

#include <QScrollBar>

using testing::ElementsAre;

// Three cells of 100 with four gaps of 10 take 340 of the 370 pixels. The rest is shared out, so a
// cell becomes 110 wide and columns start at 10, 130 and 250. Ten items make four rows, 60 apart.
static const IconGridLayout threeColumns{
    .count = 10, .cell = {100, 50}, .viewport = {370, 100}, .spacing = 10};

TEST(IconCellMetrics, ThePictureGetsTheRoomThatTextsLeave)
{
    const QRect cell(100, 200, 128, 228);
    IconCellMetrics metrics{.drawsName = false};
    EXPECT_EQ(metrics.iconRect(cell), QRect(101, 201, 126, 223));
    // Ratings take no height from the icon, as the stars lie on the picture.
    metrics.showsRatings = true;
    EXPECT_EQ(metrics.iconRect(cell).height(), 223);

    metrics.drawsName = true;
    metrics.annotationLines = {1, 3};
    EXPECT_EQ(metrics.objectInfoHeight(), 65);
    EXPECT_EQ(metrics.nameRect(cell), QRect(105, 344, 118, 15));
    EXPECT_EQ(metrics.annotationRect(cell, 1), QRect(101, 376, 126, 46));
    EXPECT_LT(metrics.pictureRect(cell).bottom(), metrics.nameRect(cell).top());
}

TEST(IconCellMetrics, BadgesAndStarsAreOnThePicture)
{
    const IconCellMetrics metrics{.showsRatings = true, .annotationLines = {1}};
    for (const int width : {90, 140, 400}) {
        // Uses the least height for each width, where badges and stars have the least room to keep
        // apart.
        const QRect cell(10, 20, width, metrics.leastCellHeight(width));
        const QRect picture = metrics.pictureRect(cell).adjusted(5, 0, -5, 0);
        const QRect left = metrics.badgeRect(cell, picture, Qt::AlignLeft),
                    stars = metrics.ratingRect(cell, picture),
                    right = metrics.badgeRect(cell, picture, Qt::AlignRight);
        EXPECT_TRUE(picture.contains(left) && picture.contains(right) && picture.contains(stars)) << width;
        EXPECT_FALSE(left.intersects(right) || left.intersects(stars) || right.intersects(stars)) << width;
    }
}

TEST(IconGridLayout, RowsAreFilledEvenly)
{
    EXPECT_EQ(threeColumns.cellRect(0), QRect(10, 10, 110, 50));
    EXPECT_EQ(threeColumns.cellRect(5), QRect(250, 70, 110, 50));
    EXPECT_EQ(threeColumns.maximumOffset(), 4 * 60 + 10 - 100);
    EXPECT_EQ(threeColumns.visibleItems(), IndexRange(0, 6));
    EXPECT_EQ(threeColumns.indexAt({250, 70}), 5);
    EXPECT_EQ(threeColumns.indexAt({249, 70}), -1);
    // The last pixel of the first cell: 10 + 110 - 1 = 119 across and 10 + 50 - 1 = 59 down. One
    // further down is already the gap.
    EXPECT_EQ(threeColumns.indexAt({119, 59}), 0);
    EXPECT_EQ(threeColumns.indexAt({119, 60}), -1);
    EXPECT_EQ(threeColumns.indexAt({150, 200}), -1); // after the last item

    IconGridLayout narrow = threeColumns;
    narrow.viewport = {0, 0};
    EXPECT_EQ(narrow.itemsPerLine(), 1);
    EXPECT_EQ(narrow.indexAt({0, 0}), -1);
}

TEST(IconGridLayout, AStripIsOneRow)
{
    IconGridLayout strip = threeColumns;
    strip.isStrip = true;
    strip.offset = 110;
    // A strip doesn't stretch its cells: 10 + 3 * 110 - 110 = 230, still 100 wide. Item 0 ends
    // just where the visible part begins, and item 4 starts at 340. The middle of item 3 is at
    // 280, so 290 means the place after it.
    EXPECT_EQ(strip.cellRect(3), QRect(230, 10, 100, 50));
    EXPECT_EQ(strip.visibleItems(), IndexRange(1, 5));
    EXPECT_EQ(strip.indexAt({230, 20}), 3);
    EXPECT_EQ(strip.insertionAt({290, 20}).index, 4);
}

TEST(IconGridLayout, BandsAndInsertions)
{
    // The band may be drawn backwards. It covers columns 1 and 2 from row 1 down, which gives 4, 5
    // and 7, 8; row 3 has no items there. In the next check the start lies 60 further down in the
    // content, so the first row is left out.
    EXPECT_THAT(
        threeColumns.itemsInBand({365, 300}, 0, {125, 65}), ElementsAre(IndexRange(4, 6), IndexRange(7, 9)));
    EXPECT_THAT(threeColumns.itemsInBand({0, 0}, 60, {370, 500}), ElementsAre(IndexRange(3, 10)));
    EXPECT_THAT(threeColumns.itemsInBand({121, 0}, 0, {129, 500}), ElementsAre());

    using Insertion = IconGridLayout::Insertion;
    // The middle of the cell at 65 decides between before and after. The second number is the row:
    // index 3 can mean the end of row 0 or the start of row 1.
    EXPECT_EQ(threeColumns.insertionAt({60, 80}), Insertion(3, 1));
    EXPECT_EQ(threeColumns.insertionAt({70, 80}), Insertion(4, 1));
    EXPECT_EQ(threeColumns.insertionAt({360, 20}), Insertion(3, 0));
    EXPECT_EQ(threeColumns.insertionAt({360, 200}), Insertion(10, 3));
    EXPECT_EQ(threeColumns.insertionAt({0, 900}), Insertion(10, 3));
}

TEST(IconView, ReachesTheEndEvenBeyondTheRangeOfAScrollBar)
{
    // Declared before the view, which is given a pointer to it, so it is destroyed after the view.
    struct : MVXIconViewDataSourceProtocol {
        int numberOfItemsInView() const override { return 5'000'000; }
        QString nameOfItemAtIndex(int) const override { return {}; }
        Picture iconOfItemAtIndex(int, const QSize &, double) override { return {}; }
    } many;
    QSRIconView view;
    view.setDataSource(&many);
    view.setCellSize({1048, 1048});
    view.resize(1100, 1200);
    view.show();
    // Five million rows of at least 1048 pixels are over 5.2 billion, more than the int value of a
    // scroll bar can hold, so the bar's position can't be the offset itself.
    ASSERT_GT(view.gridLayout().maximumOffset(), qint64(UINT_MAX));

    view.verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
    EXPECT_TRUE(view.viewport()->rect().contains(view.rectForItemAtIndex(4'999'999)));
    view.scrollIndexToVisible(4'500'001);
    EXPECT_EQ(view.getItemIndexAtPoint({500, 10}), 4'500'001);
    // Item 0 is now more than 4.7 billion pixels up. Its rectangle has to stay above the viewport
    // and not wrap round to a place below.
    EXPECT_LT(view.rectForItemAtIndex(0).bottom(), 0);
}

TEST(IconView, KeepsItsPlaceWhileItemsComeAndGo)
{
    ShownNames view(100);
    view.scrollBy(1000);
    view.selectItem(21, false);
    const QString top = view.names[view.visibleItems().first];
    const auto placeOfTop = [&] { return view.rectForItemAtIndex(int(view.names.indexOf(top))).y(); };
    const int place = placeOfTop();
    view.selectionReports = 0;

    for (int added = 0; added < 9; ++added) {
        // Each new name moves the others by one index and may move the top item to another column,
        // so its y is compared. The selected item goes from 21 to 30 without a report, because it
        // is still the same item.
        view.changeNames([&] { view.names.prepend(QString::number(added)); });
        ASSERT_EQ(placeOfTop(), place) << added;
    }
    EXPECT_THAT(view.selected(), ElementsAre(30));
    EXPECT_EQ(view.selectionReports, 0);

    for (const int width : {450, 700, 900}) {
        view.resize(width, 500);
        EXPECT_EQ(placeOfTop(), place) << width;
    }
    view.changeNames([&] { view.names.removeAt(30); });
    EXPECT_THAT(view.selected(), ElementsAre());
    EXPECT_EQ(view.selectionReports, 1);
}

TEST(IconView, StaysAtTheTopWhenItemsAreAddedThere)
{
    ShownNames view;
    view.changeNames([&] { view.names = QStringList{"a", "b", "c", "d", "e"} + view.names; });
    EXPECT_EQ(view.gridLayout().offset, 0);
}

TEST(IconView, AnotherCellSizeKeepsTheSelectedItemInSight)
{
    ShownNames view(100);
    view.setNumberOfAnnotations(1);
    view.selectItem(59, false);
    view.setCellSize({400, 400});
    EXPECT_EQ(view.rectForItemAtIndex(59).height(), 400 + 19 + 2);
    EXPECT_TRUE(view.viewport()->rect().contains(view.rectForItemAtIndex(59)));
    // A smaller height makes no difference here: at a width of 400 the cell is 421 high again.
    view.setCellSize({400, 100});
    EXPECT_EQ(view.rectForItemAtIndex(59).height(), 421);
}

TEST(IconView, SmallCellsGrowToLeaveRoomForThePicture)
{
    ShownNames view;
    view.setShowRatings(true);
    view.setNumberOfAnnotations(2);
    view.setCellSize({90, 90});
    EXPECT_GE(view.metrics().pictureRect(view.rectForItemAtIndex(0)).height(), 54);
}
