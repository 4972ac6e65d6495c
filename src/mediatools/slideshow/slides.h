#pragma once

#include "catalog/items/itemref.h"
#include "core/text/textid.h"

#include <span>

class VextalItem;

// The pictures of a slide show, and their order.

// A photo whose file is there, or that has a thumbnail in its catalogue.
bool canFullPreview(const VextalItem &item);
// Of albums, catalogues and folders, the photos in them. Each is there once.
ItemList slidesOf(const ItemList &chosen);

struct SlideOrder {
    TextID title; // none: a separator
    const char *getter = nullptr; // ItemGetter; none: as they were chosen
};
std::span<const SlideOrder> slideOrders();
void sortSlides(ItemList &slides, int order); // a place among slideOrders()
