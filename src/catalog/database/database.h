#pragma once

#include "catalog/storage/catalogfolders.h"
#include "core/base/results.h"
#include "core/feedback/waitingpeople.h"

#include <QObject>
#include <QStringList>

class VXCoreSync;

// Saves the folder information and all changed catalogs. The quick-launch cache is written if everything
// could be saved and `writeCache` is true; otherwise it is deleted. Returns the first failure.
Result lsSaveAll(bool writeCache);

// The open database, which is a tree of folders with catalog files. It is loaded from the quick-launch cache
// or by scanning the folder on another thread. Changed catalogs are saved every 60 seconds, and some seconds
// after an edit if that takes little time. Observers are told when a database is closed or opened. Main
// thread.
class VXCoreDatabase : public QObject {
public:
    static VXCoreDatabase *instance(); // null if there is none
    VXCoreDatabase();
    ~VXCoreDatabase() override;

    Result initWithPath(const QString &path, bool sendStartNotification);
    // Returns Result::Failed while a catalog is being made or updated.
    Result changePathTo(const QString &path);
    Result reloadDatabaseFolder(); // Result::Missing while the folder is still being read

    int numCatalogs() const;
    int numCatalogFolders() const;
    bool doneLoading() const;
    QString databasePath() const;
    QString sharedDatabaseInfoFolder(bool create);
    // Creates the folder if necessary; null if that fails.
    QString sharedDatabaseInfoSubFolder(const QString &name);
    static Result whyNoInfoFolder(); // call this if one of these folders couldn't be created
    QString annotationFieldNamesFilePath();
    QStringList annoationsFieldNames();
    Result setAnnotationFieldNames(const QStringList &names); // doesn't notify anybody

    // Return the folder's ID, or 0 if this isn't a catalog folder. A folder that is back from the Trash can
    // keep its former ID.
    quint32 addCatFolderPath(const QString &path, quint32 parent, bool notify, quint32 formerID = 0);
    quint32 addCatFolderAliasPath(const QString &link, quint32 parent, bool notify);
    std::optional<quint32> findCatFolderID(const QString &path) const; // 0 is the database folder itself
    Result addNewFolder(const QString &path);
    // The new catalog is shown if people still wait for it.
    Result addNewCatalogFile(const QString &path, quint32 *id = nullptr, const WaitingPeople &people = {});

    VXCoreSync *sync() const;
    void saveChangedCatalogs(); // in the background
    // Saves everything. If something can't be saved, asks people what to do, and returns false if they want
    // to stay.
    bool mayQuit();
    // The last step of quitting, however the program ends. Saves everything like mayQuit(), but instead of
    // asking people, it logs what is lost and returns false.
    [[nodiscard]] bool saveForQuitting();

private:
    void startScan(const QString &path);
    void stopScan();
    void finishScan(int number, const class DatabaseScan &scan);
    void doneLoadingDatabaseFolder();
    void restoreUnsavedEdits();
    void followDisk(); // after volumes were mounted or unmounted
    void saveRecentEdits();
    void saveInBackground(const std::vector<CatalogRef> &catalogs);
    void saveInBackground(const CatalogRef &catalog);
    void saved(const CatalogRef &catalog, const QString &path, int result);
    bool mayLeave(const QString &leaveButton);
    void saveLastEdits(); // made since mayLeave()

    struct Private;
    std::unique_ptr<Private> d;
};
