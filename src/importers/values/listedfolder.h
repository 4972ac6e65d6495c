#pragma once

#include <QStringList>

class ListedCatalog;

// A folder as a Mac names it: "/Volumes/Disk/a/b", or "/a/b" on the volume that the computer started from.
struct MacFolder {
    QString volume; // null: the latter
    QStringList names; // as on Linux, from the volume down

    static MacFolder of(const QString &path);
};

// A catalogue of one folder of a volume; without names it is that of the whole volume.
void setListedFolder(ListedCatalog &catalog, const MacFolder &folder);
