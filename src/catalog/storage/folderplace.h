#pragma once

#include "platform/files.h"

#include <QtGlobal>

// An unmounted share or disk leaves an empty folder in its place, and nothing in the lists may follow from
// that. So before anything is taken for gone, its folder is compared with the one that was opened.
enum class FolderPlace {
    There,
    Gone, // removed, while the folder around it is there
    Away, // for now: everything known of it is kept
};
FolderPlace placeOf(quint32 folder);

// Neither volumes nor the numbers of their files are unique for long; the day of birth helps.
bool isSameFolder(const platform::FileId &a, const platform::FileId &b);
