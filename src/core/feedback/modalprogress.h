#pragma once

#include "core/base/runloop.h"
#include "core/feedback/progressstate.h"
#include "core/text/textid.h"
#include "platform/desktop.h"

#include <atomic>
#include <memory>
#include <optional>

// The one panel of work that people have to wait for. Work uses it through PanelProgress, which nests and
// takes reports from any thread. Notify::ModalProgressChanged tells whoever shows it.
//
// Main thread only, except where it says otherwise.
class VXModalProgress {
public:
    static VXModalProgress &sharedProgress();

    // The prompt may be none; maximum 0: unknown. With a delay, quick work ends before a panel has opened,
    // and until it opens people can go on typing. Only every 32nd value is shown until told otherwise.
    void initProgress(
        const QString &title, TextID prompt, quint64 maxVal, TextID buttonText, double secondsUntilOpen = 0);
    void openPanel(); // ahead of its delay
    void removeProgress();

    // These answer whether people have stopped the work, and handle pending events, so that they can.
    bool setProgress(quint64 value, bool force = false);
    bool increaseProgressValue();

    void showAmount(quint64 value);
    void showPartOfNext(double part); // moves only the bar
    void setMax(quint64 maximum);
    void setIndeterminate(bool indeterminate);
    void setEveryNthItem(quint32 n); // shows only the multiples of n
    void setStatusString(const QString &text);
    void setTheCaption(const QString &text);
    void runEventLoopOnce();

    // From initProgress() to removeProgress(), whether the panel is open or not. On any thread.
    bool isVisible() const { return m_isRunning; }
    bool userDidCancel() const { return m_isCancelled; } // on any thread

    // For whoever shows the work, or stands in for people in front of it. While a question is open, the panel
    // counts as open and is not to be seen.
    bool isPanelOpen() const { return m_modal.has_value(); }
    ProgressState state() const;
    void cancelTheProgress();

private:
    VXModalProgress() = default;

    ProgressState m_state;
    quint64 m_value = 0;
    quint32 m_everyNthItem = 1;
    std::atomic<bool> m_isRunning = false, m_isCancelled = false;
    std::unique_ptr<QObject> m_delay; // while it lives, the panel is still to open
    std::optional<RunLoop::ModalScope> m_modal;
    std::optional<platform::StayAwake> m_awake; // as long as the panel is open
};
