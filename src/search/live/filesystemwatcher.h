#pragma once

#include "platform/files/treewatch.h"

#include <QDeadlineTimer>
#include <QObject>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

// Reports changes in a folder and all its subfolders, no matter which program makes them. Collects them for a
// while and then reports them together. Ignores names that begin with a dot. Lives on the main thread, where
// it calls the delegate.
class VXFileSystemWatcherThread : public QObject {
public:
    class Delegate {
    public:
        virtual void fsItemCreated(const QString &path) = 0;
        virtual void fsItemDeleted(const QString &path) = 0;
        virtual void fsItemRenamed(const QString &path) = 0; // or moved; gets the old and the new path
        virtual void fsItemModified(const QString &path) = 0;

    protected:
        ~Delegate() = default;
    };

    VXFileSystemWatcherThread(
        const QString &path, Delegate &delegate, std::chrono::milliseconds latency = std::chrono::seconds(3));

    void start(); // reports changes that are made after this call
    void cancel(); // nothing more is reported after this call

    // Makes changes that shouldn't be reported. The system doesn't tell who made a change, so you must list
    // the paths that `write` will change.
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
    QHash<QString, int> m_kinds; // for each path, one bit for every TreeChange::Kind
    QDeadlineTimer m_due = QDeadlineTimer::Forever;
    std::jthread m_thread;
};
