#include "controls/iconview/iconcellmetrics.h"

#include "controls/look/itempainting.h"

#include <cmath>

static constexpr int lineGap = 6; // between the lines of one annotation
static constexpr int annotationGap = 4;
static constexpr int footHeight = 3; // keeps the last line off the edge
static constexpr int ratingRowHeight = 22;
static constexpr int starHeight = 14;
static constexpr int largestBadge = 16, smallestBadge = 5, badgeMargin = 4;
static constexpr int widestPictureMargin = 10, narrowestPictureMargin = 5;

int IconCellMetrics::nameHeight() const
{
    return drawsName ? fontSize + 5 : 0;
}

int IconCellMetrics::annotationFieldHeightForLines(int lines) const
{
    return lines * fontSize + std::max(lines - 1, 0) * lineGap;
}

int IconCellMetrics::objectInfoHeight() const
{
    int height = annotationLines.isEmpty() ? 0 : 5;
    for (const int lines : annotationLines)
        height += annotationFieldHeightForLines(lines) + annotationGap;
    return height;
}

QRect IconCellMetrics::iconRect(const QRect &cell) const
{
    const int below = nameHeight() + objectInfoHeight() + footHeight + (showsRatings ? ratingRowHeight : 0);
    return cell.adjusted(1, 1, -1, -1 - below);
}

// The row of the stars is margin enough below it.
QRect IconCellMetrics::pictureRect(const QRect &cell) const
{
    const int margin = std::clamp(cell.height() / 22, narrowestPictureMargin, widestPictureMargin);
    return iconRect(cell).adjusted(margin, margin, -margin, showsRatings ? 0 : -margin);
}

int IconCellMetrics::leastCellHeight(int width) const
{
    const QRect cell(0, 0, width, width);
    const QSize room = pictureRect(cell).size();
    return width - room.height() + room.width() * 3 / 4;
}

QRect IconCellMetrics::ratingRect(const QRect &cell) const
{
    const int height = std::min(starHeight, cell.width() / 10); // leaves the badges their corners
    const int width = int(std::ceil(ratingWidth(height)));
    const int y = iconRect(cell).bottom() + 2 + (ratingRowHeight - height) / 2;
    return {cell.x() + (cell.width() - width) / 2, y, width, height};
}

// Beside the stars, whatever the shape of the picture, so that the badges of a row stand in one line.
QRect IconCellMetrics::badgeRect(const QRect &cell, Qt::Alignment side) const
{
    const QRect icon = iconRect(cell);
    const int size = std::min(largestBadge, std::min(icon.width(), icon.height()) / 7);
    if (size < smallestBadge)
        return {};
    const int x = side == Qt::AlignLeft ? icon.left() + badgeMargin : icon.right() + 1 - badgeMargin - size;
    const int y = showsRatings ? icon.bottom() + 2 + (ratingRowHeight - size) / 2 : icon.bottom() + 1 - size;
    return {x, y, size, size};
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
    return {cell.x() + 1, cell.y() + cell.height() - 1 - footHeight - height, cell.width() - 2, height};
}

QRect IconCellMetrics::annotationRect(const QRect &cell, int annotation) const
{
    const auto heightOf = [this](int index) {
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
