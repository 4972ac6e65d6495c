#pragma once

#include <QIcon>

class VextalItem;

// The pictures that stand for items; null when an item has none. Main thread only.

// Of its kind, or the one that people gave a catalogue. Decodes no thumbnail, so any row may ask while it is
// painted.
QIcon iconForItem(const VextalItem &item);
// Its thumbnail, read and decoded now, else iconForItem(): for one item, not for the rows of a view.
QIcon iconOfSize(const VextalItem &item);
QIcon badgeForItem(const VextalItem &item); // has a position; is the catalogue of a folder
QIcon secondBadgeForItem(const VextalItem &item); // locked, online, a link, inside an archive
