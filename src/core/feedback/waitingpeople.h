#pragma once

#include <atomic>

class QObject;

// People start long work and then wait for it or do something else. Make one of these when they start it. At
// the end, show the result in place of what is on the screen only if they still wait: if they have pressed a
// key or a mouse button in a window with items since, their next key is for the item they see there.
class WaitingPeople {
public:
    WaitingPeople()
        : m_pressesBefore(s_presses)
    {
    }

    // For work that nobody has started, such as a scheduled update.
    static WaitingPeople nobody()
    {
        WaitingPeople people;
        --people.m_pressesBefore;
        return people;
    }

    bool stillWait() const { return m_pressesBefore == s_presses; }

    // Call this for each window in which people work with items, whenever it is shown.
    static void watchForPresses(QObject *window); // a QWindow
    static void notePress() { ++s_presses; } // for one that the window gets only later

private:
    static inline std::atomic<unsigned> s_presses = 0;

    unsigned m_pressesBefore;
};
