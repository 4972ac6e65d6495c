#pragma once

#include <QColor>
#include <QRectF>
#include <optional>

class QPainter;

// How ratings and colour labels look, the same in the grid, in lists and in the inspector. All of it leaves
// the painter as it was.

constexpr int maximumRating = 5;
// Lyrics and captions can be pages, which nobody sees in a cell or a tool tip.
constexpr int longestTextOfCell = 1000;

// Five stars from the left edge of the rectangle, each as high as it; the first `rating` are filled, the
// others faint. Without a colour they take the scheme's; on a selected row, pass the colour of its text.
void drawRating(QPainter &painter, int rating, const QRectF &rect, const QColor &color = {});
double ratingWidth(double height); // the room that they take
// The rating that a click at x chooses; none beside the stars.
std::optional<int> ratingAt(double x, const QRectF &rect);

void drawColorLabel(QPainter &painter, const QRectF &rect, const QColor &color); // a plate behind a name
void drawLabelDot(QPainter &painter, const QRectF &rect, const QColor &color); // a disc in the middle
QColor textColorOnLabel(const QColor &label); // black or white, whichever reads better

bool isLightColor(const QColor &color);
bool isDarkColor(const QColor &color);
bool colorNeedsWhiteText(const QColor &color); // false for an invalid one
QColor withAlpha(QColor color, double alpha);

// The largest rectangle with the picture's proportions and whole sides that fits, in the middle.
QRectF imageRectForIconRect(const QRectF &rect, const QSizeF &iconSize);
