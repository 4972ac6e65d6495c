#pragma once

#include "catalog/storage/snapshot.h"

#include <QByteArray>
#include <span>

// Names an item of a catalog in files that outlive a run: albums, bookmarks. It holds when the catalog is
// made anew with other item IDs. Texts are UTF-8 and as they are stored, without escapes:
//    <item>
//    <uuid>, <catName>     of the catalog
//    <itemID>              0: the catalog itself, and nothing follows
//    <iName>               on disk
//    <iCrRWDate>           creation date, in catalog time
//    <iPFolder>            the name of the folder around it, "/" at the top
//    </item>
struct ItemReference {
    QByteArray uuid, catName;
    quint32 itemID = 0;
    QByteArray name;
    TMTime created = 0;
    QByteArray folder;

    bool operator==(const ItemReference &) const = default;
    void appendTo(QByteArray &text) const;
    // Takes the next one out of the text. Nothing when there is no whole one.
    static std::optional<ItemReference> takeFrom(QByteArrayView &text);

    static ItemReference to(quint32 catalog, quint32 item); // without a UUID: it cannot be named
    void follow(const ItemReader &item); // takes over how it is called now, and where it lies
};

// Where items are that references into one catalog name. Cameras repeat names, so a name alone never
// counts. The best of these, and each item for one reference only:
//    1. name, folder name and date are the same, the old ID first
//    2. the old ID, when the name and one of the other two are the same
//    3. the only item of that name in a folder of that name
// 0 for what is not there.
std::vector<quint32> findReferenced(
    const CatalogSnapshot &catalog, std::span<const ItemReference *const> references);
