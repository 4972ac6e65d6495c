/*
 * Connects to the session or system bus of D-Bus and looks up services there. Without a bus,
 * callers get no value.
 */
#include "platform/system/bus.h"

#include <QDBusConnectionInterface>
#include <QDBusReply>
#include <QFile>

namespace platform {

static std::optional<QDBusConnection> connected(const QDBusConnection &bus)
{
    return bus.isConnected() ? std::optional(bus) : std::nullopt;
}

std::optional<QDBusConnection> sessionBus()
{
    // With neither an address nor the usual socket, no connection is tried.
    if (!qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS")
        && !QFile::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/bus"))
        return {};
    return connected(QDBusConnection::sessionBus());
}

std::optional<QDBusConnection> systemBus()
{
    if (!qEnvironmentVariableIsSet("DBUS_SYSTEM_BUS_ADDRESS")
        && !QFile::exists("/run/dbus/system_bus_socket"))
        return {};
    return connected(QDBusConnection::systemBus());
}

bool hasService(const QDBusConnection &bus, const QString &service)
{
    const QDBusConnectionInterface *names = bus.interface();
    // Services that aren't running count too if the bus can start them. A failed call gives false
    // or an empty list.
    return names
        && (names->isServiceRegistered(service).value()
            || names->activatableServiceNames().value().contains(service));
}
}
