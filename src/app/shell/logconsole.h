#pragma once

#include "controls/dialogs/toolwindow.h"

#include <QTimer>

class LogView;

// Shows the end of the log file and follows it as it grows.
class TavLogConsole : public ToolWindow {
public:
    static constexpr Keys keys = {"consoleFrame", "consoleWO"};

    TavLogConsole();

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    void followOwnLines();
    void loadLogFile();
    void clearLog();

    LogView *m_logView;
    QTimer m_reloadSoon; // combines many new lines into one reload
    QTimer m_refreshTimer; // finds lines that other processes wrote
    quint64 m_lastLogFileSize = 0;
};
