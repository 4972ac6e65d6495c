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

bool ValuedItems::exist() const
{
    bool found = !m_inAlbums.isEmpty();
    memWalkDynArray(m_items.items, [&](quint64, const void *item) {
        found = found || contain(*static_cast<const ItemRecord *>(item));
        return !found;
    });
    return found;
}
