#pragma once

#include "core/base/results.h"

#include <QImage>
#include <QString>
#include <vector>

// Values of catalog folders. ID 0 is the database folder; searches return 0xFFFFFFFF if nothing is found. If
// a volume has several catalogs, its size and free space are counted only once.
struct CatFolderStatistics {
    quint32 catalogs = 0; // including all subfolders
    quint32 folders = 0;
    quint64 sizeOfVolumes = 0;
    quint64 freeSpace = 0;
    quint64 files = 0;
    quint64 foldersInCatalogs = 0;
    quint64 catalogFileSizes = 0;
    quint32 loadedCatalogs = 0;
    quint64 loadedBytes = 0;
    quint64 usedSizes = 0;
};
int dbGetCatFolderStatistics(quint32 folder, CatFolderStatistics *statistics); // adds to the existing values
CatFolderStatistics statisticsOfCatalogs(const std::vector<quint32> &catalogs);

namespace FolderString {
enum Code : int { Name = 1, LabelName, Comment, Catalogs, Created, Modified };
}
namespace FolderNumber {
enum Code : int { Created = 3, Modified, Items, FreeSpace }; // dates are in classic seconds
}
QString dbGetCatalogFolderString(quint32 folder, FolderString::Code selector);
quint64 dbGetCatFolderIntegerData(quint32 folder, FolderNumber::Code selector);
int dbGetCatFolderLabel(quint32 folder);
bool dbGetCatFolderLocked(quint32 folder);
QImage dbGetCatFolderIcon(quint32 folder); // null if it has none

std::vector<quint32> dbGetAllCatFoldersInFolder(quint32 folder);
quint32 dbGetCatFolderIDFromName(quint32 parent, const QString &name);
quint32 dbFindCatFolderByName(const QString &name);
quint32 dbFindCatFolderFromFullPath(const QString &path);
quint32 dbCountCatsInFolder(quint32 folder); // including all subfolders
quint32 dbCountFoldersInFolder(quint32 folder); // including all subfolders
// Counts the catalogs and folders directly inside. Mode 13 also counts the contents of expanded subfolders.
int dbGetCatFolderAmount(quint32 folder, quint32 *count, int mode);

quint32 dbCreateCatFolder(quint32 parent, const QString &name);
Result dbSetCatFolderLabel(quint32 folder, int label);
Result dbSetCatalogFolderName(quint32 folder, const QString &name);
Result dbSetCatalogFolderComment(quint32 folder, const QString &comment);
Result dbSetCatalogFolderIcon(quint32 folder, const QImage &icon);
Result dbDeleteCatalogFolderIcon(quint32 folder);
