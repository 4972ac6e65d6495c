#pragma once

#include <QStringList>

class ListedCatalog;

// A folder from a Mac's path: "/Volumes/Disk/a/b", or "/a/b" on the startup disk.
struct MacFolder {
    QString volume; // null for the startup disk
    QStringList names; // as on Linux, from the top level of the volume

    static MacFolder of(const QString &path);
};

// Marks a catalog as that of a single folder, or of the whole volume if there are no names.
void setListedFolder(ListedCatalog &catalog, const MacFolder &folder);
