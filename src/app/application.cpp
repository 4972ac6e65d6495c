#include "app/application.h"

#include "controls/commands/commands.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "platform/system/callstack.h"
#include "platform/system/decimalpoint.h"

#include <QSet>
#include <optional>

static void exceptionHandler(const QString &what)
{
    TavLog("exception caught: " + what);
    for (const QString &call : platform::callStack())
        TavLog(call);
    TavLog("\n");
}

// An uncaught exception in a thread can leave things half done, so the program can't go on. Log the reason.
[[noreturn]] static void logAndAbort()
{
    try {
        if (std::current_exception())
            throw;
    } catch (const std::exception &exception) {
        exceptionHandler(exception.what());
    } catch (...) {
        exceptionHandler("unknown");
    }
    std::abort();
}

bool announceKey(const QKeyEvent &key)
{
    const bool withControl = key.modifiers() & Qt::ControlModifier;
    if (!withControl && (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab))
        Notifications::center().post(Notify::TabKeyHit);
    if (!withControl || (key.key() != Qt::Key_Plus && key.key() != Qt::Key_Minus))
        return false;
    Notifications::center().post(key.key() == Qt::Key_Plus ? Notify::CommandPlus : Notify::CommandMinus);
    return true;
}

void nameTheProgram()
{
    QCoreApplication::setApplicationName("Tavrolind");
    QCoreApplication::setApplicationVersion(TAVROLIND_VERSION);
}

VXApplication::VXApplication(int &argc, char **argv)
    : QApplication(argc, argv)
{
    std::set_terminate(logAndAbort);
    platform::keepDecimalPoint();
    nameTheProgram();
    setDesktopFileName("de.kestrovel.tavrolind");
    setQuitOnLastWindowClosed(false);
    connect(this, &QGuiApplication::applicationStateChanged, [](Qt::ApplicationState state) {
        if (state == Qt::ApplicationInactive)
            Notifications::center().post(Notify::ResignedActive);
    });
}

static bool isOfDrag(const QEvent &event)
{
    return event.type() == QEvent::DragEnter || event.type() == QEvent::DragMove
        || event.type() == QEvent::DragLeave || event.type() == QEvent::Drop;
}

// Qt sends the later events of a drag to the last widget that accepted it, even if that widget has been
// deleted meanwhile, for example because its window switched to another view style.
bool VXApplication::notifyOfDrag(QObject *widget, QEvent *event)
{
    if (event->type() != QEvent::DragEnter)
        return m_dropTarget && QApplication::notify(widget, event);
    const QPointer entered(widget);
    const bool isHandled = QApplication::notify(widget, event);
    if (isHandled && event->isAccepted())
        m_dropTarget = entered;
    return isHandled;
}

static bool isCommand(const QObject &receiver, const QEvent &event)
{
    static const QSet<int> byHand = {QEvent::KeyPress, QEvent::MouseButtonPress, QEvent::MouseButtonRelease,
        QEvent::MouseButtonDblClick, QEvent::Drop};
    return event.type() == QEvent::Shortcut
        || (event.spontaneous() && receiver.isWindowType() && byHand.contains(event.type()));
}

bool VXApplication::notify(QObject *receiver, QEvent *event)
{
    std::optional<UndoScope> step;
    if (isCommand(*receiver, *event))
        step.emplace();
    try {
        // Qt sends a key to the window once, and then to one widget after the other.
        if (event->type() == QEvent::KeyPress && receiver->isWindowType()
            && announceKey(static_cast<QKeyEvent &>(*event)))
            return true;
        // The window gets it first, where HeldInput may keep it.
        if (event->type() == QEvent::ShortcutOverride && receiver->isWidgetType()
            && Commands::fieldLeavesKeyAlone(static_cast<QKeyEvent &>(*event))) {
            event->ignore();
            return false;
        }
        if (isOfDrag(*event) && receiver->isWidgetType())
            return notifyOfDrag(receiver, event);
        return QApplication::notify(receiver, event);
    } catch (const std::exception &exception) {
        exceptionHandler(exception.what());
    }
    return false;
}

bool VXApplication::event(QEvent *event)
{
    if (event->type() != QEvent::Quit || !quitRequested)
        return QApplication::event(event);
    event->ignore();
    quitRequested();
    return true;
}
