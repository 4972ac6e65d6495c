#include "platform/desktop/netservice.h"

#include "platform/system/bus.h"

#include <QDBusPendingCallWatcher>
#include <QTimer>

namespace platform {

void resolveNetService(const NetService &service, int timeLimitMs, QObject *context,
    std::function<void(const QString &, quint16)> answered)
{
    const QString avahi = "org.freedesktop.Avahi";
    const std::optional<QDBusConnection> bus = systemBus();
    if (!bus || !hasService(*bus, avahi)) {
        QTimer::singleShot(0, context, [=] { answered({}, 0); });
        return;
    }
    constexpr int any = -1; // any network interface, and any version of IP
    QDBusMessage question = QDBusMessage::createMethodCall(avahi, "/", avahi + ".Server", "ResolveService");
    question << any << any << service.name << service.type << service.domain << any << 0u;
    auto *reply = new QDBusPendingCallWatcher(bus->asyncCall(question, timeLimitMs), context);
    QObject::connect(reply, &QDBusPendingCallWatcher::finished, context, [=] {
        // Use the address, because looking up the name needs a package that many computers don't have.
        constexpr qsizetype address = 7, port = 8;
        const QVariantList found = reply->isError() ? QVariantList() : reply->reply().arguments();
        reply->deleteLater();
        answered(found.value(address).toString(), quint16(found.value(port).toUInt()));
    });
}
}
