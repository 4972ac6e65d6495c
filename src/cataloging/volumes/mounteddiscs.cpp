/*
 * Remembers the disc IDs of mounted audio CDs by mount path, so that later calls needn't read the
 * disc again. On the main thread, a missing ID is read in the thread pool, while other threads
 * read it themselves and wait. forgetMountedDiscs() empties this memory and raises a counter,
 * which tells a read that began earlier that its result is outdated.
 */
#include "cataloging/volumes/mounteddiscs.h"

#include "cataloging/discs/discdrive.h"
#include "core/base/runloop.h"

#include <QHash>
#include <QSet>
#include <QThreadPool>
#include <mutex>

namespace {
struct KnownDiscs {
    std::mutex mutex; // never locked while a disc is being read
    quint64 changes = 0;
    QHash<QString, quint32> ids; // by mount path
    QSet<QString> beingRead;
};

KnownDiscs &knownDiscs()
{
    static auto *const discs = new KnownDiscs; // never freed: threads can outlive main()
    return *discs;
}

quint32 readDiscID(const platform::Volume &volume, quint64 changes)
{
    const quint32 id = DiscDrive(volume).tableOfContents().cddbID();
    KnownDiscs &known = knownDiscs();
    const std::lock_guard lock(known.mutex);
    if (known.changes == changes) { // otherwise, there may be another disc now
        known.ids.insert(volume.mountPath, id);
        known.beingRead.remove(volume.mountPath);
    }
    return id;
}
}

quint32 mountedDiscID(const platform::Volume &volume, const std::function<void()> &wasRead)
{
    if (volume.fileSystem != "cddafs")
        return 0;
    KnownDiscs &known = knownDiscs();
    std::unique_lock lock(known.mutex);
    if (const auto id = known.ids.constFind(volume.mountPath); id != known.ids.cend())
        return *id;
    // Copied under the same lock as the lookup. If it's 4 here and becomes 5 during the read,
    // readDiscID() still returns the ID but doesn't store it.
    const quint64 changes = known.changes;
    const bool isBeingRead = known.beingRead.contains(volume.mountPath);
    if (RunLoop::isMainThread() && !isBeingRead)
        known.beingRead.insert(volume.mountPath);
    lock.unlock();
    if (!RunLoop::isMainThread())
        return readDiscID(volume, changes);
    // A second call on the main thread during a read starts no other read, and its own wasRead
    // isn't called.
    if (!isBeingRead) {
        QThreadPool::globalInstance()->start([=] {
            readDiscID(volume, changes);
            RunLoop::onMain(wasRead, false);
        });
    }
    return 0;
}

void forgetMountedDiscs()
{
    KnownDiscs &known = knownDiscs();
    const std::lock_guard lock(known.mutex);
    known.ids.clear();
    known.beingRead.clear();
    ++known.changes;
}
