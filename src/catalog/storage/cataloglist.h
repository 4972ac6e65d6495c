#pragma once

#include "catalog/storage/catalog.h"

#include <QList>
#include <QString>
#include <vector>

// The catalogs of the open database, sorted by ID. Any thread may use it: callers get a copy that never
// changes.
class CatalogList {
public:
    static CatalogList &singleton();

    using List = QList<CatalogRef>;
    // Copying this list costs nothing. It's const so that range-based loops don't detach it.
    const List all() const;
    CatalogRef find(quint32 id) const; // null if unknown
    // Copies of a catalog file have the same UUID.
    std::vector<CatalogRef> allByUuid(const QString &uuid) const;
    CatalogRef findByPath(const QString &path) const;
    CatalogRef findByFile(quint64 device, quint64 inode) const;
    std::vector<CatalogRef> inFolder(quint32 folder) const;

    quint32 nextID() const;
    void setNextID(quint32 id); // for taking over a saved list
    quint32 takeNextID();
    void add(const CatalogRef &catalog);
    void remove(quint32 id);
    void clear();
    // Catalogs call this after a change of the values by which they can be found.
    void refresh(quint32 id);

private:
    CatalogList();
    struct Private;
    std::unique_ptr<Private> d;
};

// A new catalog, as made by a cataloging run or an importer.
struct NewCatalog {
    dbmemCatBlock block;
    CatalogFields fields;
    ItemData data;
    std::unique_ptr<BLOBWriterRef> blocks; // may be null
    bool onlyThumbnailsAreNew = false; // all else is as in the catalog that it replaces
    // If this updates another catalog: items with lower IDs have them from there. 0: all IDs are new.
    quint32 firstNewID = 0;
};

QString lsGetCatFileNameCFString(quint32 id);
