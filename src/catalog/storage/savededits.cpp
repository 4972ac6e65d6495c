/*
 * Remembers a hash of each edited item from before its first edit and after its last save. When
 * the catalog is read again, an item that matches the earlier hash has lost its edit.
 */
#include "catalog/storage/savededits.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/contents/updatemark.h"

// Of the record, only the flags count. A new parent alone doesn't change the hash.
static size_t hashOf(const ItemData &data, quint32 item)
{
    const ItemRecord *record = data.record(item);
    const ItemValues values = itemValues(data.fields, item);
    size_t hash = record ? qHash(record->flags) : 0;
    for (const auto &[field, value] : values.asKeyValueRange())
        hash = qHashMulti(hash, field, value);
    return hash;
}

void SavedEdits::add(const CatalogContents &before, const CatalogContents &saved)
{
    if (!before.itemsLoaded || !saved.itemsLoaded)
        return;
    if (UpdateMark::of(before) != UpdateMark::of(saved)) // an update may have read the files again
        return m_edits.clear();
    const auto note = [&](quint32 item) {
        const auto edit = m_edits.find(item);
        const size_t now = hashOf(saved.data, item);
        // Keeps the oldest `before`: after edits from A to B and from B to C, the entry holds A
        // and C.
        if (edit != m_edits.end())
            edit->saved = now;
        else
            m_edits.insert(item, {hashOf(before.data, item), now});
        return true;
    };
    memWalkDifferences(before.data.items, saved.data.items, note);
    memWalkDifferences(before.data.fields, saved.data.fields, note);
}

QStringList SavedEdits::takeReplaced(const CatalogContents &found)
{
    QStringList names;
    if (!found.itemsLoaded)
        return names;
    for (const auto &[item, edit] : std::exchange(m_edits, {}).asKeyValueRange()) {
        // An edit that was undone has equal hashes and would always look overwritten. Values that
        // match neither hash are somebody's newer edit and aren't reported.
        if (edit.before != edit.saved && hashOf(found.data, item) == edit.before)
            names << itemName(found.data, item);
    }
    return names;
}
