/*
 * Watches a folder tree on a thread of its own and passes the changes on to a delegate. The thread
 * gathers changes by path until the latency is over, then queues tell() for the thread of this
 * object, which empties the collection and calls the delegate. The mutex guards the collection
 * between the two.
 */
#include "search/live/filesystemwatcher.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"

#include <QDir>

VXFileSystemWatcherThread::VXFileSystemWatcherThread(
    const QString &path, Delegate &delegate, std::chrono::milliseconds latency)
    : m_path(QDir::cleanPath(path))
    , m_delegate(delegate)
    , m_latency(latency)
{
}

void VXFileSystemWatcherThread::start()
{
    cancel();
    // If the folder can't be watched, no thread starts and nothing is ever reported.
    if (m_watch.emplace(fileSystemPath(m_path)).isValid())
        m_thread = std::jthread([this](const std::stop_token &stop) { run(stop); });
}

void VXFileSystemWatcherThread::cancel()
{
    // Stops the old thread and waits for its end, which must come before the watch it uses is
    // destroyed. A tell() that is still queued then finds nothing to report.
    m_thread = {};
    m_watch.reset();
    m_changed.clear();
    m_kinds.clear();
    m_due = QDeadlineTimer::Forever;
}

void VXFileSystemWatcherThread::writeUnnoticed(const QStringList &paths, const std::function<void()> &write)
{
    const std::lock_guard lock(m_mutex);
    // Takes in what others changed before, also in the listed paths, so that only changes from now
    // on are left out. The lock keeps the thread from gathering our own changes in between.
    gather();
    write();
    gather(paths);
}

void VXFileSystemWatcherThread::run(const std::stop_token &stop)
{
    constexpr int longestSleep = 250; // milliseconds
    while (!stop.stop_requested()) {
        m_watch->wait(longestSleep);
        const std::lock_guard lock(m_mutex);
        gather();
        if (!m_due.hasExpired())
            continue;
        // Keeps the next rounds from queuing tell() again for the same changes.
        m_due = QDeadlineTimer::Forever;
        QMetaObject::invokeMethod(
            this, [this] { tell(); }, Qt::QueuedConnection);
    }
}

void VXFileSystemWatcherThread::gather(const QStringList &unnoticed)
{
    if (!m_watch)
        return;
    for (const platform::TreeChange &change : m_watch->takeChanges()) {
        const QString path = fileNameText(change.path);
        if (path.section('/', -1).startsWith('.') || unnoticed.contains(path))
            continue;
        // The time runs from the first change and isn't extended by later ones. With 3 seconds,
        // changes at 0 and 2 are both told at about 3.
        if (m_changed.isEmpty())
            m_due.setRemainingTime(m_latency);
        if (!m_kinds.contains(path))
            m_changed << path;
        // A path that was created and then modified has bits 0 and 3, which makes 9, and gets both
        // calls.
        m_kinds[path] |= 1 << change.kind;
    }
}

void VXFileSystemWatcherThread::tell()
{
    // In the same order as TreeChange::Kind.
    static constexpr std::pair<const char *, void (Delegate::*)(const QString &)> calls[] = {
        {"fsItemCreated", &Delegate::fsItemCreated}, {"fsItemDeleted", &Delegate::fsItemDeleted},
        {"fsItemRenamed", &Delegate::fsItemRenamed}, {"fsItemModified", &Delegate::fsItemModified}};
    std::unique_lock lock(m_mutex);
    const QStringList changed = std::exchange(m_changed, {});
    const QHash<QString, int> kinds = std::exchange(m_kinds, {});
    // The delegate is called without the lock, so it may use writeUnnoticed() or cancel().
    lock.unlock();
    for (const QString &path : changed) {
        // A delegate that cancels during a call leaves no watch, and the remaining calls are
        // dropped.
        for (size_t kind = 0; kind < std::size(calls) && m_watch; ++kind) {
            if (!(kinds[path] & 1 << kind))
                continue;
            TavLog(formatText("item %@: %@", {QString(calls[kind].first), path}));
            (m_delegate.*calls[kind].second)(path);
        }
    }
}
