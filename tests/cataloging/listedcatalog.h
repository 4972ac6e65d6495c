/*
 * Puts a catalog into the shared CatalogList for the length of a scope: the constructor takes the
 * next ID and adds the catalog under it, and the destructor removes that same ID.
 */
#pragma once

#include "catalog/storage/cataloglist.h"

// A catalogue of the database while it lives.
class ListedCatalog {
public:
    explicit ListedCatalog(const QString &volumeName, dbmemCatBlock block = {}, CatalogFields fields = {})
        : id(CatalogList::singleton().takeNextID())
    {
        block.mCatID = id;
        fields.insert(CatalogField::Name, "My disk");
        fields.insert(CatalogField::VolumeName, volumeName.toUtf8());
        CatalogList::singleton().add(std::make_shared<Catalog>(block, fields));
    }
    ~ListedCatalog() { CatalogList::singleton().remove(id); }
    ListedCatalog(const ListedCatalog &) = delete;

    CatalogRef catalog() const { return CatalogList::singleton().find(id); }

    const quint32 id;
};
