#pragma once

#include <QObject>
#include <deque>
#include <functional>

// Requests from outside that need the database wait here and run in the order they arrived. The next one
// starts when the catalogs are loaded, no search is running, no dialog is open, no work on items is in
// progress, and the previous request has returned. So a script can start the program and send requests right
// away.
class RequestQueue : public QObject {
public:
    void add(std::function<void()> request);
    bool isBusy() const; // whether the next request has to wait

private:
    void runNext();

    std::deque<std::function<void()>> m_waiting; // the first one may be running now
};
