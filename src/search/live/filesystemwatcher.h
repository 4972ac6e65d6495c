#pragma once

#include "platform/treewatch.h"

#include <QDeadlineTimer>
#include <QObject>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

// Tells of the changes in a folder, at any depth and by anybody, once they have gathered for a while. Items
// whose names begin with a dot are passed over. It lives on the main thread, where the delegate is called.
class VXFileSystemWatcherThread : public QObject {
public:
    class Delegate {
    public:
        virtual void fsItemCreated(const QString &path) = 0;
        virtual void fsItemDeleted(const QString &path) = 0;
        virtual void fsItemRenamed(const QString &path) = 0; // or moved; with the old path and with the new
        virtual void fsItemModified(const QString &path) = 0;

    protected:
        ~Delegate() = default;
    };

    VXFileSystemWatcherThread(
        const QString &path, Delegate &delegate, std::chrono::milliseconds latency = std::chrono::seconds(3));

    void start(); // what is changed after this call is told
    void cancel(); // nothing more is

    // The system does not tell who has made a change, so the owner names what it is about to write.
    void writeUnnoticed(const QStringList &paths, const std::function<void()> &write);

private:
    void run(const std::stop_token &stop);
    void gather(const QStringList &unnoticed = {});
    void tell();

    const QString m_path;
    Delegate &m_delegate;
    const std::chrono::milliseconds m_latency;

    std::mutex m_mutex;
    std::optional<platform::TreeWatch> m_watch;
    QStringList m_changed; // in the order of their first change
    QHash<QString, int> m_kinds; // of each, a bit for every TreeChange::Kind
    QDeadlineTimer m_due = QDeadlineTimer::Forever;
    std::jthread m_thread;
};
