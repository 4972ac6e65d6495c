#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>

class VextalViewControllerProtocol;

// Remembers the selection and scroll position of a view while a catalog is updated. Its items get new IDs
// then, so they are found again by their paths.
class PlaceInView {
public:
    PlaceInView() = default; // scrolled to the top, with nothing selected
    PlaceInView(const VextalViewControllerProtocol &view, quint32 catalog);
    // For an update that is already over: items in the catalog are left out, because they have new IDs.
    static PlaceInView outsideOf(quint32 catalog, const VextalViewControllerProtocol &view);

    quint32 catalog() const { return m_catalog; }
    ItemList selection() const; // without items that no longer exist
    ItemRef firstVisibleItem() const { return itemNow(m_firstVisible); }

private:
    struct Mark {
        ItemRef item; // for items outside the catalog
        QStringList path; // for items in the catalog: the names from the top down
    };

    Mark markOf(const ItemRef &item) const;
    ItemRef itemNow(const Mark &mark) const;

    quint32 m_catalog = 0;
    QList<Mark> m_selection;
    Mark m_firstVisible;
};
