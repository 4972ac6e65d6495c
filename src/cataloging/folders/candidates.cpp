/*
 * Narrows down which catalog items have to be looked for among new and changed files. The
 * constructor gathers the valued items that are gone, changed or doubtfully followed, and keeps
 * just their names and kinds for the lookups in the header. findDoubtful() can clear isDoubtful
 * but never sets it, so running it first leaves fewer items to seek.
 */
#include "cataloging/folders/candidates.h"

#include "catalog/contents/itemvalues.h"

#include <algorithm>

Candidates::Candidates(
    const CatalogSnapshot &catalog, const ValuedItems &valued, const FolderChanges &changes)
{
    QSet<quint32> followed;
    for (const FollowedItem &item : changes.moved)
        followed.insert(item.id);
    // Followed items have a file already, so they are dropped here. The doubtful ones come back
    // below.
    std::vector<const ItemRecord *> sought = valued.among(changes.gone);
    std::erase_if(sought, [&](const ItemRecord *item) { return followed.contains(item->id); });
    const auto add = [&](quint32 id) {
        const ItemRecord *item = catalog.data().record(id);
        if (valued.contain(*item))
            sought.push_back(item);
    };
    for (const ChangedFile &file : changes.changed)
        add(file.item);
    for (const FollowedItem &item : changes.moved) {
        if (item.isDoubtful)
            add(item.id);
    }
    for (const ItemRecord *item : sought) {
        const QByteArray name = itemNameOnDisk(catalog.data(), item->id);
        m_names.insert(name);
        // "IMG_1.JPG" gives the kind "jpg", which also matches a backup with the suffix
        // "jpg_original", as contain() compares beginnings.
        m_kinds.insert(kindOf(*item, name));
    }
}

// Renamed files are recognized by their size and dates. That isn't certain if other photos have the same, or
// if a program may have kept the original of an edited file under a longer name.
void findDoubtful(const CatalogSnapshot &catalog, const ValuedItems &valued, FolderChanges &changes)
{
    using Content = std::pair<quint64, TMTime>;
    const auto contentOf = [](const ItemRecord &item) { return Content(item.size(), item.modified); };
    const auto thumbnailOf = [&](const ItemRecord &item) {
        return findBlock(catalog.data(), item.id, BlockType::Thumbnail).length;
    };
    QHash<Content, quint64> thumbnails; // their sizes
    QSet<Content> ofSeveral;
    for (const FollowedItem &item : changes.moved) {
        const ItemRecord &record = *catalog.data().record(item.id);
        if (item.isDoubtful)
            thumbnails.insert(contentOf(record), thumbnailOf(record));
    }
    if (thumbnails.isEmpty())
        return;
    memWalkDynArray(catalog.data().items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const auto known = thumbnails.constFind(contentOf(item));
        // The same size and date with a thumbnail of another length means a different photo.
        // Copies with equally long thumbnails raise no doubt.
        if (known != thumbnails.constEnd() && *known != thumbnailOf(item))
            ofSeveral.insert(known.key());
        return true;
    });
    for (FollowedItem &item : changes.moved) {
        const ItemRecord &record = *catalog.data().record(item.id);
        const QByteArray before = itemNameOnDisk(catalog.data(), item.id);
        const qsizetype dot = before.lastIndexOf('.');
        // For "photo.jpg", any other name that starts with "photo" may be a backup. A name such as
        // ".profile" is compared whole, since the empty part before its dot would match
        // everything.
        const bool mayBeBackup =
            item.name != before && item.name.startsWith(dot > 0 ? before.first(dot) : before);
        item.isDoubtful = item.isDoubtful && !record.isFolder()
            && (ofSeveral.contains(contentOf(record)) || (mayBeBackup && valued.contain(record)));
    }
}
