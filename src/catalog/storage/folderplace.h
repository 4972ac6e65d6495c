#pragma once

#include <QtGlobal>

// An unmounted share or disk leaves an empty folder in its place, and nothing in the lists may follow from
// that. So before anything is taken for gone, its folder is compared with the one that was opened.
enum class FolderPlace {
    There,
    Gone, // removed, while the folder around it is there
    Away, // for now: everything known of it is kept
};
FolderPlace placeOf(quint32 folder);
