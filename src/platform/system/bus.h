#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <optional>

// The message buses, if they are available. Use these functions, because asking Qt for a missing bus takes
// time and prints warnings.
namespace platform {
std::optional<QDBusConnection> sessionBus();
std::optional<QDBusConnection> systemBus();

// Whether the service is running or would start when it gets a message.
bool hasService(const QDBusConnection &bus, const QString &service);
}
