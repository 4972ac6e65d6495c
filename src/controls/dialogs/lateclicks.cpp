#include "controls/dialogs/lateclicks.h"

#include "controls/dialogs/backgroundwindow.h"
#include "controls/dialogs/focusrefusal.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QWidget>
#include <chrono>
#include <optional>
#include <xcb/xcb.h>

namespace {
struct InputEvent { // the beginning of each event of the X Input Extension
    quint8 response, extension;
    quint16 sequence;
    quint32 length;
    quint16 type, device;
    quint32 time, button, desktop, window;
};

class LateClicks final : public QObject, QAbstractNativeEventFilter {
public:
    explicit LateClicks(QObject *application)
        : QObject(application)
    {
        qApp->installNativeEventFilter(this);
    }

protected:
    bool nativeEventFilter(const QByteArray &type, void *message, qintptr *) override;

private:
    std::optional<BackgroundWindow> m_clicked; // until the next event
};
}

// Servers on this computer stamp events with the milliseconds of the same clock. With others, the answer can
// be wrong, which does no harm: nearly all desktops activate a window that people click.
static bool isLate(const InputEvent &event)
{
    using namespace std::chrono;
    constexpr int fastestPeople = 100; // in milliseconds, to click and leave
    const auto now = duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
    return qint32(quint32(now) - event.time) > fastestPeople;
}

bool LateClicks::nativeEventFilter(const QByteArray &type, void *message, qintptr *)
{
    m_clicked.reset();
    const auto &event = *static_cast<const InputEvent *>(message);
    const bool isPress =
        type == "xcb_generic_event_t" && event.response == XCB_GE_GENERIC && event.type == XCB_BUTTON_PRESS;
    const QWidget *clicked = isPress && isLate(event) ? QWidget::find(event.window) : nullptr;
    QWindow *window = clicked ? clicked->windowHandle() : nullptr;
    if (window && otherProgramHasFocus())
        m_clicked.emplace(window);
    return false;
}

void keepLateClicksFromTakingFocus(QCoreApplication *application)
{
    new LateClicks(application);
}
