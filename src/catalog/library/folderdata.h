#pragma once

#include "core/base/results.h"

#include <QImage>
#include <QString>
#include <vector>

// What a catalog folder answers, and its own values. 0 is the database folder; searches answer 0xFFFFFFFF
// when nothing is found. Of a volume with several catalogs, size and free space count once.
struct CatFolderStatistics {
    quint32 catalogs = 0; // here and in all folders below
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
int dbGetCatFolderStatistics(quint32 folder, CatFolderStatistics *statistics); // adds to what is there
CatFolderStatistics statisticsOfCatalogs(const std::vector<quint32> &catalogs);

namespace FolderString {
enum Code : int { Name = 1, LabelName, Comment, Catalogs, Created, Modified };
}
namespace FolderNumber {
enum Code : int { Created = 3, Modified, Items, FreeSpace }; // dates are classic seconds
}
QString dbGetCatalogFolderString(quint32 folder, FolderString::Code selector);
quint64 dbGetCatFolderIntegerData(quint32 folder, FolderNumber::Code selector);
int dbGetCatFolderLabel(quint32 folder);
bool dbGetCatFolderLocked(quint32 folder);
QImage dbGetCatFolderIcon(quint32 folder); // null when it has none

std::vector<quint32> dbGetAllCatFoldersInFolder(quint32 folder);
quint32 dbGetCatFolderIDFromName(quint32 parent, const QString &name);
quint32 dbFindCatFolderByName(const QString &name);
quint32 dbFindCatFolderFromFullPath(const QString &path);
quint32 dbCountCatsInFolder(quint32 folder); // at every depth
quint32 dbCountFoldersInFolder(quint32 folder); // at every depth
// Catalogs and folders directly inside; with mode 13 also those of its folders that are shown open.
int dbGetCatFolderAmount(quint32 folder, quint32 *count, int mode);

quint32 dbCreateCatFolder(quint32 parent, const QString &name);
Result dbSetCatFolderLabel(quint32 folder, int label);
Result dbSetCatalogFolderName(quint32 folder, const QString &name);
Result dbSetCatalogFolderComment(quint32 folder, const QString &comment);
Result dbSetCatalogFolderIcon(quint32 folder, const QImage &icon);
Result dbDeleteCatalogFolderIcon(quint32 folder);
