#include "controls/models/indexeditems.h"

#include "catalog/items/itemprefetch.h"
#include "controls/models/itemtreemodel.h"

static constexpr int walksPerTable = 8; // building the table costs about as much as this many searches

IndexedItems::~IndexedItems()
{
    freeInBackground(std::move(m_items));
}

int IndexedItems::searchAround(int place, const pmrToken &identity) const
{
    const auto isAt = [&](int i) {
        if (i < 0 || i >= count())
            return false;
        prefetchAhead(m_items, i);
        return identityOf(*m_items[i]) == identity;
    };
    for (int distance = 0; distance <= std::max(place, count() - place); ++distance) {
        if (isAt(place - distance))
            return place - distance;
        if (isAt(place + distance))
            return place + distance;
    }
    return -1;
}

int IndexedItems::indexOf(const pmrToken &identity) const
{
    if (m_places.isEmpty()) {
        if (++m_walks <= walksPerTable)
            return searchAround(0, identity);
        m_places.reserve(count());
        for (int place = 0; place < count(); ++place) {
            prefetchAhead(m_items, place);
            m_places.insert(identityOf(*m_items[place]), place);
        }
    }
    const auto place = m_places.find(identity);
    if (place == m_places.end())
        return -1;
    return *place = searchAround(std::max(*place, 0), identity);
}

void IndexedItems::assign(ItemList items)
{
    freeInBackground(std::exchange(m_items, std::move(items)));
    m_places = {};
    m_walks = 0;
}

void IndexedItems::insert(int place, const ItemRef &item)
{
    m_items.insert(place, item);
    if (!m_places.isEmpty())
        m_places.insert(identityOf(*item), place);
}

void IndexedItems::append(const ItemList &items)
{
    for (int place = 0; !m_places.isEmpty() && place < items.size(); ++place)
        m_places.insert(identityOf(*items[place]), count() + place);
    m_items += items;
}

void IndexedItems::removeAt(int place)
{
    m_places.remove(identityOf(*m_items.at(place)));
    m_items.removeAt(place);
}
