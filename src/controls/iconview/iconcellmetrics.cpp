/*
 * Divides a cell into rectangles, working from the bottom up: the heights of the name and the
 * annotations are added up, and what remains above them is the icon area with the picture inside.
 * Stars and badges depend on the picture as it was drawn, so their methods also take its
 * rectangle. Everything is calculated anew from the public fields, in the coordinates of the given
 * cell.
 */
#include "controls/iconview/iconcellmetrics.h"

#include "controls/look/itempainting.h"

#include <cmath>

static constexpr int lineGap = 6; // between the lines of one annotation
static constexpr int annotationGap = 4;
static constexpr int footHeight = 3; // room below the last line
static constexpr int starHeight = 12;
static constexpr int largestBadge = 16, smallestBadge = 5;
static constexpr int markInset = 5; // distance of stars and badges from the edge of the picture
static constexpr int pictureMargin = 4;

int IconCellMetrics::nameHeight() const
{
    return drawsName ? fontSize + 5 : 0;
}

int IconCellMetrics::annotationFieldHeightForLines(int lines) const
{
    // Gaps are only between lines: three lines at font size 10 take 30 + 12 = 42.
    return lines * fontSize + std::max(lines - 1, 0) * lineGap;
}

int IconCellMetrics::objectInfoHeight() const
{
    // Of these 5, annotationRect() leaves 3 above the first annotation, so 2 remain below the
    // last.
    int height = annotationLines.isEmpty() ? 0 : 5;
    for (const int lines : annotationLines)
        height += annotationFieldHeightForLines(lines) + annotationGap;
    return height;
}

QRect IconCellMetrics::iconRect(const QRect &cell) const
{
    const int below = nameHeight() + objectInfoHeight() + footHeight;
    return cell.adjusted(1, 1, -1, -1 - below);
}

QRect IconCellMetrics::pictureRect(const QRect &cell) const
{
    return iconRect(cell).adjusted(pictureMargin, pictureMargin, -pictureMargin, -pictureMargin);
}

int IconCellMetrics::leastCellHeight(int width) const
{
    // A square cell serves to measure how much height is lost to texts and margins. At width 128
    // with a name of size 10 and no annotations, the picture area is 118 by 100, so 28 are lost,
    // and the result is 28 + 88 = 116.
    const QRect cell(0, 0, width, width);
    const QSize room = pictureRect(cell).size();
    return width - room.height() + room.width() * 3 / 4;
}

// Stars and badges would hide a tiny picture, so they are placed around it.
static QRect markedArea(const QRect &room, const QRect &picture)
{
    constexpr QSize smallest(64, 64);
    // A picture of 30 by 20 gets an area of 64 by 64, unless the room itself is smaller.
    QRect area({}, picture.size().expandedTo(smallest).boundedTo(room.size()));
    area.moveCenter(room.center());
    return area.adjusted(markInset, markInset, -markInset, -markInset);
}

QRect IconCellMetrics::ratingRect(const QRect &cell, const QRect &picture) const
{
    const QRect area = markedArea(pictureRect(cell), picture);
    // Stars begin to shrink in cells narrower than 120.
    const int height = std::min(starHeight, cell.width() / 10);
    const int width = int(std::ceil(ratingWidth(height)));
    // QRect::bottom() is the last row inside the rectangle, hence the 1.
    return {cell.x() + (cell.width() - width) / 2, area.bottom() + 1 - height, width, height};
}

QRect IconCellMetrics::badgeRect(const QRect &cell, const QRect &picture, Qt::Alignment side) const
{
    const QRect icon = iconRect(cell), area = markedArea(pictureRect(cell), picture);
    // An icon area whose shorter side is 70 gets badges of 10. Below 35 the result would be under
    // 5, and there is no badge.
    const int size = std::min(largestBadge, std::min(icon.width(), icon.height()) / 7);
    if (size < smallestBadge)
        return {};
    return {side == Qt::AlignLeft ? area.left() : area.right() + 1 - size, area.top(), size, size};
}

QRect IconCellMetrics::nameRect(const QRect &cell) const
{
    if (!drawsName)
        return {cell.topLeft(), QSize(0, 0)};
    return {cell.x() + 5, objectInfoRect(cell).y() - nameHeight(), cell.width() - 10, nameHeight()};
}

QRect IconCellMetrics::objectInfoRect(const QRect &cell) const
{
    const int height = objectInfoHeight();
    // Ends where iconRect() assumes it does: above the foot and the one pixel at the edge of the
    // cell.
    return {cell.x() + 1, cell.y() + cell.height() - 1 - footHeight - height, cell.width() - 2, height};
}

QRect IconCellMetrics::annotationRect(const QRect &cell, int annotation) const
{
    const auto heightOf = [this](int index) {
        // Has to match the sum in objectInfoHeight(), or the last annotation would leave the
        // block.
        return annotationFieldHeightForLines(annotationLines[index]) + annotationGap;
    };
    const QRect block = objectInfoRect(cell);
    int y = block.y() + 3;
    for (int before = 0; before < annotation; ++before)
        y += heightOf(before);
    return {block.x(), y, block.width(), heightOf(annotation)};
}

QRect IconCellMetrics::quickEditRect(const QRect &cell)
{
    return {cell.x() + 4, cell.y() + 4, 28, 22};
}
