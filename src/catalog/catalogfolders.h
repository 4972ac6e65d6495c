#pragma once

#include "catalog/cataloglist.h"

#include <QImage>
#include <optional>

// A folder of the database folder, in which people group catalogues. ID 0 is the database folder itself.
struct dbCatFolderRecord {
    quint32 id = 0;
    quint32 parent = 0;
    MacSeconds created = 0;
    MacSeconds modified = 0; // when last synchronised
    qint16 label = 0;
    quint8 infoExtraByte = 0;
    bool locked = false;
    bool infoSaved = false;
    bool needsSync = false;
    bool isAlias = false;
    MacSeconds infoFileDate = 0;
    platform::FileId file; // of the directory; empty for a new one until the next scan
    QImage icon;
    QString name;
    QString aliasTarget; // resolved path
    QString aliasFileName;
    QString comment; // at most 255 MacRoman bytes are stored
};

class CatalogFolders {
public:
    static CatalogFolders &singleton();

    QString databasePath() const; // null while no database is open
    void setDatabasePath(const QString &path);

    std::vector<dbCatFolderRecord> all() const; // in the order of their IDs
    std::optional<dbCatFolderRecord> find(quint32 id) const;
    std::vector<quint32> inFolder(quint32 parent) const;
    quint32 add(dbCatFolderRecord folder); // hands out the ID
    bool edit(quint32 id, const std::function<void(dbCatFolderRecord &)> &change);
    void remove(quint32 id);
    void clear();

private:
    CatalogFolders();
    struct Private;
    std::unique_ptr<Private> d;
};

QString lsGetCatFolderPath(quint32 id); // null when unknown
quint32 lsGetNextFolderID(quint32 id);
quint32 lsCreateNewCatalogFolder(quint32 parent, const QString &name = {}); // 0 when it could not be made
bool lsCountForeignItems(const QString &path);
void lsRemoveCatFolderData(quint32 id);
int lsKillCatFolder(quint32 id);
int lsRenameCatFolder(quint32 id, const QString &newName);
int lsMoveCatFolder(quint32 id, quint32 target, NameClash clash);
int lsSaveCatFolderInfos(quint32 id);
void lsSaveFolderInfos();
