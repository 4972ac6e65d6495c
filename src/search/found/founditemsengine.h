#pragma once

#include "catalog/storage/token.h"

#include <QObject>
#include <QSet>

// Keeps search results in line with the database: no result may refer to a deleted item, or to a different
// item that now has its ID. Lives on the main thread.
class VXFoundItemsEngine : public QObject {
public:
    VXFoundItemsEngine();

    // Searches read copies of catalogs. So a result can be added after the item it refers to has changed.
    void searchStarted();
    void searchDone();
    void hitsAreBack(); // windows show them in the next turn of the event loop

private:
    void itemDeleted(const pmrToken &item);
    void catalogChanged(const pmrToken &catalog);
    void catalogUpdated(quint32 catalog);
    void lookForVanishedHitsSoon();
    void dropVanishedHits();

    QSet<quint32> m_changed; // catalogs that may have lost items
    QSet<quint32> m_updatedDuringSearch;
    bool m_isSearching = false;
    bool m_searchIsSpoilt = false; // it has lost results, so the rest is incomplete
    bool m_hasHitsBack = false;
    bool m_willLook = false;
};
