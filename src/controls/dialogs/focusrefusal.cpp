#include "controls/dialogs/focusrefusal.h"

#include <QGuiApplication>
#include <QWidget>
#include <QWindow>
#include <cstdlib>
#include <memory>
#include <unistd.h>
#include <xcb/xcb.h>

static xcb_connection_t *display()
{
    const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

static xcb_atom_t atom(const QByteArray &name)
{
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(display(), xcb_intern_atom(display(), false, name.size(), name), nullptr),
        std::free);
    return reply ? reply->atom : XCB_NONE;
}

static xcb_atom_t activeWindowAtom()
{
    static const xcb_atom_t known = atom("_NET_ACTIVE_WINDOW");
    return known;
}

// The file dialogs of some desktops have their own connection to the display. Also true if the window is
// gone.
static bool isOfThisProcess(xcb_window_t window)
{
    static const xcb_atom_t processAtom = atom("_NET_WM_PID");
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> reply(
        xcb_get_property_reply(display(),
            xcb_get_property(display(), false, window, processAtom, XCB_ATOM_CARDINAL, 0, 1), nullptr),
        std::free);
    return !reply
        || (reply->value_len == 1
            && *static_cast<const quint32 *>(xcb_get_property_value(reply.get())) == quint32(::getpid()));
}

bool otherProgramHasFocus()
{
    if (!display())
        return false;
    const xcb_setup_t &setup = *xcb_get_setup(display());
    const xcb_window_t desktop = xcb_setup_roots_iterator(&setup).data->root;
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> reply(
        xcb_get_property_reply(display(),
            xcb_get_property(display(), false, desktop, activeWindowAtom(), XCB_ATOM_WINDOW, 0, 1), nullptr),
        std::free);
    if (!reply || reply->value_len == 0)
        return false;
    const auto active = *static_cast<const xcb_window_t *>(xcb_get_property_value(reply.get()));
    // The desktop may still name a window that we have just deleted.
    const bool isOurs = (active & ~setup.resource_id_mask) == setup.resource_id_base;
    return active != XCB_NONE && !isOurs && !isOfThisProcess(active);
}

FocusRefusal::FocusRefusal(QWidget *dialog)
    : QObject(dialog)
    , m_dialog(dialog)
{
    if (!display()) {
        deleteLater();
        return;
    }
    dialog->winId(); // creates its window
    dialog->windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus);
    qApp->installNativeEventFilter(this);
    constexpr int moment = 50;
    m_look.callOnTimeout(this, [this] { look(); });
    m_look.start(moment);
}

void FocusRefusal::look()
{
    QWindow *window = m_dialog->windowHandle();
    const bool isOver = !m_dialog->isVisible() || window == QGuiApplication::focusWindow();
    if (isOver)
        deleteLater();
    const bool refuses = window->flags() & Qt::WindowDoesNotAcceptFocus;
    if (!refuses || !(isOver || window->isExposed()))
        return;
    window->setFlag(Qt::WindowDoesNotAcceptFocus, false);
    // People may just have returned from another virtual desktop, where the dialog wasn't shown. Then the
    // desktop had no window to which it could give the focus.
    if (!isOver && !otherProgramHasFocus())
        window->requestActivate();
}

// Qt also gets its own request back, and would then believe that the dialog has the focus.
bool FocusRefusal::nativeEventFilter(const QByteArray &, void *message, qintptr *)
{
    const auto &event = *static_cast<const xcb_client_message_event_t *>(message);
    constexpr int sentByProgram = 0x80;
    return (event.response_type & ~sentByProgram) == XCB_CLIENT_MESSAGE && event.type == activeWindowAtom()
        && event.window == m_dialog->internalWinId();
}
