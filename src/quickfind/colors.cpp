/*
 * Gives the program a light or dark palette that matches the desktop. One update function chooses
 * between two fixed color sets, runs once at the start and again whenever the desktop reports a
 * change.
 */
#include "quickfind/colors.h"

#include "platform/desktop/darkmode.h"

#include <QApplication>
#include <QPalette>
#include <QStyleFactory>

namespace {
struct Colors {
    QRgb window, text, faintText, line, highlight;
};
// The numbers are 0xAARRGGBB, and ff makes each color opaque.
constexpr Colors light = {0xfffbfbfc, 0xff1d2025, 0xff606773, 0xffbec4cd, 0xff1f6bab};
constexpr Colors dark = {0xff313338, 0xffe6e8eb, 0xff9fa6b1, 0xff565d68, 0xff4f9bd8};
}

// Qt derives the remaining shades from the window color; the roles below are then set explicitly.
static QPalette paletteOf(const Colors &colors)
{
    QPalette palette(QColor(colors.window), QColor(colors.window));
    for (const auto role :
        {QPalette::Text, QPalette::WindowText, QPalette::ButtonText, QPalette::ToolTipText})
        palette.setColor(role, colors.text);
    for (const auto role : {QPalette::Base, QPalette::ToolTipBase})
        palette.setColor(role, colors.window);
    palette.setColor(QPalette::PlaceholderText, colors.faintText);
    palette.setColor(QPalette::Mid, colors.line);
    palette.setColor(QPalette::Highlight, colors.highlight);
    palette.setColor(QPalette::HighlightedText, Qt::white);
    return palette;
}

void followDesktopColors()
{
    // Used if the desktop doesn't say whether it is light or dark.
    const bool themeIsDark = QApplication::palette().color(QPalette::Window).lightness() < 128;
    // The theme's own palette had to be read before, since update() replaces it.
    QApplication::setStyle(QStyleFactory::create("Fusion"));
    // Captures by value, because it is called long after this function has returned.
    const auto update = [themeIsDark] {
        QApplication::setPalette(paletteOf(platform::desktopIsDark().value_or(themeIsDark) ? dark : light));
    };
    update();
    platform::watchDesktopIsDark(qApp, update);
}
