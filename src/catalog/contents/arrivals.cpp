#include "catalog/contents/arrivals.h"

#include "core/base/bytes.h"
#include "core/values/dates.h"

#include <QDateTime>

namespace {
// A catalog's own field, far away from all others: for each update, its date and the lowest ID that no item
// had yet (u64 each).
constexpr quint32 arrivalsField = 0x41525256;

struct Update {
    qint64 date;
    quint32 nextID;
};

std::vector<Update> updatesIn(const CatalogFields &fields)
{
    std::vector<Update> updates;
    const QByteArray stored = fields.value(arrivalsField);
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
    constexpr qint64 day = 24 * 60 * 60, year = 366 * day;
    const qint64 now = QDateTime::currentSecsSinceEpoch();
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
    fields.insert(arrivalsField, writer.result());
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
    return updates.empty() ? unixTimeFromCivil(convMacDateTimeToCFDateRef(block.mCatalogUpdated))
                           : updates.back().date;
}
