/*
 * Counts key and mouse presses in the watched windows through one shared event filter, which never
 * holds an event back.
 */
#include "core/feedback/waitingpeople.h"

#include <QEvent>
#include <QObject>

void WaitingPeople::watchForPresses(QObject *window)
{
    class Watcher : public QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            // The keys of commands arrive only as ShortcutOverride.
            if (event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride
                || event->type() == QEvent::MouseButtonPress)
                ++s_presses;
            return false;
        }
    };
    static auto *const watcher = new Watcher;
    // Qt doesn't install the same filter twice, so a window can be passed again each time it is
    // shown.
    window->installEventFilter(watcher);
}
