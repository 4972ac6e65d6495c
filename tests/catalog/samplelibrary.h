#pragma once

#include "catalog/items/vextalitem.h"
#include "testdatabase.h"

// An open database whose catalogues are made of paths and asked through items.
class SampleLibrary : public TestDatabase {
public:
    SampleLibrary() { open(); }

    // Announced as a new catalogue is. Its volume is called as it is; `prepare` may change anything, and add
    // thumbnails.
    ItemRef add(const QString &name, const std::vector<SampleFile> &files, const ItemRef &folder = {},
        const std::function<void(NewCatalog &)> &prepare = {}) const;
    ItemRef addFolder(const QString &name, const ItemRef &folder = {}) const;
};

ItemRef itemAt(const ItemRef &catalog, const QString &path); // a new item; null when there is none
QStringList namesOf(const ItemList &items);

// Changes that nobody is told of.
void storeField(const ItemRef &item, quint32 field, const QByteArray &bytes, quint32 flags = 0);
void storeFlags(const ItemRef &item, quint32 flags);
