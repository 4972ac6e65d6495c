#pragma once

#include "catalog/storage/catalog.h"

#include <QList>
#include <QString>
#include <vector>

// The catalogs of the open database, in the order of their IDs. Shared as a value, like everything that
// other threads read.
class CatalogList {
public:
    static CatalogList &singleton();

    using List = QList<CatalogRef>;
    const List all() const; // costs nothing; const, so that a loop over it copies nothing either
    CatalogRef find(quint32 id) const; // null when unknown
    CatalogRef findByUuid(const QString &uuid) const;
    std::vector<CatalogRef> allByUuid(const QString &uuid) const; // copies of a file share it
    CatalogRef findByPath(const QString &path) const;
    CatalogRef findByFile(quint64 device, quint64 inode) const;
    std::vector<CatalogRef> inFolder(quint32 folder) const;

    quint32 nextID() const;
    void setNextID(quint32 id); // when a saved list is taken over
    quint32 takeNextID();
    void add(const CatalogRef &catalog);
    void remove(quint32 id);
    void clear();
    // The catalog calls this when what it is found by may have changed.
    void refresh(quint32 id);

private:
    CatalogList();
    struct Private;
    std::unique_ptr<Private> d;
};

// A freshly cataloged catalog: what a cataloging run or an importer hands over.
struct NewCatalog {
    dbmemCatBlock block;
    CatalogFields fields;
    ItemData data;
    std::unique_ptr<BLOBWriterRef> blocks; // may be null
};

QString lsGetCatFileNameCFString(quint32 id);
