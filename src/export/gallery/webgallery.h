#pragma once

#include "core/text/textid.h"
#include "export/gallery/gallerypages.h"

#include <span>

// What a "sortMode" orders the items of a page by. Behind these is `randomGalleryOrder`.
struct GalleryOrder {
    TextID title;
    const char *getter; // ItemGetter; empty: as the catalogue has them
};
std::span<const GalleryOrder> galleryOrders();
inline constexpr int randomGalleryOrder = 13;

// Whether a gallery can be made of it; on its pages these are the folders.
bool isGalleryContainer(const VextalItem &item);

// Writes a gallery of each container into a new folder, behind the panel, and tells people what was left out
// or failed. Answers the path of the last one's first page, null when none was written. Main thread.
QString exportWebGalleries(
    const ItemList &containers, const GallerySettings &settings, const QString &folder);
