#pragma once

#include "catalog/contents/updatemark.h"
#include "catalog/entries/formerversion.h"
#include "catalog/entries/itemreference.h"
#include "catalog/hooks/albums.h"
#include "catalog/items/itemref.h"
#include "catalog/library/cataloglookups.h"

#include <QList>
#include <QSet>
#include <map>

struct pmrToken;

// An update is saved on its own thread, so the items of a catalog can get new IDs at any moment. From before
// the save until all albums have followed the update, albums find their items in this former version. The key
// is the catalog.
using FormerVersions = std::map<quint32, std::shared_ptr<FormerVersion>>;

// Changes to the items of one catalog.
struct ItemsFollowed {
    QHash<quint32, quint32> renumbered; // the key is the old ID, the value the new one
    QSet<quint32> changed; // renamed or moved; for a folder, this also affects references to its contents
    QSet<quint32> deleted;
    bool mayHaveNew = false; // so missing items may be there now
};

// The contents of an album file, and where its items are while the program runs:
//    <VextalAlbum>
//    values of the album itself, such as its label and order
//    references to its items (ItemReference), in the order that people gave them
//    </VextalAlbum>
// References to missing items are kept, because their catalog may come back. After an item was found, its ID
// is trusted until the catalog is updated.
class AlbumContent {
public:
    struct Item {
        ItemReference reference;
        quint32 catalog = notLookedFor; // the catalog that contains the item, or noID if the item is missing

        bool isThere() const { return catalog != notLookedFor && catalog != noID; }
        bool isLost() const { return reference.isLost(); } // only LostAndFound finds it again
        pmrToken token() const;
        bool follow(const ItemReader &file); // updates the reference; returns whether it changed
        void lose();
    };
    static constexpr quint32 notLookedFor = 0;
    static constexpr qsizetype notThere = -1;

    // `former` must exist as long as the album. Without it, items are found only in the current versions.
    static AlbumContent decode(QByteArrayView text, const FormerVersions *former = nullptr);
    QByteArray encode() const;
    // If false, this isn't an album or the file was truncated, so never save it.
    bool isWhole() const { return m_isWhole; }
    bool refersTo(const QByteArray &catalogUuid) const;
    // Whether items were only added or only removed between the two, and some stayed.
    bool isVersionOf(const AlbumContent &other) const;
    int count() const; // doesn't load catalogs, so it excludes only items that are definitely missing

    static QByteArray emptyFile() { return "<VextalAlbum>\n</VextalAlbum>\n"; }
    const QByteArray &head() const { return m_head; }
    using Items = QList<Item>; // copies share them, which counts if there are a million
    const Items &items() const { return m_items; }
    std::vector<pmrToken> tokens() const; // of items that were found
    void findItems(); // loads the catalogs and indexes each of them once
    void findItemsLike(const std::vector<pmrToken> &items); // searches only the catalogs of these items
    void lookAgainIn(quint32 catalog); // call this after the catalog was added or removed
    ItemList itemsThere(const ItemRef &album) const;
    // These return true if the file must be saved.
    // Adds them at the end if `before` isn't in the album.
    bool insert(const std::vector<pmrToken> &items, const pmrToken &before);
    bool move(const std::vector<pmrToken> &items, const pmrToken &before);
    bool remove(const std::vector<pmrToken> &items);
    // For Undo: placesOf() returns the indexes of items among all entries, and putBack() restores them. Null
    // tokens are skipped.
    // notThere for items that aren't in this album.
    std::vector<qsizetype> placesOf(const std::vector<pmrToken> &items);
    bool putBack(const std::vector<pmrToken> &items, const std::vector<qsizetype> &places);
    // Keeps the places of files that are gone, until they are found again. See LostAndFound.
    bool lose(quint32 catalog, const QSet<quint32> &items);
    bool findLost(quint32 catalog, const Albums::References &references);
    bool follow(quint32 catalog, const ItemsFollowed &happened);
    bool followUpdate(FormerVersion &former, const CatalogSnapshot &now);
    bool findItemsIn(const CatalogSnapshot &catalog); // after an update whose former version is unknown

    // See Albums::References. `changed` are items, and folders whose contents are wanted, too.
    void addReferences(quint32 catalog, const QSet<quint32> &changed, Albums::References *references) const;
    bool findReferences(const CatalogSnapshot &catalog, const Albums::References &references);
    void wasSaved() { m_replaced.clear(); }
    QSet<quint32> catalogsToFollow() const; // those whose items have changed since the album was saved

private:
    CatalogSnapshot versionOf(quint32 catalog) const; // the one in which this album finds its items
    // Returns whether any ID changed.
    bool findItemsIn(const CatalogSnapshot &catalog, const std::vector<Item *> &items);
    void findMissing(std::vector<Item *> items, const CatalogSnapshot &catalog);
    std::vector<Item *> itemsOf(quint32 catalog);
    // Returns the ID of the item that a reference means, or nothing if the reference can stay as it is.
    using ItemMeant = std::function<std::optional<quint32>(const Item &)>;
    bool replaceReferences(const CatalogSnapshot &catalog, const ItemMeant &meant);
    bool settleMissing(const CatalogSnapshot &catalog, const QSet<quint32> &changed);
    Items::iterator find(const pmrToken &item);

    struct Replaced {
        ItemReference reference;
        quint32 catalog, item;
        UpdateMark version; // the item's ID is valid only in this one
    };

    QByteArray m_head;
    Items m_items;
    bool m_isWhole = false;
    QHash<quint32, UpdateMark> m_found; // for each catalog, its version when its items were looked up
    const FormerVersions *m_former = nullptr;
    std::vector<Replaced> m_replaced; // references that are still in the file, until the album is saved
};
