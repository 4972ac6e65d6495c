#pragma once

#include "platform/files/files.h"

#include <QtGlobal>

// When a share or disk is unmounted, an empty folder may remain in its place. That must not remove anything
// from the lists. So before we treat something as deleted, we check that its folder is the one we opened.
enum class FolderPlace {
    There,
    Gone, // deleted, but its parent folder is there
    Away, // temporarily unavailable: keep everything known about it
};
FolderPlace placeOf(quint32 folder);

// Device and file numbers are reused, so this also compares the creation dates.
bool isSameFolder(const platform::FileId &a, const platform::FileId &b);
