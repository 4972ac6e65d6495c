#pragma once

#include <QColor>
#include <QRectF>
#include <optional>

class QPainter;

// Paints ratings and color labels, so that they look the same in the grid, in lists and in the inspector.
// These functions restore the painter's state.

constexpr int maximumRating = 5;
// Lyrics and captions can be pages long, which nobody can read in a cell or a tool tip.
constexpr int longestTextOfCell = 1000;

// Draws five stars as high as the rectangle, starting at its left edge. The first `rating` stars are filled,
// the others faint. The default color is that of the color scheme; on a selected row, pass its text color.
void drawRating(QPainter &painter, int rating, const QRectF &rect, const QColor &color = {});
double ratingWidth(double height); // the width of five stars
// The rating that a click at x selects, or none if the click isn't on a star.
std::optional<int> ratingAt(double x, const QRectF &rect);

// The background behind a name.
void drawColorLabel(QPainter &painter, const QRectF &rect, const QColor &color);
void drawLabelDot(QPainter &painter, const QRectF &rect, const QColor &color); // a dot in the center
QColor textColorOnLabel(const QColor &label); // black or white, whichever is easier to read

bool isLightColor(const QColor &color);
bool isDarkColor(const QColor &color);
bool colorNeedsWhiteText(const QColor &color); // false for an invalid color
QColor withAlpha(QColor color, double alpha);

// The largest centered rectangle that fits, has the picture's proportions and uses whole pixels.
QRectF imageRectForIconRect(const QRectF &rect, const QSizeF &iconSize);
