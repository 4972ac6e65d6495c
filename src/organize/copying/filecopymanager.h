#pragma once

#include "catalog/items/itemref.h"

#include <QObject>
#include <QThreadPool>
#include <deque>
#include <functional>
#include <memory>

class CopySource;
class TargetFolder;

struct fileCopyJob {
    ItemRef sourceItem;
    QString destinationFolderPath;
    std::shared_ptr<const TargetFolder> target; // the same folder as it was when people chose it
    QString altName = {}; // the copy's name
    bool replaces = false;
    // What people chose for all files or all folders whose names are taken; 0: ask them.
    int forFiles = 0, forFolders = 0;

    // Values from the time when the job was added, because an update can give the item's ID to another item.
    QString name;
    quint32 catalog = 0;
    quint64 size = 0;
};

// Copies the files of items to folders in the background, one after another. Asks what to do if a file that
// was there before has the same name. Copies sidecars, too, and lists files that weren't copied at the end.
// Use this on the main thread.
class TavFileCopyManager {
public:
    static TavFileCopyManager &singleton();

    static bool canCopy(const VextalItem &item);
    // At the end, people also learn about items that can't be copied, such as files inside archives.
    void copyFiles(const ItemList &items, const QString &folder);
    // These remove only waiting jobs. The current copy continues.
    void removeAllJobsForTargetFolder(const QString &folder);
    void removeAllJobsFromCatalog(quint32 catalog);
    quint64 sumOfAllJobSizes() const { return m_waitingBytes; }
    quint32 progressID() const; // 0 if nothing is being copied

private:
    struct Run;

    TavFileCopyManager();
    ~TavFileCopyManager();

    void checkForNextFile();
    bool canWriteInto(const fileCopyJob &job);
    bool queueFrames(const fileCopyJob &sequence);
    QString findSource(const fileCopyJob &job);
    bool settleName(fileCopyJob &job, const QString &source);
    int askAboutName(const fileCopyJob &job, const QString &source, const QString &taken, bool canReplace);
    void copyOneFile(const fileCopyJob &job, const CopySource &source);
    void errDestinationFull(const QString &folder);
    void giveUpFolder(const QString &folder, const QString &message);
    // Returns the names of their items.
    QStringList removeJobs(const std::function<bool(const fileCopyJob &)> &which);
    void stopAndWait();
    void clearProgress();

    std::deque<fileCopyJob> m_openJobWorklist;
    quint64 m_waitingBytes = 0;
    std::unique_ptr<Run> m_run; // exists from the first job to the last one
    QThreadPool m_worker;
    QObject m_observer;
};
