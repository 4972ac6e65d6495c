#include "cataloging/update/valueditems.h"

#include "catalog/hooks/albums.h"
#include "catalog/versions/itemfinder.h"
#include "core/feedback/mainthreadanswer.h"

QSet<quint32> itemsInAlbums(quint32 catalog, const Progress &progress)
{
    const auto inAlbums = [catalog] {
        const QList<quint32> items = ask<Albums>()->albumsByItem(catalog).keys();
        return QSet<quint32>(items.begin(), items.end());
    };
    return answerOfMainThread(inAlbums, progress).value_or(QSet<quint32>());
}

std::vector<quint32> ValuedItems::missingIn(
    const ItemData &now, const std::function<MovedItems()> &compare) const
{
    std::vector<quint32> missing;
    std::optional<ItemFinder> places; // finds items only in their old places
    memWalkDynArray(m_items.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (!contain(item))
            return true;
        if (!places)
            places.emplace(m_items, now, true);
        const ItemRecord *inPlace = now.record(places->find(item.id));
        const bool isThere = inPlace && inPlace->isOneFile() == item.isOneFile()
            && inPlace->created == item.created
            && (!item.isOneFile() || (inPlace->size() == item.size() && inPlace->modified == item.modified));
        if (!isThere)
            missing.push_back(item.id);
        return true;
    });
    if (missing.empty())
        return missing;
    MovedItems moved = compare();
    std::erase_if(missing, [&](quint32 item) {
        const quint32 inPlace = places->find(item);
        return moved.find(item) || (inPlace && moved.formerly(inPlace) == item);
    });
    return missing;
}

quint64 ValuedItems::countBeyond(const std::vector<bool> &known) const
{
    quint64 count = 0;
    memWalkDynArray(m_items.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        count += contain(item) && !(item.id < known.size() && known[item.id]);
        return true;
    });
    return count;
}
