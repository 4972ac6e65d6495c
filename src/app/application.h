#pragma once

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <functional>

// Logs exceptions that nobody caught and keeps running. It also announces a few keys before any window gets
// them.
class VXApplication : public QApplication {
public:
    VXApplication(int &argc, char **argv);

    bool notify(QObject *receiver, QEvent *event) override;

    std::function<void()> quitRequested; // replaces Qt's own way to quit

protected:
    bool event(QEvent *event) override;

private:
    bool notifyOfDrag(QObject *widget, QEvent *event);

    QPointer<QObject> m_dropTarget;
};

// Posts Notify::TabKeyHit, CommandPlus or CommandMinus. Returns true if no window should get the key.
bool announceKey(const QKeyEvent &key);

void nameTheProgram(); // tells Qt the program's name and version. VXApplication calls it
