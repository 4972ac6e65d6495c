#pragma once

#include <QRect>
#include <vector>

// The items from `first` up to, but not including, `end`.
struct IndexRange {
    int first = 0;
    int end = 0;

    bool operator==(const IndexRange &) const = default;
    bool contains(int index) const { return index >= first && index < end; }
};

// Computes the positions of cells in the icon grid. Nothing is stored per item, so a million items cost no
// more than ten. Cells are arranged in lines along the direction that scrolls: rows from top to bottom, or in
// a strip single cells from left to right. Positions along that direction have 64 bits. Rectangles and points
// are relative to the viewport, which is scrolled by `offset`.
//
// Each row has as many cells as fit, and they share the remaining width.
struct IconGridLayout {
    bool isStrip = false;
    int count = 0;
    QSize cell = {128, 128};
    QSize viewport;
    int spacing = 0; // between the cells and around them
    qint64 offset = 0;

    int itemsPerLine() const;
    int lineOf(int index) const { return index / itemsPerLine(); }
    int linePitch() const;
    int viewportLength() const { return isStrip ? viewport.width() : viewport.height(); }
    qint64 maximumOffset() const;

    // For a cell that is very far away, a rectangle somewhere outside the view on that side.
    QRect cellRect(int index) const;
    IndexRange visibleItems() const;
    int indexAt(const QPoint &point) const; // -1 if the point is between the cells
    // Where dropped items are inserted: before `index`. If that cell begins the next line, the marker is
    // shown at the end of `line`.
    struct Insertion {
        int index = -1;
        int line = 0;
        bool operator==(const Insertion &) const = default;
    };
    Insertion insertionAt(const QPoint &point) const;

    // The cells that the selection rectangle touches. It was started at `from` when the offset was
    // `fromOffset`.
    std::vector<IndexRange> itemsInBand(const QPoint &from, qint64 fromOffset, const QPoint &to) const;
    QRect bandRect(const QPoint &from, qint64 fromOffset, const QPoint &to) const;

    qint64 offsetWithItemFirst(int index) const { return qint64(lineOf(index)) * linePitch(); }
    // The nearest offset that shows the whole cell, or its beginning if it's larger than the view.
    qint64 offsetShowing(int index) const;
    // How far to scroll in one step during a drag. The further the pointer is outside the view, the faster it
    // scrolls.
    int autoScrollDistance(const QPoint &pointer) const;
};
