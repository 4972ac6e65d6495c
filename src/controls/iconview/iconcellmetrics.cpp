#include "controls/iconview/iconcellmetrics.h"

#include "controls/itempainting.h"

#include <cmath>

static constexpr int lineGap = 6; // between the lines of one annotation
static constexpr int annotationGap = 4;
static constexpr int ratingRowHeight = 22;
static constexpr int starHeight = 14;
static constexpr int pictureMargin = 10;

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
    const int below = nameHeight() + objectInfoHeight() + 3 + (showsRatings ? ratingRowHeight : 0);
    return cell.adjusted(1, 1, -1, -1 - below);
}

QRect IconCellMetrics::pictureRect(const QRect &cell) const
{
    return iconRect(cell).adjusted(pictureMargin, pictureMargin, -pictureMargin, -pictureMargin);
}

QRect IconCellMetrics::ratingRect(const QRect &cell) const
{
    const int width = int(std::ceil(ratingWidth(starHeight)));
    return {cell.x() + (cell.width() - width) / 2, iconRect(cell).bottom() + 3, width, starHeight};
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
    return {cell.x() + 1, cell.y() + cell.height() - 1 - height, cell.width() - 2, height};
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
