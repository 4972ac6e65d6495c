#pragma once

#include "core/feedback/listedprogress.h"

#include <QObject>
#include <deque>
#include <future>
#include <memory>

struct CloudAction {
    ProgressLook look;
    std::function<void(ListedProgress &)> work; // on a thread that may wait
    // Then on the main thread, before the next action. It comes also after Cancel, and when the program ends:
    // nobody is to be asked or told anything then.
    std::function<void(bool isQuitting)> done;
};

// What people and schedules ask of one online service: one action after the other, each with its row in the
// list of running work, in which people can stop it. Main thread.
class CloudQueue {
public:
    CloudQueue();
    ~CloudQueue();

    void add(CloudAction action);
    // For an action that is done but for a question to people: others do not wait for the answer.
    void letNextBegin();
    bool isIdle() const { return !m_running && m_waiting.empty(); }
    quint32 progressID() const; // of the row; 0 while nothing runs

    std::function<void()> changed = [] {}; // another action runs now, or none

private:
    struct Running;

    void startNext();
    void finish();
    void quit();

    std::deque<CloudAction> m_waiting;
    std::shared_ptr<Running> m_running;
    QObject m_observer;
};
