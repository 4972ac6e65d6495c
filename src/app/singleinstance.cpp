#include "app/singleinstance.h"

#include "app/busobject.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "platform/desktop/activation.h"
#include "platform/system/bus.h"

#include <QDBusConnectionInterface>

SingleInstance::SingleInstance()
    : m_lock(tavLogAppSupportFolderPath() + "/Tavrolind.lock")
{
    m_lock.setStaleLockTime(0); // the lock is valid as long as its process is alive
}

static bool handOver(const QDBusConnection &bus, const QStringList &addresses)
{
    QDBusMessage call = QDBusMessage::createMethodCall(
        Bus::Service, Bus::Path, Bus::Application, addresses.isEmpty() ? "Activate" : "Open");
    call.setAutoStartService(false);
    if (!addresses.isEmpty())
        call << addresses;
    call << QVariantMap{{Bus::ActivationToken, platform::takeActivationToken()}};
    return bus.call(call).type() == QDBusMessage::ReplyMessage;
}

SingleInstance::Claim SingleInstance::claim(const QStringList &addresses)
{
    if (auto bus = platform::sessionBus(); bus && !bus->registerService(Bus::Service)) {
        if (handOver(*bus, addresses))
            return Claim::HandedOver;
        if (!bus->registerService(Bus::Service)) // succeeds if the other process was just quitting
            return Claim::Refused;
    }
    // If the data folder isn't writable, people should still get to their catalogs. An old lock may be left
    // there.
    const bool isFree = m_lock.tryLock() || m_lock.error() != QLockFile::LockFailedError;
    return isFree || !feCanWrite(tavLogAppSupportFolderPath()) ? Claim::Ours : Claim::Refused;
}

void SingleInstance::release()
{
    m_lock.unlock();
    if (auto bus = platform::sessionBus())
        bus->unregisterService(Bus::Service); // waits until the bus has answered
}
