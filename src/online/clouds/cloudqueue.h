#pragma once

#include "core/feedback/listedprogress.h"

#include <QObject>
#include <deque>
#include <future>
#include <memory>

struct CloudAction {
    ProgressLook look;
    std::function<void(ListedProgress &)> work; // runs on a worker thread
    // Runs on the main thread after `work`, and before the next action starts. Also called after Cancel and
    // when the program quits. In the latter case, it must not ask or tell people anything.
    std::function<void(bool isQuitting)> done;
};

// Runs actions for one online service, one after another, whether people or schedules started them. Each has
// an entry in the list of running tasks, where people can stop it. Use this on the main thread.
class CloudQueue {
public:
    CloudQueue();
    ~CloudQueue();

    void add(CloudAction action);
    // Call this when an action has only a question to people left, so that the next action doesn't have to
    // wait for their answer.
    void letNextBegin();
    bool isIdle() const { return !m_running && m_waiting.empty(); }
    quint32 progressID() const; // of the running action; 0 if there is none

    std::function<void()> changed = [] {}; // called when the running action changes

private:
    struct Running;

    void startNext();
    void finish();
    void quit();

    std::deque<CloudAction> m_waiting;
    std::shared_ptr<Running> m_running;
    QObject m_observer;
};
