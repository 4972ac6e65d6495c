#include "controls/dialogs/backgroundwindow.h"

#include <QGuiApplication>
#include <cstdlib>
#include <memory>
#include <xcb/xcb.h>

static constexpr xcb_atom_t hintsAtom = XCB_ATOM_WM_HINTS;

BackgroundWindow::BackgroundWindow(QWindow *window)
    : m_window(window->flags() & Qt::WindowDoesNotAcceptFocus ? nullptr : window)
{
    if (!m_window)
        return;
    const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    xcb_connection_t *display = x11 ? x11->connection() : nullptr;
    const auto id = xcb_window_t(window->winId());
    constexpr quint32 mostValues = 9;
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> hints(display
            ? xcb_get_property_reply(
                display, xcb_get_property(display, false, id, hintsAtom, hintsAtom, 0, mostValues), nullptr)
            : nullptr,
        std::free);
    // Qt never asks for a window with this flag. But it also tells the desktop, which then wouldn't give the
    // window the focus when people click it. So the desktop gets its former hints back.
    window->setFlag(Qt::WindowDoesNotAcceptFocus);
    if (hints)
        xcb_change_property(display, XCB_PROP_MODE_REPLACE, id, hintsAtom, hintsAtom, 32, hints->value_len,
            xcb_get_property_value(hints.get()));
}

BackgroundWindow::~BackgroundWindow()
{
    if (m_window)
        m_window->setFlag(Qt::WindowDoesNotAcceptFocus, false);
}
