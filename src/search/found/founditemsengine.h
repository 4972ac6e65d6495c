#pragma once

#include "catalog/storage/token.h"

#include <QObject>
#include <QSet>

// Keeps the list of hits true to the database: no hit may stand for an item that is gone, or for another one
// that has got its ID. Lives on the main thread.
class VXFoundItemsEngine : public QObject {
public:
    VXFoundItemsEngine();

    // Workers search copies, so hits can arrive after the change that has made them wrong.
    void searchStarted();
    void searchDone();

private:
    void itemDeleted(const pmrToken &item);
    void catalogChanged(const pmrToken &catalog);
    void catalogUpdated(quint32 catalog);
    void lookForVanishedHitsSoon();
    void dropVanishedHits();

    QSet<quint32> m_changed; // catalogues that may have lost items
    QSet<quint32> m_updatedDuringSearch;
    bool m_isSearching = false;
    bool m_searchIsSpoilt = false; // it has lost hits, and the rest would look like all
    bool m_willLook = false;
};
