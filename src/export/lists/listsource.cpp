/*
 * Supplies what the list exports read: snapshots of whole catalogs, or the members of a collection
 * fixed at construction. Marks of the catalogs' IDs, taken together with the members, show later
 * whether the stored item IDs still hold.
 */
#include "export/lists/listsource.h"

#include "catalog/items/containers.h"
#include "catalog/items/realitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/cataloglist.h"

bool ListSteps::next()
{
    // Reports for the items 1, 513, 1025 and so on, but checks for cancellation at each item.
    if (m_done++ % betweenReports == 0)
        m_progress.setDone(m_done);
    return !m_progress.isCancelled();
}

ListMembers::ListMembers(const ItemRef &collection)
    : m_name(collection->name())
    , m_items(contentsOf(*collection))
{
    for (const ItemRef &item : m_items) {
        const quint32 id = item->catalogID();
        // One mark per catalog is enough, however many members come from it.
        if (id == noID || m_marks.contains(id))
            continue;
        if (const CatalogRef catalog = CatalogList::singleton().find(id))
            m_marks.insert(id, UpdateMark::ofIDs(catalog->contents()));
    }
}

bool ListMembers::forEach(ListOutcome &outcome, const std::function<bool(VextalItem &)> &use) const
{
    std::optional<ManyItemReads> reads; // for one catalog at a time, because there may be hundreds
    quint32 last = 0;
    bool holds = true;
    for (const ItemRef &item : m_items) {
        const quint32 id = item->catalogID();
        // Runs when the catalog changes from one member to the next. The old reads are released
        // before new ones begin, so two catalogs aren't held at once.
        if (std::exchange(last, id) != id) {
            reads.reset();
            reads.emplace();
            holds =
                id == noID || UpdateMark::ofIDs(ItemReader(id, 0).snapshot().contents()) == m_marks.value(id);
        }
        const RealItem real(*item);
        // If the mark no longer matches, the IDs could now belong to other items, so the members
        // from this catalog are counted as left out. Otherwise this happens just to items that
        // can't be found.
        if (!holds || (real.isItem() && !ItemReader(real.catID, real.catItemID)))
            ++outcome.leftOut;
        else if (!use(*item))
            return false;
    }
    return true;
}

const CatalogSnapshot *catalogForList(quint32 catalog, ListOutcome &outcome)
{
    const ItemReader root(catalog, 0);
    const CatalogSnapshot &snapshot = root.snapshot();
    if (snapshot.result() == Result::Ok)
        return &snapshot;
    const QString name = dbGetCatalogString(catalog, CatalogString::Name);
    outcome.unreadCatalogs << (name.isEmpty() ? QString::number(catalog) : name);
    return nullptr;
}
