#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>

class VextalViewControllerProtocol;

// The selection and the scroll position of a view while a catalogue is made again, which gives its items
// other IDs: they are known by their paths meanwhile.
class PlaceInView {
public:
    PlaceInView() = default; // the top, and nothing selected
    PlaceInView(const VextalViewControllerProtocol &view, quint32 catalog);

    ItemList selection() const; // without what is gone
    ItemRef firstVisibleItem() const { return itemNow(m_firstVisible); }

private:
    struct Mark {
        ItemRef item; // outside the catalogue
        QStringList path; // inside: the names from its top
    };

    Mark markOf(const ItemRef &item) const;
    ItemRef itemNow(const Mark &mark) const;

    quint32 m_catalog = 0;
    QList<Mark> m_selection;
    Mark m_firstVisible;
};
