#pragma once

#include "catalog/items/itemref.h"

#include <QRect>

// A view whose items can move while a click on one of them has to wait; see ClickedPlace. Points and
// rectangles are relative to the viewport.
class ItemPlaces {
public:
    virtual ~ItemPlaces() = default;

    virtual ItemRef itemAtPoint(const QPoint &point) const = 0; // null for the empty area
    virtual QRect placeOfItem(const ItemRef &item) const = 0; // empty if the item isn't shown
    virtual void scrollToItem(const ItemRef &item) = 0;
};
