#pragma once

#include "catalog/items/itemorders.h"
#include "export/gallery/gallerypages.h"

// The sort orders for the items on a page, by "sortMode". `randomGalleryOrder` follows the last one.
std::span<const ItemOrder> galleryOrders();
inline constexpr int randomGalleryOrder = 13;

// True if a gallery can be made of the item. On gallery pages, such items appear as folders.
bool isGalleryContainer(const VextalItem &item);

// If the template can't be used, shows a message that says why.
bool isUsable(const GalleryTemplate &design);

// Writes a gallery for each container into a new folder, shows progress, and reports what was left out or
// failed. Returns the path of the last gallery's first page, or null if none was written. If people cancel,
// the unfinished gallery goes to the Trash and the result is null. Call this on the main thread.
QString exportWebGalleries(
    const ItemList &containers, const GallerySettings &settings, const QString &folder);
