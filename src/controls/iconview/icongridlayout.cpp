/*
 * Calculates the grid from two independent axes: columns() across the lines and lines() along the
 * scrolling direction. Both are rebuilt from the public fields for each question, so a change of
 * the viewport, the count or the offset takes effect at once. Axis answers where a cell is and
 * which cells a stretch touches, and the methods combine both answers into indexes or rectangles.
 * For a strip, upright() swaps x and y on the way in and again on the way out, so most methods
 * need no case of their own.
 */
#include "controls/iconview/icongridlayout.h"

#include <algorithm>

namespace {
// Cells of equal size along an axis, the first at `start`.
struct Axis {
    qint64 start;
    int size;
    int pitch;
    int count;

    qint64 placeOf(int cell) const { return start + qint64(cell) * pitch; }
    int cellsBeginningUpTo(qint64 place) const
    {
        // Places before the start are handled separately because integer division rounds toward
        // zero and would count a first cell there. With a start of 10 and a pitch of 110, place
        // 119 gives 1 and place 120 gives 2.
        return place < start ? 0 : int(std::min<qint64>((place - start) / pitch + 1, count));
    }
    // The cells between two positions, including both.
    IndexRange cellsMeeting(qint64 one, qint64 other) const
    {
        // A cell that begins at or before the lower end minus the size is already over there. With
        // start 10, size 100 and pitch 110, the first cell covers 10 to 109: a stretch from 109
        // includes it, one from 110 doesn't. Within a gap, `first` equals `end`.
        return {cellsBeginningUpTo(std::min(one, other) - size), cellsBeginningUpTo(std::max(one, other))};
    }
};
}

static int nearby(qint64 place)
{
    constexpr qint64 far = 1 << 28; // leaves room for sums of int
    return int(std::clamp(place, -far, far));
}

// A strip is treated as a grid with one column that was turned sideways: x is across the lines, y along the
// scrolling direction.
template <typename T>
static T upright(const IconGridLayout &layout, const T &value)
{
    return layout.isStrip ? value.transposed() : value;
}

static Axis lines(const IconGridLayout &layout)
{
    const int perLine = layout.itemsPerLine();
    // The offset is subtracted here, so places along this axis are relative to the viewport. The
    // number of lines is rounded up: 10 items at 4 per line need 3.
    return {layout.spacing - layout.offset, layout.linePitch() - layout.spacing, layout.linePitch(),
        int((qint64(layout.count) + perLine - 1) / perLine)};
}

static Axis columns(const IconGridLayout &layout)
{
    // A strip has one column as high as its cell, whatever the height of the viewport.
    if (layout.isStrip)
        return {layout.spacing, layout.cell.height(), std::max(layout.cell.height(), 1), 1};
    const int count = layout.itemsPerLine();
    const int room = std::max(layout.viewport.width() - layout.spacing, layout.spacing + 1);
    // For a viewport of 500, cells of 100 and a spacing of 10, 4 cells share a room of 490. The
    // pitch becomes 122 and the size 112, and half of the 2 pixels left over moves the start to
    // 11.
    return {layout.spacing + room % count / 2, room / count - layout.spacing, room / count, count};
}

int IconGridLayout::itemsPerLine() const
{
    return isStrip ? 1 : std::max((viewport.width() - spacing) / std::max(cell.width() + spacing, 1), 1);
}

int IconGridLayout::linePitch() const
{
    return std::max(upright(*this, cell).height(), 1) + spacing;
}

qint64 IconGridLayout::maximumOffset() const
{
    // The pitch includes the spacing after a line, so the added spacing is the one before the
    // first line.
    return std::max<qint64>(qint64(lines(*this).count) * linePitch() + spacing - viewportLength(), 0);
}

QRect IconGridLayout::cellRect(int index) const
{
    const Axis across = columns(*this), along = lines(*this);
    const QPoint corner(int(across.placeOf(index % across.count)), nearby(along.placeOf(lineOf(index))));
    return {upright(*this, corner), upright(*this, QSize(across.size, along.size))};
}

IndexRange IconGridLayout::visibleItems() const
{
    const IndexRange shown = lines(*this).cellsMeeting(0, std::max(viewportLength() - 1, 0));
    // The product can exceed the count in an incomplete last line, so it's limited.
    const auto indexOf = [this](qint64 line) { return int(std::min<qint64>(line * itemsPerLine(), count)); };
    return {indexOf(shown.first), indexOf(shown.end)};
}

int IconGridLayout::indexAt(const QPoint &point) const
{
    // A band without extent, started at the current offset, touches one cell or none.
    const std::vector<IndexRange> met = itemsInBand(point, offset, point);
    return met.empty() ? -1 : met.front().first;
}

IconGridLayout::Insertion IconGridLayout::insertionAt(const QPoint &point) const
{
    const Axis across = columns(*this), along = lines(*this);
    if (isStrip) {
        // Subtracting half a cell makes its middle the border: a pointer before it inserts in
        // front of the cell, one after it behind the cell.
        const int index = along.cellsBeginningUpTo(point.x() - along.size / 2);
        return {index, std::max(std::min(index, count - 1), 0)};
    }
    if (point.y() >= along.placeOf(along.count))
        return {count, std::max(along.count - 1, 0)};
    const int line = std::max(along.cellsBeginningUpTo(point.y()) - 1, 0);
    return {
        std::min(line * across.count + across.cellsBeginningUpTo(point.x() - across.size / 2), count), line};
}

std::vector<IndexRange> IconGridLayout::itemsInBand(
    const QPoint &from, qint64 fromOffset, const QPoint &to) const
{
    const QPoint one = upright(*this, from), other = upright(*this, to);
    const IndexRange across = columns(*this).cellsMeeting(one.x(), other.x());
    // The starting point moves with the content. If the band began at y 50 with offset 0 and the
    // offset is now 300, it begins at -250.
    const IndexRange along = lines(*this).cellsMeeting(one.y() + fromOffset - offset, other.y());
    const int perLine = itemsPerLine();
    std::vector<IndexRange> ranges;
    for (int line = along.first; line < along.end; ++line) {
        const IndexRange range{line * perLine + across.first, std::min(line * perLine + across.end, count)};
        if (range.first >= range.end)
            continue;
        // Bands across the full width give ranges that continue each other: with 4 per line, 0 to
        // 4 and 4 to 8 become 0 to 8. Narrower bands leave one range per line.
        if (!ranges.empty() && ranges.back().end == range.first)
            ranges.back().end = range.end;
        else
            ranges.push_back(range);
    }
    return ranges;
}

QRect IconGridLayout::bandRect(const QPoint &from, qint64 fromOffset, const QPoint &to) const
{
    return QRect::span(from + upright(*this, QPoint(0, nearby(fromOffset - offset))), to);
}

qint64 IconGridLayout::offsetShowing(int index) const
{
    const qint64 atBeginning = offsetWithItemFirst(index);
    const qint64 atEnd = atBeginning + linePitch() + spacing - viewportLength();
    // If the line is longer than the view, atEnd is greater than atBeginning. Applying the minimum
    // last lets the beginning win.
    return std::clamp<qint64>(std::min(std::max(offset, atEnd), atBeginning), 0, maximumOffset());
}

int IconGridLayout::autoScrollDistance(const QPoint &pointer) const
{
    constexpr int margin = 15;
    const int place = upright(*this, pointer).y();
    // At most one of the terms isn't 0. In a view of 400, place 5 gives -10, place 410 gives 25,
    // and 15 to 385 give 0.
    return std::min(place - margin, 0) + std::max(place - (viewportLength() - margin), 0);
}
