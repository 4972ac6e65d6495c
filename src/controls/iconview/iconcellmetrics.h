#pragma once

#include <QList>
#include <QRect>

// Where the parts of a cell of the icon grid lie: from the top the picture, the name and the annotations. The
// texts take what they need at the bottom, and the picture gets the rest.
struct IconCellMetrics {
    int fontSize = 10;
    bool drawsName = true;
    bool showsRatings = false;
    QList<int> annotationLines; // how many lines of text each annotation takes

    bool operator==(const IconCellMetrics &) const = default;

    int nameHeight() const;
    int objectInfoHeight() const; // of all annotations
    int annotationFieldHeightForLines(int lines) const;

    int leastCellHeight(int width) const; // with which the texts leave a photo its usual proportions

    QRect iconRect(const QRect &cell) const;
    QRect pictureRect(const QRect &cell) const; // the part of the icon rectangle that a picture may fill
    // Stars lie on the foot of the picture as it is drawn, badges on its upper corners.
    QRect ratingRect(const QRect &cell, const QRect &picture) const;
    QRect badgeRect(const QRect &cell, const QRect &picture,
        Qt::Alignment side) const; // empty where it would be too small
    QRect nameRect(const QRect &cell) const;
    QRect objectInfoRect(const QRect &cell) const;
    QRect annotationRect(const QRect &cell, int annotation) const; // from 0
    static QRect quickEditRect(const QRect &cell);
};
