#pragma once

#include <QImage>
#include <QString>

// What people see of one piece of long work.
struct ProgressState {
    static constexpr int fullBar = 256;

    quint32 id = 0;
    QString title;
    QString prompt; // what is being done
    QString subPrompt; // the item it is being done with
    QString buttonText; // of the button that stops the work
    QImage preview;
    quint64 maximum = 0; // 0: unknown
    quint64 number = 0;
    int barPosition = 0; // up to fullBar
    bool isNumberRest = false; // the number tells what is left to do; otherwise what is done
    bool isNumberShown = true;
    bool isPreviewShown = true;
    bool isIndeterminate = false; // the bar only tells that the work goes on
    bool canPause = false;
    bool isPaused = false;
    bool isCancelled = false;
    bool hasOwnWindow = false; // so the list of running work leaves it out

    void showAmount(quint64 amount);
    void moveBar(quint64 value);
};
