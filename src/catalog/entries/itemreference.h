#pragma once

#include "catalog/storage/snapshot.h"

#include <QByteArray>
#include <span>

// Refers to an item of a catalog in stored files, such as albums and bookmarks. The reference stays valid if
// the catalog is made again and its items get new IDs. Texts are stored as UTF-8 without escaping:
//    <item>
//    <uuid>, <catName>     of the catalog
//    <itemID>              0: the catalog itself, and nothing follows; plus lostItem: see LostAndFound
//    <iName>               on disk
//    <iCrRWDate>           creation date, in catalog time
//    <iPFolder>            the name of its folder, "/" at the top
//    </item>
struct ItemReference {
    static constexpr quint32 lostItem = 0x80000000; // no catalog has so many items

    QByteArray uuid, catName;
    quint32 itemID = 0;
    QByteArray name;
    TMTime created = 0;
    QByteArray folder;

    bool operator==(const ItemReference &) const = default;
    void appendTo(QByteArray &text) const;
    // Removes the next reference from the text and returns it. Empty if there is no complete one.
    static std::optional<ItemReference> takeFrom(QByteArrayView &text);

    static ItemReference to(quint32 catalog, quint32 item); // empty if the catalog has no UUID
    void follow(const ItemReader &item); // takes the item's current name and folder
    // What albums call the item while its file is missing. Its old ID tells it from others that had its name.
    // The catalog's name is left out, because people can change it.
    ItemReference asLost() const;
    bool isLost() const { return itemID & lostItem; }
};

// Finds the items for references to the same catalog. Cameras reuse names, so a name alone is never enough.
// These are tried in order, and each item is used for only one reference:
//    1. the same name, folder name and date, preferably with the old ID
//    2. the item that had this ID and name before the last update (FormerNames)
//    3. the old ID, if the name and either folder name or date are the same
//    4. the only item of that name in a folder of that name
// 0 means not found.
std::vector<quint32> findReferenced(
    const CatalogSnapshot &catalog, std::span<const ItemReference *const> references);
