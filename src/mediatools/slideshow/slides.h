#pragma once

#include "catalog/items/itemorders.h"
#include "catalog/items/itemref.h"

class VextalItem;

// The pictures of a slide show, and their order.

// A photo whose file is there, or that has a thumbnail in its catalogue.
bool canFullPreview(const VextalItem &item);
// Of albums, catalogues and folders, the photos in them. Each is there once.
ItemList slidesOf(const ItemList &chosen);

std::span<const ItemOrder> slideOrders(); // one without a title is a separator
void sortSlides(ItemList &slides, int order); // a place among slideOrders()
