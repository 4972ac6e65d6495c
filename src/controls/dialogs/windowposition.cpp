#include "controls/dialogs/windowposition.h"

#include "core/preferences/pref.h"

#include <QApplication>
#include <QWidget>

static constexpr QPoint placeToGrab(40, 10); // of the title bar

void saveWindowPos(const QWidget *window, const QString &baseKey)
{
    Pref<double>(baseKey + ".x").set(window->x());
    Pref<double>(baseKey + ".y").set(window->y());
}

void restoreWindowPos(QWidget *window, const QString &baseKey)
{
    const auto stored = [&](const char *axis) {
        return int(qBound<double>(-QWIDGETSIZE_MAX, Pref<double>(baseKey + axis).get(), QWIDGETSIZE_MAX));
    };
    const QPoint corner(stored(".x"), stored(".y"));
    if (!corner.isNull() && QGuiApplication::screenAt(corner + placeToGrab))
        window->move(corner);
}

// The active window may be another program's, or a progress window that has just closed.
QWidget *windowToCover()
{
    if (QWidget *front = QApplication::activeWindow(); front && front->isVisible())
        return front;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && window->inherits("QMainWindow"))
            return window;
    }
    return nullptr;
}

void moveOverWindowToCover(QWidget *window)
{
    if (const QWidget *below = windowToCover())
        window->move(below->geometry().center() - window->rect().center());
}
