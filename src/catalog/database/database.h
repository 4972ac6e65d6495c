#pragma once

#include "catalog/storage/catalogfolders.h"
#include "core/base/results.h"

#include <QObject>
#include <QStringList>

class VXCoreSync;

// Folder information, every changed catalog, and the quick-launch cache: written when nothing is left to
// save, or deleted because the list goes on changing. Answers the first failure.
Result lsSaveAll(bool writeCache);

// Owns the database: a folder tree of catalog files. It opens from the quick-launch cache or by a scan on
// its own thread, saves changed catalogs every 60 s and after each pause in the edits, and announces when the
// database goes and comes. Lives on the main thread.
class VXCoreDatabase : public QObject {
public:
    static VXCoreDatabase *instance(); // null before and after the one that lives
    VXCoreDatabase();
    ~VXCoreDatabase() override;

    Result initWithPath(const QString &path, bool sendStartNotification);
    // Result::Failed while a catalog is made or updated.
    Result changePathTo(const QString &path);
    Result reloadDatabaseFolder(); // Result::Missing while the folder is still being read

    int numCatalogs() const;
    int numCatalogFolders() const;
    bool doneLoading() const;
    bool scanIsRunning() const;
    QString databasePath() const;
    QString sharedDatabaseInfoFolder(bool create);
    QString sharedDatabaseInfoSubFolder(const QString &name); // made when missing; null when it cannot be
    QString annotationFieldNamesFilePath();
    QStringList annoationsFieldNames();
    Result setAnnotationFieldNames(const QStringList &names); // announces nothing

    // Answer the folder's ID; 0 for what is no catalog folder.
    quint32 addCatFolderPath(const QString &path, quint32 parent, bool notify);
    quint32 addCatFolderAliasPath(const QString &link, quint32 parent, bool notify);
    std::optional<quint32> findCatFolderID(const QString &path) const; // 0 is the database folder
    Result addNewFolder(const QString &path);
    Result addNewCatalogFile(const QString &path, quint32 *id = nullptr);

    VXCoreSync *sync() const;
    void saveChangedCatalogs(); // in the background
    // Saves everything. When something cannot be saved, people are asked; false when they want to stay.
    bool mayQuit();
    // The last step of every way of ending: saves as mayQuit() does, but logs what is lost instead of asking,
    // and then answers false.
    [[nodiscard]] bool saveForQuitting();

private:
    void startScan(const QString &path);
    void stopScan();
    void finishScan(int number, const class DatabaseScan &scan);
    void doneLoadingDatabaseFolder();
    void saveRecentEdits();
    void saveInBackground(const std::vector<CatalogRef> &catalogs);
    void saveInBackground(const CatalogRef &catalog);
    void saved(const CatalogRef &catalog, const QString &path, int result);
    bool mayLeave(const QString &leaveButton);

    struct Private;
    std::unique_ptr<Private> d;
};
