#pragma once

#include <QList>
#include <QRect>

// Positions of the parts of a cell in the icon grid: the picture at the top, then the name and the
// annotations. The texts take the room they need at the bottom, and the picture gets the rest.
struct IconCellMetrics {
    int fontSize = 10;
    bool drawsName = true;
    bool showsRatings = false;
    QList<int> annotationLines; // the number of text lines in each annotation

    bool operator==(const IconCellMetrics &) const = default;

    int nameHeight() const;
    int objectInfoHeight() const; // height of all annotations
    int annotationFieldHeightForLines(int lines) const;

    // The smallest height that leaves enough room for a photo of the usual proportions.
    int leastCellHeight(int width) const;

    QRect iconRect(const QRect &cell) const;
    QRect pictureRect(const QRect &cell) const; // the area that a picture can fill
    // Stars are at the bottom edge of the picture as it is drawn, badges in its upper corners.
    QRect ratingRect(const QRect &cell, const QRect &picture) const;
    // Empty if it would be too small.
    QRect badgeRect(const QRect &cell, const QRect &picture, Qt::Alignment side) const;
    QRect nameRect(const QRect &cell) const;
    QRect objectInfoRect(const QRect &cell) const;
    QRect annotationRect(const QRect &cell, int annotation) const; // annotations count from 0
    static QRect quickEditRect(const QRect &cell);
};
