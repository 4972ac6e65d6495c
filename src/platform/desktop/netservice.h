#pragma once

#include <QString>
#include <functional>

class QObject;

namespace platform {
// A service that a computer announces on the local network, such as "Studio", "_http._tcp" and "local".
struct NetService {
    QString name, type, domain;
};

// Asks the desktop's Avahi for the service's address. Calls `answered` once, later, unless `context` is gone
// by then. The host is empty if there is no Avahi or the service wasn't found in time.
void resolveNetService(const NetService &service, int timeLimitMs, QObject *context,
    std::function<void(const QString &host, quint16 port)> answered);
}
