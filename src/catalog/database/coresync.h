#pragma once

#include <QObject>
#include <mutex>
#include <vector>

// Keeps the lists in step with a database folder that other computers and programs change too. Another thread
// looks whether a folder has changed, since a server that hangs would freeze the window; if so, the main
// thread takes it in. After the database was loaded all of it is looked at once; then again and again while
// the preference CoreSyncOn is on. Also deletes the catalogs that any thread has queued.
class VXCoreSync : public QObject {
public:
    VXCoreSync();

    void startForDatabaseFolder();
    void runFolderSync(bool run); // from the top, or not at all
    bool isRunning() const { return mFolderSyncRunning; }

    void removeCatalog(quint32 catalog); // any thread; its file goes to the trash
    void addCatFolderIDForIconLookup(quint32 folder);
    void syncLoadCatFolderIcons();

    void takeInChanges(); // at once, of all folders; nothing is removed, and nothing done during a search
    void syncOneFolder(quint32 folder);
    // What the timers call. lookForNews() looks on another thread, and then calls runFolderSyncTask().
    void lookForNews();
    void runFolderSyncTask(bool hasNews = true);
    void runDeletionTasks();

private:
    void finishPass();

    bool mFolderSyncRunning = false;
    quint32 mFolderSyncNextFolderID = 0;
    int mWaitSeconds = 0;
    int mLook = 0; // the number of the current look: an answer about another database is dropped
    bool mIsLooking = false;
    QObject *mFolderSyncTimer = nullptr;
    QObject *mDeletionTimer = nullptr;
    std::vector<quint32> mCatFolderIDsWithCustomIconsFromQLCache; // since a start from the quick-launch cache

    std::mutex mDeletionMutex;
    std::vector<quint32> mCatIDsToDelete;
};
