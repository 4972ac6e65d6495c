#pragma once

#include "catalog/contents/catalogcontents.h"

// An item detail that makes the next update read the file again. If it's a sidecar, the catalog doesn't have
// its values yet, so the update reads the file it belongs to.
constexpr quint16 mustBeReadAgain = 0x7001; // far away from all other tags
// The thumbnail could not be stored, because the file was read outside of an update or because the server
// with the database was away.
constexpr QByteArrayView thumbnailIsMissing = "1";
// The file has changed, but the catalog still has old metadata or the old thumbnail, because Glintwick failed
// to read the file or the thumbnail could not be stored.
constexpr QByteArrayView findingsAreOld = "2";
// The disk failed while the file was read. Only the readers say this. Catalogs keep what they know about the
// file, with `findingsAreOld` if it has changed.
constexpr QByteArrayView diskHasFailed = "4";
// Several files were renamed that looked the same, and the item was one of them. So it stays in the catalog
// until people agree to remove it.
constexpr QByteArrayView fileIsMissing = "3";
int rememberMissingFiles(ItemData &data, const std::vector<quint32> &items);
bool isKnownToBeMissing(const ItemData &data, const ItemRecord &item);
ItemData withoutMissingFiles(const ItemData &data); // what is really on the disk

// An item detail that says that a PDF has no text, or that no audio preview could be made of a song. It keeps
// updates from trying again.
constexpr quint16 hasNoPreview = 0x7003;

// Call this if a catalog has lost its data blocks. The next update makes new thumbnails.
int forgetBlocks(ItemData &data);
