#pragma once

#include <QObject>
#include <functional>
#include <memory>

// A click on the name of what is already selected renames it, but not before it is certain that no second
// click follows. Whatever people do until then cancels that: another click, a key or a command, in any
// window. Every view that can be renamed in uses one of these.
class DelayedRename : public QObject {
public:
    void start(std::function<void()> rename);
    void cancel();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // of the application

private:
    std::unique_ptr<QObject> m_waiting;
};
