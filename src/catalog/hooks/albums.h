#pragma once

#include "core/base/hook.h"
#include "core/base/results.h"

#include <QStringList>
#include <functional>
#include <vector>

// The albums in which people collect items. Main thread.
class Albums : public Hook<Albums> {
public:
    struct Sort {
        QString key; // empty: as people arranged it
        bool backwards = false;
    };

    virtual quint32 findAlbumByName(const QString & /*name*/) { return 0; }
    // That of this name outside of all groups, in any letter case; made when there is none.
    virtual Result albumAtTop(const QString & /*name*/, quint32 * /*album*/) { return Result::Failed; }
    virtual Result addToAlbum(quint32 /*album*/, quint32 /*catalog*/, const std::vector<quint32> & /*items*/)
    {
        return Result::Failed;
    }
    // Before items are renamed, moved or deleted: what names them can still be found.
    virtual void itemsWillChange(quint32 /*catalog*/) { }
    // Before items are deleted. Once they are in the catalog again, the answer puts them back into their
    // albums, where they were.
    virtual std::function<void()> placesOf(quint32 /*catalog*/, const std::vector<quint32> & /*items*/)
    {
        return [] { };
    }
    // A move has given an item another ID.
    virtual void itemRenumbered(quint32 /*catalog*/, quint32 /*oldID*/, quint32 /*newID*/) { }
    // After a catalog was made or updated, for each file that names its groups.
    virtual void addToAlbumGroups(quint32 /*catalog*/, quint32 /*item*/, const QStringList & /*groups*/) { }
    virtual Sort storedSort(quint32 /*album*/) { return {}; }
    virtual void storeSort(quint32 /*album*/, const Sort &) { }

protected:
    Albums() = default;
};
