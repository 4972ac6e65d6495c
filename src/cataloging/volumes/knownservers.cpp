/*
 * Keeps a list of server hosts in the preferences, without duplicates.
 */
#include "cataloging/volumes/knownservers.h"

#include "core/preferences/pref.h"

#include <QUrl>
#include <mutex>

static const Pref<QStringList> knownServers{"knownFileServers"};

static QString hostOf(const QString &address)
{
    return QUrl(address).host().toLower();
}

bool isKnownServer(const QString &address)
{
    return knownServers.get().contains(hostOf(address));
}

void rememberServer(const QString &address)
{
    static std::mutex mutex;
    // Without this, two threads could extend the same old list, and one host would be lost.
    const std::lock_guard lock(mutex);
    const QString host = hostOf(address);
    if (const QStringList known = knownServers.get(); !host.isEmpty() && !known.contains(host))
        knownServers.set(known + QStringList(host));
}
