/*
 * Shows the end of the log and reloads it for three reasons: the window appears, this process
 * writes a line, or a slow timer finds a different file size. Lines of this process pass from the
 * writing thread through a shared flag to the main thread, which starts a short timer that reloads
 * once. While the window is hidden, both timers leave it alone, since showing it loads the file
 * anyway.
 */
#include "app/shell/logconsole.h"

#include "app/shell/shell.texts.h"
#include "controls/displays/logview.h"
#include "controls/look/colorview.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingswindow.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/preferences/coreprefs.h"
#include "platform/desktop/desktop.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QFile>
#include <QPointer>
#include <QPushButton>
#include <atomic>

TavLogConsole::TavLogConsole()
    : ToolWindow(keys)
    , m_logView(new LogView(256'000))
{
    using namespace std::chrono_literals;
    setWindowTitle(Text::ConsoleTitle());
    m_logView->setAccessibleName(Text::ConsoleTitle());
    QLayout *buttons = buttonLine({bound(new QCheckBox(Text::WriteAllMessagesToLog()), Prefs::loggerActive)},
        {plainButton(Text::RevealLog(), [] { platform::revealFiles({tavLogFilePath()}); }),
            plainButton(Text::ClearLog(), [this] { clearLog(); })});
    buttons->setContentsMargins(12, 10, 12, 10);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_logView, 1);
    column->addWidget(KVColorView::horizontalLine());
    column->addLayout(buttons);
    resize(760, 440);

    m_reloadSoon.setSingleShot(true);
    m_reloadSoon.setTimerType(Qt::PreciseTimer);
    m_reloadSoon.setInterval(100ms);
    m_reloadSoon.callOnTimeout(this, &TavLogConsole::loadLogFile);
    m_refreshTimer.setInterval(10s);
    m_refreshTimer.callOnTimeout(this, [this] {
        if (tavLogFileSize() != m_lastLogFileSize)
            loadLogFile();
    });
    followOwnLines();
}

// Any thread can write to the log. Many lines at once must not cause as many events.
void TavLogConsole::followOwnLines()
{
    const auto isOnItsWay = std::make_shared<std::atomic<bool>>(false);
    const auto logFileChanged = [isOnItsWay, console = QPointer(this)] {
        *isOnItsWay = false;
        // The window may be gone or hidden when the event arrives. A running timer isn't started
        // again, since a steady stream of lines would then put off the reload forever.
        if (console && console->isVisible() && !console->m_reloadSoon.isActive())
            console->m_reloadSoon.start();
    };
    Notifications::center().observe(Notify::LogWritten, this, [=] {
        // Only the thread that changes the flag from false to true posts an event. If 500 lines
        // are written before the main thread gets to it, they cause one event.
        if (!isOnItsWay->exchange(true))
            RunLoop::onMain(logFileChanged, false);
    });
}

void TavLogConsole::showEvent(QShowEvent *)
{
    loadLogFile();
    m_refreshTimer.start();
}

void TavLogConsole::hideEvent(QHideEvent *)
{
    m_refreshTimer.stop();
}

void TavLogConsole::loadLogFile()
{
    // Taken before the file is read, so that lines added in between still show up as a different
    // size at the next tick.
    m_lastLogFileSize = tavLogFileSize();
    m_logView->showEndOf(tavLogFilePath());
}

void TavLogConsole::clearLog()
{
    if (QFile file(tavLogFilePath()); !file.resize(0))
        TavLog("Could not truncate log file: " + file.errorString());
    loadLogFile();
}
