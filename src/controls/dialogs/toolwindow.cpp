#include "controls/dialogs/toolwindow.h"

#include "controls/dialogs/windowposition.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/pref.h"

#include <QKeyEvent>
#include <QPushButton>
#include <QScreen>
#include <QWindow>

static Pref<int> lengthOfFrame(const char *frameKey, const char *side)
{
    return {QString(frameKey) + side, 0, {0, QWIDGETSIZE_MAX}};
}

ToolWindow::ToolWindow(Keys keys, QWidget *parent)
    : QWidget(parent, parent ? Qt::Dialog : Qt::Window)
    , m_keys(keys)
{
    setAttribute(Qt::WA_QuitOnClose, false);
    Notifications &center = Notifications::center();
    center.observe(Notify::DatabaseWillLoad, this, [this] { databaseWillLoad(); });
    center.observe(Notify::DatabaseLoaded, this, [this] { databaseLoaded(); });
    center.observe(Notify::Quitting, this, [this] {
        saveForNextStart();
        appWillTerminate();
    });
}

void ToolWindow::showGUI()
{
    if (!std::exchange(m_wasShown, true)) // now the subclass has set the size
        restoreFrame();
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
    rememberOpen(true);
}

bool ToolWindow::wasOpenAtQuit(Keys keys)
{
    return keys.wasOpen && Pref<bool>(keys.wasOpen).get();
}

bool ToolWindow::event(QEvent *event)
{
    // Minimizing a window hides it spontaneously. Setting its position then would bring it back.
    if (event->type() == QEvent::Hide && !event->spontaneous()) {
        saveFrame();
        windowHandle()->setFramePosition(pos()); // otherwise the desktop moves it when it is shown again
    }
    if (event->type() == QEvent::Close)
        rememberOpen(false);
    return QWidget::event(event);
}

void ToolWindow::setDialogButtons(QPushButton *standard, QPushButton *cancel)
{
    standard->setDefault(true);
    m_standardButton = standard;
    m_cancelButton = cancel;
}

// These aren't shortcuts, because those would also take the keys from an open menu.
void ToolWindow::keyPressEvent(QKeyEvent *event)
{
    auto *focused = qobject_cast<QPushButton *>(focusWidget());
    if (m_cancelButton && event->key() == Qt::Key_Escape)
        m_cancelButton->click();
    else if (m_closesWithEscape && event->key() == Qt::Key_Escape)
        close();
    else if (m_standardButton && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        (focused ? focused : m_standardButton)->click();
    else
        QWidget::keyPressEvent(event);
}

void ToolWindow::saveFrame() const
{
    if (!m_keys.frame || windowState() != Qt::WindowNoState)
        return;
    saveWindowPos(this, m_keys.frame);
    lengthOfFrame(m_keys.frame, ".width").set(width());
    lengthOfFrame(m_keys.frame, ".height").set(height());
}

// The window may last have been used on a larger screen.
void ToolWindow::restoreFrame()
{
    if (!m_keys.frame)
        return;
    const QSize stored(
        lengthOfFrame(m_keys.frame, ".width").get(), lengthOfFrame(m_keys.frame, ".height").get());
    if (!stored.isEmpty())
        resize(stored.boundedTo(screen()->availableVirtualSize()));
    restoreWindowPos(this, m_keys.frame);
}

void ToolWindow::saveForNextStart() const
{
    if (isVisible())
        saveFrame();
    rememberOpen(isVisible());
}

// Also called while the program is running, because it may crash.
void ToolWindow::rememberOpen(bool isOpen) const
{
    if (m_keys.wasOpen)
        Pref<bool>(m_keys.wasOpen).set(isOpen);
}
