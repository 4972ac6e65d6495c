#pragma once

#include "core/base/runloop.h"
#include "core/feedback/progressstate.h"
#include "core/text/textid.h"
#include "platform/desktop/desktop.h"

#include <QEventLoop>
#include <atomic>
#include <memory>
#include <optional>

// The panel for work that people have to wait for. There is only one. Don't use it directly: PanelProgress
// can be nested and takes reports from any thread. Notify::ModalProgressChanged tells the window that shows
// the panel.
//
// Main thread only, unless noted otherwise.
class VXModalProgress {
public:
    static VXModalProgress &sharedProgress();

    // `prompt` is optional. `maxVal` 0 means unknown. With a delay, no panel appears for quick work, and
    // people can keep typing until it opens. Only every 32nd value is shown; change that with
    // setEveryNthItem().
    void initProgress(
        const QString &title, TextID prompt, quint64 maxVal, TextID buttonText, double secondsUntilOpen = 0);
    void openPanel(); // without waiting for the delay
    void holdInput(bool givesItBack); // for the panel's window; see PanelProgress
    void removeProgress();

    // These return true if people have stopped the work. They handle pending events, so that people can.
    bool setProgress(quint64 value, bool force = false);
    bool increaseProgressValue();

    void showAmount(quint64 value);
    void showPartOfNext(double part); // moves only the bar
    void setMax(quint64 maximum);
    void setIndeterminate(bool indeterminate);
    void setEveryNthItem(quint32 n); // shows only multiples of n
    void setStatusString(const QString &text);
    void setTheCaption(const QString &text);
    // The events to handle during the work. With `holdsInput`, keys and clicks wait until they can't reach
    // the windows behind the panel any more. The panel's window opens a moment after the panel if people are
    // typing.
    QEventLoop::ProcessEventsFlags handledEvents(bool holdsInput) const;
    void runEventLoopOnce(bool holdsInput) const;

    // True from initProgress() to removeProgress(), even before the panel opens. Any thread.
    bool isVisible() const { return m_isRunning; }
    bool userDidCancel() const { return m_isCancelled; } // any thread

    // For the window that shows the panel, and for tests. While a question is open, the panel counts as open
    // although it is hidden.
    bool isPanelOpen() const { return m_modal.has_value(); }
    bool holdsInput() const { return m_isRunning && m_holdsInput; }
    bool givesInputBack() const { return m_isRunning && m_givesInputBack; }
    void setInputIsHeld(bool isHeld) { m_inputIsHeld = isHeld; } // by the panel's window
    ProgressState state() const;
    void cancelTheProgress();

private:
    VXModalProgress() = default;

    ProgressState m_state;
    quint64 m_value = 0;
    quint32 m_everyNthItem = 1;
    std::atomic<bool> m_isRunning = false, m_isCancelled = false;
    bool m_holdsInput = false, m_givesInputBack = false, m_inputIsHeld = false;
    std::unique_ptr<QObject> m_delay; // exists until the panel opens or the work ends
    std::optional<RunLoop::ModalScope> m_modal;
    std::optional<platform::StayAwake> m_awake; // exists while the panel is open
};
