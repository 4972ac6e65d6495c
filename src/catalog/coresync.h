#pragma once

#include <QObject>
#include <mutex>
#include <vector>

// Keeps the lists in step with a database folder that other computers and programs change too: one folder a
// second on the main run loop. After the database was loaded all of it is looked at once; then again and
// again while the preference CoreSyncOn is on. Also deletes the catalogues that any thread has queued.
class VXCoreSync : public QObject {
public:
    VXCoreSync();

    void startForDatabaseFolder();
    void runFolderSync(bool run); // from the top, or not at all
    bool isRunning() const { return m_running; }

    void removeCatalog(quint32 catalog); // any thread; its file goes to the trash
    void addCatFolderIDForIconLookup(quint32 folder);
    void syncLoadCatFolderIcons();

    void syncOneFolder(quint32 folder);
    // What the timers call.
    void runFolderSyncTask();
    void runDeletionTasks();

private:
    void finishPass();

    bool m_running = false;
    quint32 m_nextFolder = 0;
    int m_waitSeconds = 0;
    QObject *m_folderTimer = nullptr;
    QObject *m_deletionTimer = nullptr;
    std::vector<quint32> m_foldersWithoutIcons; // since a start from the quick-launch cache

    std::mutex m_deletionMutex;
    std::vector<quint32> m_catalogsToDelete;
};
