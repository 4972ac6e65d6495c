/*
 * Paints rating stars and color labels, and holds the geometry and the color decisions behind
 * them. Drawing a rating, measuring its width and finding the star under a click all use the same
 * star pitch, so they must change together or clicks would select the wrong star. Labels and dots
 * share one helper for filled shapes, and text on labels is chosen by the mean of red, green and
 * blue.
 */
#include "controls/look/itempainting.h"

#include "controls/look/appearance.h"

#include <QPainter>
#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr double starPitch = 1.12; // distance from one star to the next, relative to the height
static constexpr double emptyStarOpacity = 0.22;
static constexpr double labelRadius = 4;

static QPolygonF starIn(const QRectF &square)
{
    constexpr int corners = 10;
    constexpr double innerRadius = 0.48;
    // The upper point is further from the center than the two lower ones.
    const QPointF centre = square.center() + QPointF(0, square.height() * 0.045);
    QPolygonF star;
    for (int corner = 0; corner < corners; ++corner) {
        // Even corners are points and odd ones are notches. Corner 0 is at the top because y grows
        // downward, and the others follow clockwise in steps of 36 degrees.
        const double angle = 2 * std::numbers::pi * corner / corners;
        const double radius = square.height() / 2 * (corner % 2 ? innerRadius : 1);
        star << centre + radius * QPointF(std::sin(angle), -std::cos(angle));
    }
    return star;
}

static QColor starColor()
{
    return KVAppearance::singleton().useDarkMode() ? QColor(0xf2, 0xbf, 0x4b) : QColor(0xd9, 0x8c, 0x0a);
}

void drawRating(QPainter &painter, int rating, const QRectF &rect, const QColor &color)
{
    const QColor filled = color.isValid() ? color : starColor();
    const QColor empty =
        withAlpha(color.isValid() ? color : KVAppearance::singleton().textColor(), emptyStarOpacity);
    const double side = rect.height();
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    for (int star = 0; star < maximumRating; ++star) {
        painter.setBrush(star < rating ? filled : empty);
        // With a height of 10, the stars start at 0, 11.2, 22.4, 33.6 and 44.8.
        painter.drawPolygon(starIn(QRectF(rect.x() + star * side * starPitch, rect.y(), side, side)));
    }
    painter.restore();
}

double ratingWidth(double height)
{
    // The last star has no gap after it: a height of 10 gives 10 * (1 + 4 * 1.12) = 54.8.
    return height * (1 + (maximumRating - 1) * starPitch);
}

std::optional<int> ratingAt(double x, const QRectF &rect)
{
    const double place = x - rect.x();
    // This also returns for a height of 0, before the division below.
    if (place < 0 || place >= ratingWidth(rect.height()))
        return {};
    // With a height of 10, a click at 25 gives 25 / 11.2 = 2.2, so 3 stars. The gap after a star
    // counts as part of that star.
    return int(place / (rect.height() * starPitch)) + 1;
}

static void fillRounded(QPainter &painter, const QRectF &rect, double radius, const QColor &color)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawRoundedRect(rect, radius, radius);
    painter.restore();
}

void drawColorLabel(QPainter &painter, const QRectF &rect, const QColor &color)
{
    fillRounded(painter, rect, labelRadius, color);
}

void drawLabelDot(QPainter &painter, const QRectF &rect, const QColor &color)
{
    // Proportions of 1 to 1 give the largest centered square, and half its width as the corner
    // radius makes it a circle.
    const QRectF disc = imageRectForIconRect(rect, {1, 1});
    fillRounded(painter, disc, disc.width() / 2, color);
}

static double meanOf(const QColor &color)
{
    return (double(color.redF()) + color.greenF() + color.blueF()) / 3;
}

bool isLightColor(const QColor &color)
{
    // Means from 0.4 to 0.6 are neither light nor dark, so the two functions aren't opposites.
    return meanOf(color) > 0.6;
}

bool isDarkColor(const QColor &color)
{
    return meanOf(color) < 0.4;
}

bool colorNeedsWhiteText(const QColor &color)
{
    // Pure blue has a mean of 0.33 and needs white text; yellow has 0.67 and gets black.
    return color.isValid() && meanOf(color) < 0.5;
}

QColor textColorOnLabel(const QColor &label)
{
    return colorNeedsWhiteText(label) ? Qt::white : Qt::black;
}

QColor withAlpha(QColor color, double alpha)
{
    color.setAlphaF(float(alpha));
    return color;
}

QRectF imageRectForIconRect(const QRectF &rect, const QSizeF &iconSize)
{
    // Without an area there are no proportions to keep, so the result is an empty rectangle at the
    // center.
    if (iconSize.isEmpty() || rect.isEmpty())
        return {rect.center(), QSizeF(0, 0)};
    const QSizeF fitted = iconSize.scaled(rect.size(), Qt::KeepAspectRatio);
    // Rounding down keeps the result inside the rectangle: a 3:2 picture in 100 by 100 becomes 100
    // by 66.
    QRectF result(0, 0, std::floor(fitted.width()), std::floor(fitted.height()));
    result.moveCenter(rect.center());
    return result;
}
