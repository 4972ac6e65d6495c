#pragma once

#include <QObject>
#include <functional>
#include <memory>

// Lets people rename a selected item by clicking its name. Renaming starts only after the time for a
// double-click has passed. Anything else that people do until then cancels it: another click, a key or a
// command, in any window. Every view with names that people can edit uses one of these.
class DelayedRename : public QObject {
public:
    void start(std::function<void()> rename);
    void cancel();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // watches all events of the application

private:
    std::unique_ptr<QObject> m_waiting;
};
