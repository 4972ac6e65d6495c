#pragma once

#include <QString>
#include <functional>

class QObject;

namespace platform {
// What a computer announces in the local network, as "Studio", "_http._tcp" and "local".
struct NetService {
    QString name, type, domain;
};

// Asks the desktop's Avahi where the service is. Answers once and later, unless the context is gone by then;
// with an empty host when there is no Avahi, or no such service within the time.
void resolveNetService(const NetService &service, int timeLimitMs, QObject *context,
    std::function<void(const QString &host, quint16 port)> answered);
}
