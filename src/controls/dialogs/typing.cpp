/*
 * Notices typing with an event filter for the whole application, so that awaitPause() can hold
 * back an interruption until people stop. Events are only observed and always passed on.
 */
#include "controls/dialogs/typing.h"

#include "controls/editors/fieldparts.h"
#include "core/base/runloop.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTextEdit>

static constexpr std::chrono::milliseconds betweenKeys(800);

const Typing &Typing::watch()
{
    // The filter is installed by the first call, so earlier keys go unnoticed.
    static const auto *typing = new Typing;
    return *typing;
}

bool Typing::awaitPause()
{
    if (!watch().isUnderWay())
        return false;
    const RunLoop::ModalScope question;
    // Keys pressed during the wait extend it, so this checks again each time.
    while (watch().isUnderWay())
        RunLoop::runFor(watch().untilPause() / 1000.0);
    return true;
}

Typing::Typing()
{
    qApp->installEventFilter(this);
}

bool Typing::isInField()
{
    return isField(QApplication::focusWidget());
}

bool Typing::isField(const QObject *widget)
{
    return qobject_cast<const QLineEdit *>(widget) || qobject_cast<const QTextEdit *>(widget);
}

bool Typing::eventFilter(QObject *watched, QEvent *event)
{
    // The keys of commands arrive only as ShortcutOverride.
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    // A key goes to the window before it goes to a widget. Looking only at the window counts it
    // once.
    if (!isKey || !watched->isWindowType())
        return false;
    const auto &key = static_cast<const QKeyEvent &>(*event);
    // These keys end the typing, so there is nothing left to wait for.
    if (isReturnKey(key) || key.key() == Qt::Key_Escape)
        m_pause = {};
    else if (isInField() || key.matches(QKeySequence::Undo) || key.matches(QKeySequence::Redo))
        m_pause.setRemainingTime(betweenKeys);
    return false;
}
