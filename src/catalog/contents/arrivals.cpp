#include "catalog/contents/arrivals.h"

#include "core/base/bytes.h"
#include "core/values/dates.h"

#include <QDateTime>

namespace {
struct Update { // both as u64
    qint64 date;
    quint32 nextID;
};

std::vector<Update> updatesIn(const CatalogFields &fields)
{
    std::vector<Update> updates;
    const QByteArray stored = fields.value(CatalogField::Arrivals);
    for (ByteReader reader(stored); !reader.atEnd() && reader.ok();) {
        const qint64 date = reader.i64();
        updates.push_back({date, quint32(reader.u64())});
    }
    return updates;
}
}

// About one update a day is enough, for a year.
void noteArrivals(CatalogFields &fields, quint32 firstNew, const ItemData &items)
{
    constexpr qint64 day = 24 * 60 * 60 * 1000, year = 366 * day;
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    const quint32 nextID = items.nextItemID();
    std::vector<Update> updates = updatesIn(fields);
    if (updates.empty() || !firstNew)
        updates = {{0, firstNew ? firstNew : nextID}};
    if (updates.size() > 1 && updates.back().date < updates[updates.size() - 2].date + day)
        updates.pop_back();
    std::erase_if(updates, [&](const Update &old) { return old.date && old.date < now - year; });
    updates.push_back({now, nextID});
    ByteWriter writer;
    for (const Update &update : updates)
        writer.u64(quint64(update.date)).u64(update.nextID);
    fields.insert(CatalogField::Arrivals, writer.result());
}

quint32 firstArrivalAfter(qint64 date, const CatalogFields &fields, quint32 firstNew)
{
    for (const Update &update : updatesIn(fields)) {
        if (update.date <= date)
            firstNew = update.nextID;
    }
    return firstNew;
}

qint64 lastUpdate(const dbmemCatBlock &block, const CatalogFields &fields)
{
    const std::vector<Update> updates = updatesIn(fields);
    return updates.empty() ? 1000 * unixTimeFromCivil(convMacDateTimeToCFDateRef(block.mCatalogUpdated))
                           : updates.back().date;
}
