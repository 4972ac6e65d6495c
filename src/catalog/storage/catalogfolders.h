#pragma once

#include "catalog/storage/cataloglist.h"

#include <QImage>
#include <optional>

// A folder of the database, in which people group catalogs. ID 0 is the database folder itself.
struct dbCatFolderRecord {
    quint32 id = 0; // IDs change every time the program starts
    quint32 parent = 0;
    MacSeconds created = 0;
    MacSeconds modified = 0; // when it was last synchronized
    qint16 label = 0;
    quint8 infoExtraByte = 0;
    bool locked = false;
    bool infoSaved = false; // the label and comment are saved in the folder's information file
    bool needsSync = false;
    bool isAlias = false; // a link to a folder elsewhere
    MacSeconds infoFileDate = 0;
    platform::FileId file; // the directory's state when last synchronized; for a link, that of its target
    QImage icon;
    QString name; // for a link, the name of its target
    QString aliasTarget;
    QString aliasFileName;
    QByteArray comment; // in the format of packedFolderComment()
    // What the information file said when it was last read or written. A label or comment that differs from
    // it was set here and isn't saved yet.
    qint16 labelInFile = 0;
    QByteArray commentInFile;
};

// The list of catalog folders. Any thread may use it.
class CatalogFolders {
public:
    static CatalogFolders &singleton();

    QString databasePath() const; // null if no database is open
    platform::FileId databaseFile() const; // the database folder's state when it was opened
    void setDatabase(const QString &path, const platform::FileId &file);

    std::vector<dbCatFolderRecord> all() const; // sorted by ID
    std::optional<dbCatFolderRecord> find(quint32 id) const;
    std::vector<quint32> inFolder(quint32 parent) const;
    // Returns the folder's ID. A folder without an ID gets the next free one.
    quint32 add(dbCatFolderRecord folder);
    bool edit(quint32 id, const std::function<void(dbCatFolderRecord &)> &change);
    void remove(quint32 id);
    void clear();

    quint32 nextID() const;
    void setNextID(quint32 id); // for taking over a saved list
    quint32 takeNextID();

private:
    CatalogFolders();
    struct Private;
    std::unique_ptr<Private> d;
};

QString lsGetCatFolderPath(quint32 id); // null if unknown
// Returns the ID that follows this one; the first ID for 0, and 0 for the last one.
quint32 lsGetNextFolderID(quint32 id);
