#include "controls/windowposition.h"

#include "core/preferences.h"

#include <QGuiApplication>
#include <QWidget>

static constexpr QPoint placeToGrab(40, 10); // of the title bar

void saveWindowPos(const QWidget *window, const QString &baseKey)
{
    VXPrefsManager &preferences = VXPrefsManager::singleton();
    preferences.prefSetDouble(window->x(), baseKey + ".x");
    preferences.prefSetDouble(window->y(), baseKey + ".y");
}

void restoreWindowPos(QWidget *window, const QString &baseKey)
{
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    const auto stored = [&](const char *axis) {
        return int(
            qBound<double>(-QWIDGETSIZE_MAX, preferences.prefGetDouble(baseKey + axis), QWIDGETSIZE_MAX));
    };
    const QPoint corner(stored(".x"), stored(".y"));
    if (!corner.isNull() && QGuiApplication::screenAt(corner + placeToGrab))
        window->move(corner);
}
