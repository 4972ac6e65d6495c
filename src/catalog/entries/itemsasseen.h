#pragma once

#include "catalog/storage/snapshot.h"

#include <map>

// An update renumbers the items of a catalog, and may end while people look at a question, or drag. Whoever
// waits for people between choosing items and changing them makes one of these first, and asks it afterward.
// askAbout() and runOnItems() do that for commands. Copies cost nothing. Main thread.
class ItemsAsSeen {
public:
    ItemsAsSeen() = default; // asSeen() makes one of items
    ItemsAsSeen(quint32 catalog, const QList<quint32> &items);
    void add(quint32 catalog, quint32 item);

    // Every ID stands for the same file as before, and no update is running. Otherwise people are told.
    bool stillHold() const;

private:
    struct Seen {
        explicit Seen(quint32 catalog)
            : snapshot(catalog)
        {
        }
        bool stillHolds(quint32 catalog) const;

        CatalogSnapshot snapshot;
        QList<quint32> items;
    };
    std::map<quint32, Seen> m_catalogs;
};

void tellCatalogIsBeingUpdated(const QString &name);
void tellCatalogHasChanged(const QString &name); // and that the items must be chosen again
