#pragma once

#include "catalog/catalogfolders.h"

#include <QObject>
#include <QStringList>

class VXCoreSync;

// Folder information, every changed catalogue, and the quick-launch cache: written, or deleted because the
// list goes on changing.
int lsSaveAll(bool writeCache);

// Owns the database: a folder tree of catalogue files. It opens from the quick-launch cache or by a scan on
// its own thread, saves changed catalogues every 60 s, and announces when the database goes and comes.
class VXCoreDatabase : public QObject {
    Q_OBJECT
public:
    static VXCoreDatabase *instance(); // null until init() has run
    VXCoreDatabase();
    ~VXCoreDatabase() override;

    int initWithPath(const QString &path, bool sendStartNotification);
    int changePathTo(const QString &path); // refused while a cataloguing run goes on
    int reloadDatabaseFolder();
    void saveChangedCatalogs();

    int numCatalogs() const;
    int numCatalogFolders() const;
    bool doneLoading() const;
    bool scanIsRunning() const;
    QString databasePath() const;
    QString sharedDatabaseInfoFolder(bool create);
    QString sharedDatabaseInfoSubFolder(const QString &name);
    QStringList annoationsFieldNames();
    void setAnnotationFieldNames(const QStringList &names);

    quint32 addCatFolderPath(const QString &path, quint32 parent, bool notify);
    quint32 addCatFolderAliasPath(
        const QString &path, quint32 parent, bool notify, const QString &aliasFileName);
    std::optional<quint32> findCatFolderID(const QString &path) const; // 0 is the database folder
    int addNewFolder(const QString &path);
    int addNewCatalogFile(const QString &path, quint32 *id = nullptr);

    VXCoreSync *sync() const;
    void prepareToQuit(); // saves everything and writes the quick-launch cache when the list is complete

private:
    struct Private;
    std::unique_ptr<Private> d;
};
