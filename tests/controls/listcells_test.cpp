/*
 * Checks how list cells fit their content into the width they get, and that the coloured scroll
 * bar reaches its end. The date and size cells choose a shorter text when the column narrows, so
 * the tests probe both sides of the limits. The source cell divides a row between title, badge and
 * label, and is checked by comparing rectangles, not by fixed numbers.
 */
#include "controls/lists/sourcecell.h"
#include "controls/look/colorscroller.h"
#include "core/values/dates.h"

#include <QScrollArea>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QTest>
#include <gtest/gtest.h>

TEST(ListCells, ADateIsAsDetailedAsItsColumnIsWide)
{
    const KVDateTableCell cell;
    const QFont font;
    const QDateTime date = civilDateTime(2021, 9, 29, 14, 5);
    // From the most detailed level to the shortest, with one entry for each level.
    const char *const texts[] = {"Wed Sep 29, 2021 2:05 PM", "Wed Sep 29, 2021", "9/29/21"};
    for (int level = 0; level < KVDateTableCell::levelCount; ++level) {
        const int width = cell.widthOfLevel(level, font);
        // simplified() turns any kind of spacing into single spaces, so the comparison doesn't
        // depend on it.
        EXPECT_EQ(cell.textToDraw(date, font, width).simplified(), texts[level]);
        EXPECT_LE(QFontMetrics(font).horizontalAdvance(texts[level]), width - 2 * KVDateTableCell::margin);
        // One pixel less must give the next level. The last level has no successor, so min() keeps
        // its text.
        EXPECT_EQ(cell.textToDraw(date, font, width - 1).simplified(), texts[std::min(level + 1, 2)]);
    }
    // Text that looks like a date is not parsed, and an invalid date counts as none.
    for (const QVariant &other : {QVariant(), QVariant("2021-09-29"), QVariant(7), QVariant(QDateTime())})
        EXPECT_EQ(cell.textToDraw(other, font, 500), "-");
}

TEST(ListCells, ASizeIsAsPreciseAsItsColumnIsWide)
{
    const KVSizeTableCell cell;
    // The pairs sit on both sides of the two limits: the full number needs more than 120 pixels,
    // the decimal more than 60.
    for (const auto &[width, text] : {std::pair(121, "1,234,567"), std::pair(120, "1.2 MB"),
             std::pair(61, "1.2 MB"), std::pair(60, "1 M")})
        EXPECT_EQ(cell.textToDraw(1234567, {}, width), text);
    // A missing size stays empty, unlike a missing date, which shows a dash.
    EXPECT_EQ(cell.textToDraw({}, {}, 100), "");
}

TEST(ListCells, TheNameInASourceRowLeavesRoomForItsBadgeAndLabel)
{
    QStandardItemModel model(1, 1);
    const QModelIndex index = model.index(0, 0);
    const KVSourceTableCellView cell;
    QStyleOptionViewItem option;
    option.rect = QRect(20, 40, 200, 23);
    EXPECT_TRUE(cell.badgeRect(option, index).isNull());

    model.setData(index, 120, KVSourceTableCellView::BadgeRole);
    const QRect wide = cell.badgeRect(option, index);
    model.setData(index, 5, KVSourceTableCellView::BadgeRole);
    const QRect badge = cell.badgeRect(option, index);
    EXPECT_LT(badge.width(), wide.width());
    // Badges are aligned at the right, so a shorter number moves the left edge and leaves the
    // title more room.
    EXPECT_EQ(badge.right(), wide.right());
    EXPECT_TRUE(option.rect.contains(badge));
    const QRect title = cell.titleRect(option, index);
    EXPECT_LT(title.right(), badge.left());

    model.setData(index, QColor(Qt::red), Qt::BackgroundRole);
    option.state |= QStyle::State_Selected;
    // The badge is unchanged, so the title gives up this room to the label of the selected row.
    EXPECT_LT(cell.titleRect(option, index).right(), title.right());
}

TEST(ColorScroller, CanBeDraggedFromEndToEndOfAVeryLongList)
{
    QScrollArea area;
    useColorScrollers(&area);
    area.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    area.resize(200, 300);
    area.show();
    QScrollBar *bar = area.verticalScrollBar();
    // In true proportion, the handle would be far less than a pixel high for such a range, yet it
    // must be possible to grasp it.
    bar->setRange(0, 100'000'000);
    QTest::mousePress(bar, Qt::LeftButton, {}, QPoint(7, 2));
    QTest::mouseMove(bar, QPoint(7, bar->height() - 2));
    QTest::mouseRelease(bar, Qt::LeftButton, {}, QPoint(7, bar->height() - 2));
    // Rounding from pixels to values must not stop short of the end, where one pixel stands for
    // several hundred thousand steps.
    EXPECT_EQ(bar->value(), bar->maximum());
}
