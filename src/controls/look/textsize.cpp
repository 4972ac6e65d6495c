/*
 * Derives growth factors from the current font, with 1 as the least, so small text never shrinks a
 * size or width.
 */
#include "controls/look/textsize.h"

#include <QApplication>
#include <QFontInfo>
#include <QScreen>

static double growthOfDesktopText()
{
    constexpr double usualPoints = 10, usualDots = 96;
    const QFont font = QApplication::font();
    const double dots = QGuiApplication::primaryScreen()->logicalDotsPerInchY();
    // pixelSize() is -1 if the font was set in points. At 96 dots per inch, 15 pt become 20 dots,
    // and 20 / 13.33 gives 1.5.
    const double inches = font.pixelSize() > 0 ? font.pixelSize() / dots : font.pointSizeF() / 72;
    return std::max(inches * dots / (usualPoints / 72 * usualDots), 1.0);
}

int textPixels(int size)
{
    return qRound(size * growthOfDesktopText());
}

static double growthOf(const QFont &font)
{
    constexpr double usualPixels = 13;
    return std::max(QFontInfo(font).pixelSize() / usualPixels, 1.0);
}

int widthForText(int width, const QFont &font)
{
    return qRound(width * growthOf(font));
}

int widthWithoutGrowth(int width, const QFont &font)
{
    return qRound(width / growthOf(font));
}
