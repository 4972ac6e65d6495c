#pragma once

#include "core/base/hook.h"

#include <QStringList>

// The albums in which people collect items. Main thread.
class Albums : public Hook<Albums> {
public:
    struct Sort {
        QString key; // empty: as people arranged it
        bool backwards = false;
    };

    virtual quint32 findAlbumByName(const QString & /*name*/) { return 0; }
    // Before items are renamed, moved or deleted: what names them can still be found.
    virtual void itemsWillChange(quint32 /*catalog*/) { }
    // A move has given an item another ID.
    virtual void itemRenumbered(quint32 /*catalog*/, quint32 /*oldID*/, quint32 /*newID*/) { }
    // After a catalogue was made or updated, for each file that names its groups.
    virtual void addToAlbumGroups(quint32 /*catalog*/, quint32 /*item*/, const QStringList & /*groups*/) { }
    virtual Sort storedSort(quint32 /*album*/) { return {}; }
    virtual void storeSort(quint32 /*album*/, const Sort &) { }

protected:
    Albums() = default;
};
