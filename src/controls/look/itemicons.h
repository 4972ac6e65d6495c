#pragma once

#include <QIcon>

class VextalItem;

// The icons and badges of items. Null if an item has none. Main thread only.

// The icon for its kind, or the one that people gave a catalog. It never decodes a thumbnail, so lists can
// call it while painting.
QIcon iconForItem(const VextalItem &item);
// The thumbnail, which is read and decoded immediately, or else iconForItem(). Use it for single items, not
// for the rows of a view.
QIcon iconOfSize(const VextalItem &item);
QIcon badgeForItem(const VextalItem &item); // for an item with a position, or the catalog of a folder
// For an item that is locked, online, a link, or inside an archive.
QIcon secondBadgeForItem(const VextalItem &item);
