#pragma once

#include "catalog/contents/catalogcontents.h"

#include <QSet>

// An item detail: in the last file check, the file differed from its checksum or couldn't be read. Its size
// and date may still be the same. The detail stays until a check finds no difference or the file is read
// again.
constexpr quint16 failedFileCheck = 0x7005; // far away from all other tags
QSet<quint32> itemsWithFailedCheck(const ItemData &data);
