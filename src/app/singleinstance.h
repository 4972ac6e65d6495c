#pragma once

#include <QLockFile>
#include <QStringList>

// One running program a person: it owns the name on the session bus, and a lock file in the data folder,
// which also keeps out a start that has no bus, or another one.
class SingleInstance {
public:
    enum class Claim {
        Ours,
        HandedOver, // the one that runs has taken the addresses
        Refused, // one runs and cannot be reached
    };

    SingleInstance();
    Claim claim(const QStringList &addresses);
    // Just before the program ends; what it has sent on the bus is then on its way.
    void release();

private:
    QLockFile m_lock;
};
