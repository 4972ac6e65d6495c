/*
 * Puts a catalog on the shared list when constructed and takes it off when destroyed, so that a
 * test's catalog lasts as long as its scope.
 */
#pragma once

#include "catalog/storage/cataloglist.h"

// A catalog that is in the database while this exists.
class CatalogOnList {
public:
    explicit CatalogOnList(const QString &volumeName, dbmemCatBlock block = {}, CatalogFields fields = {})
        : id(CatalogList::singleton().takeNextID())
    {
        // The destructor removes the catalog by this ID, so the block must carry the same one.
        block.mCatID = id;
        fields.insert(CatalogField::Name, "My disk");
        fields.insert(CatalogField::VolumeName, volumeName.toUtf8());
        CatalogList::singleton().add(std::make_shared<Catalog>(block, fields));
    }
    ~CatalogOnList() { CatalogList::singleton().remove(id); }
    CatalogOnList(const CatalogOnList &) = delete;

    CatalogRef catalog() const { return CatalogList::singleton().find(id); }

    const quint32 id;
};
