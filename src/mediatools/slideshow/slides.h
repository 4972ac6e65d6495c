#pragma once

#include "catalog/items/itemorders.h"
#include "catalog/items/itemref.h"

class VextalItem;

// The pictures of a slide show, and their order.

// True for photos whose file is available or that have a thumbnail in their catalog.
bool canFullPreview(const VextalItem &item);
// Replaces albums, catalogs and folders with the photos in them. Each photo appears once.
ItemList slidesOf(const ItemList &chosen);

std::span<const ItemOrder> slideOrders(); // an order without a title is a separator
void sortSlides(ItemList &slides, int order); // `order` is an index into slideOrders()
