#pragma once

#include <QDBusConnection>
#include <QDBusMessage>
#include <optional>

// The message buses, only when they are there: asking Qt for a missing one costs time and warnings.
namespace platform {
std::optional<QDBusConnection> sessionBus();
std::optional<QDBusConnection> systemBus();

// Whether the service runs or can be started by a message to it.
bool hasService(const QDBusConnection &bus, const QString &service);
}
