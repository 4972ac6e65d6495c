#include "cataloging/update/valueditems.h"

#include "catalog/hooks/albums.h"
#include "core/feedback/mainthreadanswer.h"

QSet<quint32> itemsInAlbums(quint32 catalog, const Progress &progress)
{
    const auto inAlbums = [catalog] {
        const QList<quint32> items = ask<Albums>()->albumsByItem(catalog).keys();
        return QSet<quint32>(items.begin(), items.end());
    };
    return answerOfMainThread(inAlbums, progress).value_or(QSet<quint32>());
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
