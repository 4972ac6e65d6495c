#pragma once

#include <QObject>
#include <deque>
#include <functional>

// What comes from outside and needs the database waits here, and is done in the order of its coming: when
// the catalogues are known, no search runs, no dialog is open, nobody waits for work on items, and the
// request before it has returned. So a script may start the program and ask at once.
class RequestQueue : public QObject {
public:
    void add(std::function<void()> request);

private:
    void runNext();

    std::deque<std::function<void()>> m_waiting; // the first may be running
};
