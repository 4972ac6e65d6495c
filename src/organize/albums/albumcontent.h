#pragma once

#include "catalog/contents/itemfinder.h"
#include "catalog/contents/updatemark.h"
#include "catalog/entries/itemreference.h"
#include "catalog/items/itemref.h"
#include "catalog/library/cataloglookups.h"

#include <QSet>

struct pmrToken;

// What has happened to the items of one catalogue.
struct ItemsFollowed {
    QHash<quint32, quint32> renumbered; // old ID to new one
    QSet<quint32> changed; // renamed or moved: what lies in a folder names it too
    QSet<quint32> deleted;
};

// An album as it is stored, and where its items are in this run:
//    <VextalAlbum>
//    values of the album itself, such as its label and order
//    references to its items (ItemReference), in the order that people gave them
//    </VextalAlbum>
// A reference that names nothing now is kept: its catalogue may come back. An ID is trusted from the moment
// at which its item was found until the catalogue is updated.
class AlbumContent {
public:
    struct Item {
        ItemReference reference;
        quint32 catalog = notLookedFor; // else where it is, noID when it is not there

        bool isThere() const { return catalog != notLookedFor && catalog != noID; }
        pmrToken token() const;
        bool follow(const ItemReader &file); // whether it says something else now
    };
    static constexpr quint32 notLookedFor = 0;
    static constexpr qsizetype notThere = -1;

    static AlbumContent decode(QByteArrayView text);
    QByteArray encode() const;
    bool isWhole() const { return m_isWhole; } // else it is no album, or was cut short: never write it
    bool refersTo(const QByteArray &catalogUuid) const;
    int count() const; // without looking into catalogues: only what is missing for certain does not count

    static QByteArray emptyFile() { return "<VextalAlbum>\n</VextalAlbum>\n"; }
    const QByteArray &head() const { return m_head; }
    const std::vector<Item> &items() const { return m_items; }
    std::vector<pmrToken> tokens() const; // of those that are there
    void findItems(); // loads the catalogues, and indexes each one once
    void findItemsLike(const std::vector<pmrToken> &items); // only in the same catalogues
    void lookAgainIn(quint32 catalog); // it has come, or is gone
    ItemList itemsThere(const ItemRef &album) const;
    // Each true when the file has to be saved.
    bool insert(const std::vector<pmrToken> &items, const pmrToken &before); // at the end without one there
    bool move(const std::vector<pmrToken> &items, const pmrToken &before);
    bool remove(const std::vector<pmrToken> &items);
    // For an Undo: where each of them is in the whole order, and back to there. Null tokens are passed over.
    std::vector<qsizetype> placesOf(const std::vector<pmrToken> &items); // notThere: not in this album
    bool putBack(const std::vector<pmrToken> &items, const std::vector<qsizetype> &places);
    bool follow(quint32 catalog, const ItemsFollowed &happened);
    bool followUpdate(quint32 catalog, ItemFinder *finder); // null: nobody knows how it was before

private:
    bool findItemsIn(quint32 catalog, const std::vector<Item *> &items); // whether they had other IDs
    std::vector<Item *> itemsOf(const QByteArray &catalogUuid);
    std::vector<Item>::iterator find(const pmrToken &item);

    QByteArray m_head;
    std::vector<Item> m_items;
    bool m_isWhole = false;
    QHash<quint32, UpdateMark> m_found; // by catalogue, when its items were looked for
};
