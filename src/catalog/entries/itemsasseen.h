#pragma once

#include "catalog/storage/snapshot.h"

#include <map>

// What people do with items.
enum class ItemUse {
    Changes, // not while their catalog is being updated
    OnlyReads,
    EditsPhoto, // writes metadata into a single file, which an update keeps
};

// Items can be moved, renamed or deleted while people answer a question or drag something, or an update may
// find that this has happened on the disk. So if people can do something between choosing items and using
// them, create one of these first and check it afterward. askAbout() and runOnItems() do this for commands.
// Copies cost nothing. Main thread.
class ItemsAsSeen {
public:
    ItemsAsSeen() = default; // to make one for a list of items, use asSeen()
    ItemsAsSeen(quint32 catalog, const QList<quint32> &items);
    void add(quint32 catalog, quint32 item);

    // Returns true if every ID still belongs to the same file, and if no update is running that keeps the
    // items from being changed. Otherwise, shows people a message.
    bool stillHold(ItemUse use = ItemUse::Changes) const;
    // The name of a catalog in which an ID doesn't belong to the same file any more; null if there is none.
    QString changedCatalog() const;

private:
    struct Seen {
        explicit Seen(quint32 catalog)
            : snapshot(catalog)
        {
        }
        bool stillHolds(quint32 catalog) const;
        QString name() const;

        CatalogSnapshot snapshot;
        QList<quint32> items;
    };
    std::map<quint32, Seen> m_catalogs;
};

void tellCatalogIsBeingUpdated(const QString &name);
void tellCatalogHasChanged(const QString &name); // and asks people to choose the items again
