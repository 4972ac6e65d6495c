#pragma once

#include "catalog/database/unreadcatalogs.h"

#include <QObject>
#include <memory>
#include <mutex>
#include <vector>

// Updates the lists of catalogs and folders when other computers or programs change the database folder.
// Another thread checks for changes, because a hanging server would freeze the window. The main thread then
// updates the lists. After a database was loaded, all its folders are checked once. Further checks need the
// preference CoreSyncOn. This class also deletes catalogs, which any thread can request.
class VXCoreSync : public QObject {
public:
    VXCoreSync();

    void startForDatabaseFolder();
    void runFolderSync(bool run); // starts over with the first folder, or stops
    // Call this after a start from the quick-launch cache, which lists only good catalogs. People are told
    // once all folders have been checked.
    void tellAboutDamagedCatalogs();
    bool isRunning() const { return mFolderSyncRunning; }

    void removeCatalog(quint32 catalog); // Moves the catalog's file to the Trash a little later. Any thread.
    void addCatFolderIDForIconLookup(quint32 folder);
    void syncLoadCatFolderIcons();

    // Checks all folders at once. Removes nothing from the lists, and does nothing during a search.
    void takeInChanges();
    bool takeInChangesOf(quint32 folder); // also removes what was deleted; returns false during a search
    void syncOneFolder(quint32 folder);
    // The timers call these. lookForNews() checks on another thread and then calls runFolderSyncTask().
    void lookForNews();
    void runFolderSyncTask(bool hasNews = true);
    void runDeletionTasks();

private:
    void findMovedCatalogs();
    void finishPass();

    bool mFolderSyncRunning = false;
    quint32 mFolderSyncNextFolderID = 0;
    int mWaitSeconds = 0;
    int mLook = 0; // the number of the current check, so that results for an earlier database can be ignored
    bool mIsLooking = false;
    QObject *mFolderSyncTimer = nullptr;
    QObject *mDeletionTimer = nullptr;
    // Only after a start from the quick-launch cache.
    std::vector<quint32> mCatFolderIDsWithCustomIconsFromQLCache;
    std::unique_ptr<UnreadCatalogs> mDamagedCatalogs;

    std::mutex mDeletionMutex;
    std::vector<quint32> mCatIDsToDelete;
};
