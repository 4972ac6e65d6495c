#include "catalog/contents/formernames.h"

#include "core/stores/flexstore.h"

// A catalog's own field, far away from all others: a chain of records with the former ID, the ID of the item,
// and the former name.
static constexpr quint32 formerNames = 0x464F524D;

FormerNames::FormerNames(const CatalogFields &fields)
{
    const QByteArray stored = fields.value(formerNames);
    flexDynArray chain;
    if (stored.isEmpty() || memNewFlexFromChain(chain, stored) != 0)
        return;
    for (const flexRecord &name : chain)
        add(name.id, name.data.toByteArray(), name.field);
}

void FormerNames::add(quint32 formerID, const QByteArray &formerName, quint32 item)
{
    m_items.insert({formerID, formerName}, item);
}

void FormerNames::storeIn(CatalogFields &fields) const
{
    fields.remove(formerNames);
    flexDynArray chain;
    if (m_items.isEmpty() || memNewFlexDynArray(chain, 0) != 0)
        return;
    for (const auto &[name, item] : m_items.asKeyValueRange()) {
        if (memAddFlexDataAtEnd(
                chain, name.first, item, quint64(name.second.size()), name.second.constData()))
            return;
    }
    fields.insert(formerNames, memFlexChain(chain));
}

quint32 FormerNames::find(quint32 formerID, const QByteArray &formerName) const
{
    return m_items.value({formerID, formerName});
}
