#include "controls/dialogs/windowposition.h"

#include "controls/dialogs/focusrefusal.h"
#include "controls/dialogs/lateclicks.h"
#include "controls/dialogs/windowfit.h"
#include "core/preferences/pref.h"

#include <QApplication>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <algorithm>

static constexpr QPoint placeToGrab(40, 10); // a point in the title bar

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

// The windows in the order people last used them, the most recent one at the end.
static QList<QPointer<QWindow>> visitedWindows;

static void returnFocus()
{
    const QWindow *focused = QGuiApplication::focusWindow();
    QWidget *below = focused && focused->isVisible() ? nullptr : windowToCover();
    if (below && !otherProgramHasFocus())
        below->activateWindow();
}

// When two windows close at once, the desktop may give the focus to a dialog that has just closed, or to no
// window. Keys would then do nothing until people click.
static void lookWhetherClosed(const QWindow *focused)
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    const bool isPanelOrDialog = std::ranges::any_of(windows, [focused](const QWidget *window) {
        return window->windowHandle() == focused && !window->inherits("QMainWindow")
            && (focused->type() == Qt::Dialog || focused->type() == Qt::Window);
    });
    if (isPanelOrDialog && !focused->isVisible())
        QTimer::singleShot(0, qApp, returnFocus);
}

static void rememberVisit(QWindow *window)
{
    const bool isNew = !visitedWindows.contains(window);
    visitedWindows.removeIf([=](const QPointer<QWindow> &one) { return !one || one == window; });
    if (!window)
        return;
    visitedWindows << window;
    lookWhetherClosed(window);
    if (isNew) {
        QObject::connect(window, &QWindow::visibleChanged, window, [window] {
            if (window == QGuiApplication::focusWindow())
                lookWhetherClosed(window);
        });
    }
}

// While a menu or a list of suggestions is open, Qt ignores that another window gets the focus. If people
// press Return there and the dialog closes, too, no window would be active, and screen readers would say
// nothing.
static void activateWindowWithFocus()
{
    QWidget *window = widgetOf(QGuiApplication::focusWindow());
    if (window && !QApplication::activeWindow())
        QApplication::setActiveWindow(window);
}

static void followWindows()
{
    auto *application = qobject_cast<QApplication *>(QCoreApplication::instance());
    if (!application)
        return;
    QObject::connect(application, &QGuiApplication::focusWindowChanged, application, rememberVisit);
    QObject::connect(application, &QGuiApplication::focusWindowChanged, application,
        [application] { QTimer::singleShot(0, application, activateWindowWithFocus); });
    fitWindowsToScreen(application);
    keepLateClicksFromTakingFocus(application);
}
Q_COREAPP_STARTUP_FUNCTION(followWindows)

static QWidget *lastWindowBefore(const QWidget *front)
{
    QWidget *found = nullptr;
    qsizetype latest = -1;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        const qsizetype visit = visitedWindows.indexOf(window->windowHandle());
        const bool isCandidate = window != front && window->isVisible();
        if (isCandidate && (visit > latest || (!found && window->inherits("QMainWindow")))) {
            found = window;
            latest = visit;
        }
    }
    return found;
}

QWidget *widgetOf(const QWindow *window)
{
    const QWidget *widget = window ? QWidget::find(window->winId()) : nullptr;
    return widget ? widget->window() : nullptr;
}

// If the active window belongs to another program or has just closed, this returns the last one before it.
QWidget *windowToCover()
{
    const QWindow *focused = QGuiApplication::focusWindow();
    QWidget *front = focused ? widgetOf(focused) : QApplication::activeWindow();
    return front && front->isVisible() ? front : lastWindowBefore(front);
}

void returnToWindowBefore(const QWidget *closing)
{
    QWidget *before = closing->isActiveWindow() ? lastWindowBefore(closing) : nullptr;
    if (before && !otherProgramHasFocus())
        before->activateWindow();
}

void moveOverWindowToCover(QWidget *window)
{
    if (const QWidget *below = windowToCover())
        window->move(below->geometry().center() - window->rect().center());
}

static bool peopleAreElsewhere()
{
    const bool isActive = QGuiApplication::applicationState() == Qt::ApplicationActive;
    return !visitedWindows.isEmpty() && (!isActive || otherProgramHasFocus());
}

bool leaveKeysToOtherProgram(QWidget *dialog)
{
    if (!peopleAreElsewhere())
        return false;
    new FocusRefusal(dialog);
    return true;
}

void openWhenPeopleAreHere(QWidget *window, const std::function<void()> &open)
{
    if (!peopleAreElsewhere())
        return open();
    constexpr int moment = 100;
    QTimer::singleShot(moment, window, [=] { openWhenPeopleAreHere(window, open); });
}
