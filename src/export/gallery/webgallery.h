#pragma once

#include "catalog/items/itemorders.h"
#include "export/gallery/gallerypages.h"

// What a "sortMode" orders the items of a page by. Behind these is `randomGalleryOrder`.
std::span<const ItemOrder> galleryOrders();
inline constexpr int randomGalleryOrder = 13;

// Whether a gallery can be made of it; on its pages these are the folders.
bool isGalleryContainer(const VextalItem &item);

// When it is not, people are told why.
bool isUsable(const GalleryTemplate &design);

// Writes a gallery of each container into a new folder, behind the panel, and tells people what was left out
// or failed. Answers the path of the last one's first page, null when none was written. When people cancel,
// the unfinished gallery goes to the Trash, and the answer is null. Main thread.
QString exportWebGalleries(
    const ItemList &containers, const GallerySettings &settings, const QString &folder);
