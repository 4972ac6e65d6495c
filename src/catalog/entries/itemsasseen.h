#pragma once

#include "catalog/storage/snapshot.h"

#include <map>

// An update gives the items of a catalog new IDs, and it may end while people answer a question or drag
// something. So if people can do something between choosing items and changing them, create one of these
// first and check it afterward. askAbout() and runOnItems() do this for commands. Copies cost nothing. Main
// thread.
class ItemsAsSeen {
public:
    ItemsAsSeen() = default; // to make one for a list of items, use asSeen()
    ItemsAsSeen(quint32 catalog, const QList<quint32> &items);
    void add(quint32 catalog, quint32 item);

    // Returns true if every ID still belongs to the same file and no update is running. Otherwise, shows
    // people a message.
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
void tellCatalogHasChanged(const QString &name); // and asks people to choose the items again
