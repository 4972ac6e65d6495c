/*
 * Fetches an activation token from the Wayland compositor, with which another program may bring
 * its window to the front. It takes two round trips on a private event queue: the first finds the
 * compositor's activation interface, the second asks for the token. The listeners write their
 * results into local variables, so everything must be done before activationToken() returns. If
 * any part isn't available, the token is empty.
 */
#include "platform/wayland/waylandcalls.h"

#include "platform/system/owned.h"

#include <QGuiApplication>
#include <QWindow>
#include <qpa/qplatformnativeinterface.h>

#include <xdg-activation-client-header.h>
// Must come after the header above.
#include <xdg-activation-private-code.h>

using platform::Owned;

namespace {
// Called for each interface that the compositor announces; only the one for activation is bound,
// in version 1. `activation` points to the caller's variable, which stays null if there is no
// match.
void bindActivation(void *activation, wl_registry *registry, uint32_t name, const char *interface, uint32_t)
{
    if (qstrcmp(interface, xdg_activation_v1_interface.name) == 0)
        *static_cast<xdg_activation_v1 **>(activation) = static_cast<xdg_activation_v1 *>(
            wl_registry_bind(registry, name, &xdg_activation_v1_interface, 1));
}

// Copies the text, because libwayland owns it only until the callback returns.
void takeToken(void *token, xdg_activation_token_v1 *, const char *text)
{
    *static_cast<QString *>(token) = QString::fromUtf8(text);
}

class Calls final : public WaylandCalls {
public:
    // Uses Qt's connection, because the desktop gives a token only to the window that people are using. A
    // separate queue makes sure that no other events are handled in the meantime.
    QString activationToken() override
    {
        QPlatformNativeInterface &qt = *QGuiApplication::platformNativeInterface();
        auto *display = static_cast<wl_display *>(qt.nativeResourceForIntegration("wl_display"));
        if (!display)
            return {};
        // Declared before all objects that use it, so it is destroyed after them.
        const Owned<wl_event_queue, wl_event_queue_destroy> queue(wl_display_create_queue(display));
        // The registry inherits its queue from the wrapper. Setting the queue on the display
        // itself would affect Qt's events, and setting it on the registry afterwards could miss
        // some.
        const Owned<void, wl_proxy_wrapper_destroy> wrapper(wl_proxy_create_wrapper(display));
        wl_proxy_set_queue(static_cast<wl_proxy *>(wrapper.get()), queue.get());

        const Owned<wl_registry, wl_registry_destroy> registry(
            wl_display_get_registry(static_cast<wl_display *>(wrapper.get())));
        static constexpr wl_registry_listener globals = {
            bindActivation, [](void *, wl_registry *, uint32_t) {}};
        xdg_activation_v1 *found = nullptr;
        wl_registry_add_listener(registry.get(), &globals, &found);
        // Waits until the compositor has handled the request, by which time the listener has seen
        // all the interfaces.
        wl_display_roundtrip_queue(display, queue.get());
        const Owned<xdg_activation_v1, xdg_activation_v1_destroy> activation(found);
        if (!activation)
            return {};

        const Owned<xdg_activation_token_v1, xdg_activation_token_v1_destroy> request(
            xdg_activation_v1_get_activation_token(activation.get()));
        static constexpr xdg_activation_token_v1_listener answer = {takeToken};
        QString token;
        xdg_activation_token_v1_add_listener(request.get(), &answer, &token);
        // The details must be set before the commit, which completes the request.
        nameLastInput(*request, qt);
        xdg_activation_token_v1_commit(request.get());
        // takeToken() runs in here, while `token` still exists. Without an answer by then, the
        // text stays empty.
        wl_display_roundtrip_queue(display, queue.get());
        return token;
    }

private:
    static void nameLastInput(xdg_activation_token_v1 &request, QPlatformNativeInterface &qt)
    {
        QWindow *window = QGuiApplication::focusWindow();
        if (!window)
            return; // without a window, the last input may be so old that the desktop would refuse
        // Qt hands out the number itself in place of a pointer, so it must not be dereferenced.
        const auto serial = reinterpret_cast<quintptr>(qt.nativeResourceForIntegration("serial"));
        xdg_activation_token_v1_set_serial(
            &request, uint32_t(serial), static_cast<wl_seat *>(qt.nativeResourceForIntegration("wl_seat")));
        xdg_activation_token_v1_set_surface(
            &request, static_cast<wl_surface *>(qt.nativeResourceForWindow("surface", window)));
    }
};
}

// C linkage gives the function a plain name that can be looked up in the loaded module. The object
// stays the module's own; callers don't delete it.
extern "C" Q_DECL_EXPORT WaylandCalls *callsOfModule()
{
    static Calls calls;
    return &calls;
}
