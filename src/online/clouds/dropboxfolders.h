#pragma once

#include "core/feedback/progress.h"
#include "online/clouds/cloudstore.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

class DropboxClient;
class QJsonObject;

struct DropboxFolder {
    struct Entry {
        static Entry of(const QJsonObject &metadata);

        QString name; // empty if the entry was deleted meanwhile
        QString id; // stays the same when people rename or move it
        bool isFolder = false;
        quint64 size = 0;
        TMTime modified = 0;
    };

    QStringList names; // empty for the top folder
    quint32 id = 0; // its ID in the catalog
    std::vector<Entry> entries;
    CloudOutcome outcome;
    bool isLocked = false; // true if its contents can't be listed right now
};

// Lists folders on several threads, because most of the time is spent waiting for answers. Returns them in
// the order in which they were added.
class DropboxFolders {
public:
    DropboxFolders(Progress &progress, int link); // `link` is the number of the connection
    ~DropboxFolders();

    void add(const QStringList &names, quint32 id);
    std::optional<DropboxFolder> next(); // waits for the next folder; empty if there are none left

private:
    struct Task {
        DropboxFolder folder;
        bool isDone = false;
    };
    // The progress for the threads. It also counts as canceled when the results are no longer needed.
    struct Stop : Progress {
        explicit Stop(const Progress &whole)
            : whole(whole)
        {
        }
        bool isCancelled() const override { return isEnding || whole.isCancelled(); }
        void cancel() override { isEnding = true; }

        const Progress &whole;
        std::atomic<bool> isEnding = false;
    };
    void work();
    std::shared_ptr<Task> nextToRead();

    Stop m_stop;
    const int m_link;
    std::mutex m_mutex; // protects the queue and everything in it
    std::condition_variable m_changed;
    std::deque<std::shared_ptr<Task>> m_tasks;
    size_t m_begun = 0; // how many of them were started
    std::vector<std::thread> m_threads;
};
