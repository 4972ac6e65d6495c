#pragma once

#include "catalog/database/unreadcatalogs.h"
#include "catalog/storage/catalogfolders.h"

#include <atomic>
#include <set>

// Reads a database folder and all its catalogs on several threads. The lists are filled only when everything
// has been read, so nobody ever works with half a database.
class DatabaseScan {
public:
    explicit DatabaseScan(const QString &databaseFolder);
    bool performScanFolder(const std::atomic<bool> &stop); // returns false if it was stopped
    void fillLists() const;
    const UnreadCatalogs &unread() const { return m_unread; }

private:
    struct File {
        QString path;
        quint32 folder;
        platform::FileId id;
        QString linkName; // null if the file itself is in the folder
        quint32 catalogID = 0;
        bool isBeingSaved = false; // by another computer
    };
    struct Link {
        QString path;
        quint32 folder;
    };

    void lsScanOneCatalogFolder(const QString &path, quint32 id, size_t record);
    void followLinks();
    size_t add(dbCatFolderRecord folder);
    bool isNew(const platform::FileId &folder);
    void readCatalogs();
    CatalogRef readCatalog(File &file);

    const QString m_databaseFolder;
    const std::atomic<bool> *m_stop = nullptr;
    std::vector<dbCatFolderRecord> m_folders;
    std::vector<File> m_files;
    std::vector<Link> m_links;
    std::set<std::pair<quint64, quint64>> m_visited; // device and inode
    std::vector<CatalogRef> m_catalogs;
    UnreadCatalogs m_unread;
};
