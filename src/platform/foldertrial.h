#pragma once

#include <QByteArray>

// What can be done with files in a folder of a share. Numbers are errno, 0 for what works.
namespace platform {
struct FolderAbilities {
    int creating = 0;
    bool exclusive = true; // no other computer can create a file that's there already, so locks work
    int replacing = 0; // renaming a whole new file over an old one
};

// Makes two hidden files and removes them. A share may take long.
FolderAbilities tryFolder(const QByteArray &folder);
}
