/*
 * Adapts XMP areas to a picture whose pixels were turned upright. turnAreas() walks through all
 * properties and picks out two notations of areas by the ends of their keys. Both are converted to
 * an Area with its center, go through turned(), and are written back in their own notation. Values
 * are replaced but no properties are added or removed, so the loop over the XMP data stays valid.
 */
#include "metadata/pictures/turnedareas.h"

#include <QStringList>

namespace {
struct Area {
    double x = 0, y = 0, width = 0, height = 0; // of the center, as fractions of the picture
};

// From 5 on, the sides are swapped, so width and height change places, too. With orientation 6,
// the center (0.2, 0.3) with size 0.1 x 0.4 becomes (0.7, 0.2) with size 0.4 x 0.1.
Area turned(const Area &area, int orientation)
{
    const auto [x, y, width, height] = area;
    switch (orientation) {
    case 2:
        return {1 - x, y, width, height};
    case 3:
        return {1 - x, 1 - y, width, height};
    case 4:
        return {x, 1 - y, width, height};
    case 5:
        return {y, x, height, width};
    case 6:
        return {1 - y, x, height, width};
    case 7:
        return {1 - y, 1 - x, height, width};
    case 8:
        return {y, 1 - x, height, width};
    default:
        return area;
    }
}

std::string numberText(double number)
{
    // Fixed notation avoids exponents: 0.00001 becomes "0.000010".
    return QByteArray::number(number, 'f', 6).toStdString();
}

// Each number is a property of its own. Points have no width and height.
void turnArea(Exiv2::XmpData &xmp, const std::string &x, int orientation)
{
    // Cutting off the final "x" leaves the common start of the four keys, such as ".../stArea:".
    const std::string area = x.substr(0, x.size() - 1);
    const auto value = [&](const char *name) { return xmp.findKey(Exiv2::XmpKey(area + name)); };
    const auto number = [&](const char *name) {
        const auto found = value(name);
        return found == xmp.end() ? 0 : QByteArray::fromStdString(found->toString()).toDouble();
    };
    // All four numbers are read before the first is replaced, because the new x may depend on the
    // old y. Missing ones count as 0, and replace() doesn't create them.
    const Area result = turned({number("x"), number("y"), number("w"), number("h")}, orientation);
    const auto replace = [&](const char *name, double with) {
        if (const auto found = value(name); found != xmp.end())
            found->setValue(numberText(with));
    };
    replace("x", result.x);
    replace("y", result.y);
    replace("w", result.width);
    replace("h", result.height);
}

// Contains the left, the top, the width and the height.
void turnRectangle(Exiv2::Xmpdatum &rectangle, int orientation)
{
    const QStringList numbers = QString::fromStdString(rectangle.toString()).split(',');
    if (numbers.size() != 4)
        return;
    // turned() needs the center, so half the size is added here and half the new size subtracted
    // below. With orientation 6, "0.1, 0.2, 0.2, 0.4" has the center (0.2, 0.4) and ends up as
    // left 0.4, top 0.1, width 0.4, height 0.2.
    const double width = numbers[2].toDouble(), height = numbers[3].toDouble();
    const Area area = turned(
        {numbers[0].toDouble() + width / 2, numbers[1].toDouble() + height / 2, width, height}, orientation);
    rectangle.setValue(numberText(area.x - area.width / 2) + ", " + numberText(area.y - area.height / 2)
        + ", " + numberText(area.width) + ", " + numberText(area.height));
}
}

void turnAreas(Exiv2::XmpData &xmp, int orientation, QSize newSize)
{
    for (Exiv2::Xmpdatum &value : xmp) {
        const std::string key = value.key();
        const auto endsWith = [&](std::string_view end) { return std::string_view(key).ends_with(end); };
        // Reacts to x alone, as turnArea() changes the other three as well. Reacting to each would
        // turn the area several times.
        if (endsWith("/stArea:x"))
            turnArea(xmp, key, orientation);
        else if (endsWith("/MPReg:Rectangle"))
            turnRectangle(value, orientation);
        else if (endsWith("AppliedToDimensions/stDim:w"))
            value.setValue(std::to_string(newSize.width()));
        else if (endsWith("AppliedToDimensions/stDim:h"))
            value.setValue(std::to_string(newSize.height()));
    }
}
