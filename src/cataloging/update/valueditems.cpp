/*
 * Compares a catalog's items from before an update with the new data, to find valued ones that are
 * gone or whose files became others. The caller supplies a function that maps old IDs to new ones.
 * What counts as valued depends on contain(), so the set from itemsInAlbums() is needed first.
 */
#include "cataloging/update/valueditems.h"

#include "catalog/contents/readagain.h"
#include "catalog/hooks/albums.h"
#include "catalog/versions/itemfinder.h"
#include "core/feedback/mainthreadanswer.h"

QSet<quint32> itemsInAlbums(quint32 catalog)
{
    const QList<quint32> items = ask<Albums>()->albumsByItem(catalog).keys();
    return {items.begin(), items.end()};
}

QSet<quint32> itemsInAlbums(quint32 catalog, const Progress &progress)
{
    // Without an answer the set is empty, as if no item were in an album.
    return answerOfMainThread([=] { return itemsInAlbums(catalog); }, progress).value_or(QSet<quint32>());
}

std::vector<quint32> ValuedItems::missingIn(const ItemData &now, const Find &find) const
{
    std::vector<quint32> missing;
    memWalkDynArray(m_items.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (contain(item) && !find(item.id))
            missing.push_back(item.id);
        return true;
    });
    if (missing.empty())
        return missing;
    // An item without a new ID can still have a successor in its old place, which counts if
    // creation date and identity match.
    ItemFinder places(m_items, now, true);
    std::erase_if(missing, [&](quint32 id) {
        const ItemRecord &item = *m_items.record(id), *inPlace = now.record(places.find(id));
        return inPlace && inPlace->created == item.created
            && Identity::of(item).isUnchanged(Identity::of(*inPlace));
    });
    return missing;
}

// Uncompressed scans all have the same size.
bool areDifferentFiles(const Identity &before, const Identity &now)
{
    return before.number && now.number ? !before.hasNumberOf(now) : before.size != now.size;
}

QHash<quint32, quint32> ValuedItems::replacedIn(const ItemData &now, const Find &find) const
{
    QHash<quint32, quint32> replaced;
    memWalkDynArray(m_items.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        const ItemRecord *found = item.isOneFile() && contain(item) ? now.record(find(item.id)) : nullptr;
        const bool isOther = found && !Identity::of(item).isUnchanged(Identity::of(*found))
            && areDifferentFiles(Identity::of(m_items, item.id), Identity::of(now, found->id));
        // A file known to be missing is reported even if its identity is unchanged.
        if (isOther || (found && isKnownToBeMissing(now, *found)))
            replaced.insert(item.id, found->id);
        return true;
    });
    return replaced;
}

quint64 ValuedItems::countBeyond(const std::vector<bool> &known) const
{
    quint64 count = 0;
    memWalkDynArray(m_items.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        // IDs past the end count as unmarked: with five entries, item 7 is counted. An empty
        // vector leaves out nothing.
        count += contain(item) && !(item.id < known.size() && known[item.id]);
        return true;
    });
    return count;
}
