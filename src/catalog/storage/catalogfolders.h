#pragma once

#include "catalog/storage/cataloglist.h"

#include <QImage>
#include <optional>

// A folder of the database folder, in which people group catalogs. ID 0 is the database folder itself.
struct dbCatFolderRecord {
    quint32 id = 0; // renumbered in every run
    quint32 parent = 0;
    MacSeconds created = 0;
    MacSeconds modified = 0; // when last synchronized
    qint16 label = 0;
    quint8 infoExtraByte = 0;
    bool locked = false;
    bool infoSaved = false; // label and comment stand in the folder's information file
    bool needsSync = false;
    bool isAlias = false; // a link that leads to a folder elsewhere
    MacSeconds infoFileDate = 0;
    platform::FileId file; // of the directory when last synchronized; for a link, of its target
    QImage icon;
    QString name; // of a link's target
    QString aliasTarget;
    QString aliasFileName;
    QByteArray comment; // as packedFolderComment() has it
};

// The folder list, for every thread.
class CatalogFolders {
public:
    static CatalogFolders &singleton();

    QString databasePath() const; // null while no database is open
    platform::FileId databaseFile() const; // the database folder as it was when it was opened
    void setDatabase(const QString &path, const platform::FileId &file);

    std::vector<dbCatFolderRecord> all() const; // in the order of their IDs
    std::optional<dbCatFolderRecord> find(quint32 id) const;
    std::vector<quint32> inFolder(quint32 parent) const;
    // Answers the folder's ID. One without an ID gets the next.
    quint32 add(dbCatFolderRecord folder);
    bool edit(quint32 id, const std::function<void(dbCatFolderRecord &)> &change);
    void remove(quint32 id);
    void clear();

    quint32 nextID() const;
    void setNextID(quint32 id); // when a saved list is taken over
    quint32 takeNextID();

private:
    CatalogFolders();
    struct Private;
    std::unique_ptr<Private> d;
};

QString lsGetCatFolderPath(quint32 id); // null when unknown
// The record after this one, the first one after 0, and 0 after the last.
quint32 lsGetNextFolderID(quint32 id);
