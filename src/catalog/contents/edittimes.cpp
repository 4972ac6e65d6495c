/*
 * Notes the given time for each item whose record or fields differ between two states of a
 * catalog, and for ID 0 if the catalog's own values differ.
 */
#include "catalog/contents/edittimes.h"

void EditTimes::add(qint64 time, const CatalogContents &before, const CatalogContents &now)
{
    const auto note = [&](quint32 item) {
        items.insert(item, time);
        return true;
    };
    if (now.block != before.block || now.fields != before.fields)
        note(0);
    memWalkDifferences(before.data.items, now.data.items, note);
    memWalkDifferences(before.data.fields, now.data.fields, note);
}
