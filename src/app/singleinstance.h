#pragma once

#include <QLockFile>
#include <QStringList>

// Makes sure that each user runs the program only once. The running program owns a name on the session bus
// and a lock file in the data folder. The lock also stops a second copy that has no bus or a different one.
class SingleInstance {
public:
    enum class Claim {
        Ours,
        HandedOver, // the running program has taken over the addresses
        Refused, // the program is running but can't be reached
    };

    SingleInstance();
    Claim claim(const QStringList &addresses);
    // Call this just before the process ends. When it returns, everything that was sent on the bus is on its
    // way.
    void release();

private:
    QLockFile m_lock;
};
