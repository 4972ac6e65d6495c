#pragma once

#include <QRect>
#include <vector>

// The items from `first` up to, but without, `end`.
struct IndexRange {
    int first = 0;
    int end = 0;

    bool operator==(const IndexRange &) const = default;
    bool contains(int index) const { return index >= first && index < end; }
};

// Where the cells of the icon grid lie. Nothing is stored per item: every answer is computed, so a million
// cost what ten do. The cells stand in lines, which follow each other along the one axis that scrolls: rows
// from the top, or, in a strip, single cells from the left. Places along that axis have 64 bits; rectangles
// and points are those of the viewport, scrolled by `offset`.
//
// Rows take as many cells as fit, and what is left of the width widens them.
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

    QRect cellRect(int index) const; // of a very distant cell: somewhere far out on its side
    IndexRange visibleItems() const;
    int indexAt(const QPoint &point) const; // -1 between the cells
    // Where dropped items go: before `index`, which is shown at the end of `line` when it begins the next.
    struct Insertion {
        int index = -1;
        int line = 0;
        bool operator==(const Insertion &) const = default;
    };
    Insertion insertionAt(const QPoint &point) const;

    // The cells that a band meets; it began at `from` when the offset was `fromOffset`.
    std::vector<IndexRange> itemsInBand(const QPoint &from, qint64 fromOffset, const QPoint &to) const;
    QRect bandRect(const QPoint &from, qint64 fromOffset, const QPoint &to) const;

    qint64 offsetWithItemFirst(int index) const { return qint64(lineOf(index)) * linePitch(); }
    qint64 offsetShowing(int index) const; // the nearest that shows all of the cell, or its beginning
    // How far to scroll in one step while something is dragged: the more, the further out the pointer is.
    int autoScrollDistance(const QPoint &pointer) const;
};
