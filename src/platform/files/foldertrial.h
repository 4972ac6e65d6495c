#pragma once

#include <QByteArray>

// What can be done with files in a folder on a share. Values are errno, or 0 if it works.
namespace platform {
struct FolderAbilities {
    int creating = 0;
    bool exclusive = true; // creating a file fails if another computer has already created it, so locks work
    int changing = 0; // replacing an old file by renaming a new one, and writing into a file
};

// Creates two hidden files and removes them. This may take long on a share.
FolderAbilities tryFolder(const QByteArray &folder);
}
