#pragma once

#include "catalog/items/itemref.h"

#include <QObject>
#include <QThreadPool>
#include <deque>
#include <functional>
#include <memory>

class CopySource;

struct fileCopyJob {
    ItemRef sourceItem;
    QString destinationFolderPath;
    QString altName = {}; // in place of the file's own
    bool replaces = false;

    // As they were when it was queued: after an update the item is another one.
    QString name;
    quint32 catalog = 0;
    quint64 size = 0;
};

// Copies the files of items into folders, one after the other and beside people's other work. It asks about
// names that are taken, brings sidecars along, and says at the end what it did not copy. Main thread.
class TavFileCopyManager {
public:
    static TavFileCopyManager &singleton();

    void copyFiles(const ItemList &items, const QString &folder);
    // Of the jobs that wait; the one that is being copied goes on.
    void removeAllJobsForTargetFolder(const QString &folder);
    void removeAllJobsFromCatalog(quint32 catalog);
    quint64 sumOfAllJobSizes() const { return m_waitingBytes; }
    quint32 progressID() const; // 0 while nothing is being copied

private:
    struct Run;

    TavFileCopyManager();
    ~TavFileCopyManager();

    void checkForNextFile();
    bool canWriteInto(const fileCopyJob &job);
    bool queueFrames(const fileCopyJob &sequence);
    QString findSource(const fileCopyJob &job);
    bool settleName(fileCopyJob &job, const QString &source);
    void copyOneFile(const fileCopyJob &job, const CopySource &source);
    void errDestinationFull(const QString &folder);
    void giveUpFolder(const QString &folder, const QString &message);
    QStringList removeJobs(const std::function<bool(const fileCopyJob &)> &which); // answers their names
    void stopAndWait();
    void clearProgress();

    std::deque<fileCopyJob> m_openJobWorklist;
    quint64 m_waitingBytes = 0;
    std::unique_ptr<Run> m_run; // from the first job until none is left
    QThreadPool m_worker;
    QObject m_observer;
};
