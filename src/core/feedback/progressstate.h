#pragma once

#include <QImage>
#include <QString>

// What people see of one long task.
struct ProgressState {
    static constexpr int fullBar = 256;

    quint32 id = 0;
    QString title;
    QString prompt; // what is being done
    QString subPrompt; // the item that is being processed
    QString buttonText; // for the button that stops the work
    QImage preview;
    quint64 maximum = 0; // 0: unknown
    quint64 number = 0;
    int barPosition = 0; // 0 to fullBar
    bool isNumberRest = false; // the number shows what is left, not what is done
    bool isNumberShown = true;
    bool isPreviewShown = true;
    bool isIndeterminate = false; // the bar only shows that work is going on
    bool canPause = false;
    bool isPaused = false;
    bool isCancelled = false;
    bool hasOwnWindow = false; // so it isn't shown in the list of background work

    void showAmount(quint64 amount);
    void moveBar(quint64 value);
};
