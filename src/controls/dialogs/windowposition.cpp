#include "controls/dialogs/windowposition.h"

#include "core/preferences/pref.h"

#include <QApplication>
#include <QPointer>
#include <QWidget>
#include <QWindow>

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

// In the order in which people came to them, the latest last.
static QList<QPointer<QWindow>> visitedWindows;

static void rememberVisits()
{
    const auto *application = qobject_cast<QGuiApplication *>(QCoreApplication::instance());
    if (!application)
        return;
    QObject::connect(application, &QGuiApplication::focusWindowChanged, application, [](QWindow *window) {
        visitedWindows.removeIf([=](const QPointer<QWindow> &one) { return !one || one == window; });
        if (window)
            visitedWindows << window;
    });
}
Q_COREAPP_STARTUP_FUNCTION(rememberVisits)

// The active window may be another program's, or a panel that has just closed: then it is the one below.
QWidget *windowToCover()
{
    if (QWidget *front = QApplication::activeWindow(); front && front->isVisible())
        return front;
    QWidget *found = nullptr;
    qsizetype latest = -1;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        const qsizetype visit = visitedWindows.indexOf(window->windowHandle());
        if (window->isVisible() && (visit > latest || (!found && window->inherits("QMainWindow")))) {
            found = window;
            latest = visit;
        }
    }
    return found;
}

void moveOverWindowToCover(QWidget *window)
{
    if (const QWidget *below = windowToCover())
        window->move(below->geometry().center() - window->rect().center());
}

void passFocusOn(const QWidget *closedPanel)
{
    const QWindow *focused = QGuiApplication::focusWindow();
    if (!focused || focused != closedPanel->windowHandle() || closedPanel->isVisible())
        return;
    if (QWidget *below = windowToCover())
        below->activateWindow();
}
