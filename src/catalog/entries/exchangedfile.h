#pragma once

#include "catalog/storage/snapshot.h"

// Whether other programs have given the name of the item's file or folder to a different one since the last
// update: that is another item of the catalog, or the item's own file is still beside it under a new name.
// The same is true if this has happened to one of the folders around it. Programs also replace a file when
// they edit it, or restore it from a backup. That doesn't count. For files without a number on the disk (see
// foldernumber.h), only their sizes and dates tell that they have exchanged names. Any thread.
bool isExchanged(const ItemReader &item, const QString &path);
