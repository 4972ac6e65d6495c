#pragma once

#include "catalog/contents/catalogcontents.h"

#include <QHash>

// When people made the edits of a catalog that aren't saved yet, in seconds since 1970.
struct EditTimes {
    qint64 last = 0;
    // By item ID; 0 is the catalog itself. Only while saving is late, because finding the edited items takes
    // longer than most edits.
    QHash<quint32, qint64> items;

    qint64 of(quint32 item) const { return items.value(item, last); }
    void add(qint64 time, const CatalogContents &before, const CatalogContents &now);
};
