#pragma once

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <functional>

// Logs what was thrown and nobody caught, and goes on; tells of a few keys before any window gets them.
class VXApplication : public QApplication {
public:
    VXApplication(int &argc, char **argv);

    bool notify(QObject *receiver, QEvent *event) override;

    std::function<void()> quitRequested; // in place of Qt's own way to quit

protected:
    bool event(QEvent *event) override;

private:
    bool notifyOfDrag(QObject *widget, QEvent *event);

    QPointer<QObject> m_dropTarget;
};

// Posts Notify::TabKeyHit, CommandPlus or CommandMinus; true when no window shall get the key.
bool announceKey(const QKeyEvent &key);

void nameTheProgram(); // for Qt, with its version; VXApplication does it by itself
