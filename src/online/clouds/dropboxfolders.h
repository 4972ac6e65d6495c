#pragma once

#include "core/feedback/progress.h"
#include "online/clouds/cloudstore.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

class DropboxClient;

struct DropboxFolder {
    struct Entry {
        QString name; // none: it is no longer there
        bool isFolder = false;
        quint64 size = 0;
        TMTime modified = 0;
    };

    QStringList names; // none: the top
    quint32 id = 0; // in the catalogue
    std::vector<Entry> entries;
    CloudOutcome outcome;
    bool isLocked = false; // what it holds cannot be seen now
};

// Lists folders on several threads, for most of the time goes by waiting for answers. They come back in the
// order in which they were added.
class DropboxFolders {
public:
    DropboxFolders(Progress &progress, int link); // by its number
    ~DropboxFolders();

    void add(const QStringList &names, quint32 id);
    std::optional<DropboxFolder> next(); // waits for it; empty: there is none left

private:
    struct Task {
        DropboxFolder folder;
        bool isDone = false;
    };
    // Of the threads: also cancelled when nobody wants their answers any more.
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
    std::mutex m_mutex; // of the queue and all in it
    std::condition_variable m_changed;
    std::deque<std::shared_ptr<Task>> m_tasks;
    size_t m_begun = 0; // so many of them
    std::vector<std::thread> m_threads;
};
