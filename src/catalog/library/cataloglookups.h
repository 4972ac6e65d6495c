#pragma once

#include "catalog/storage/catalog.h"

#include <QString>
#include <vector>

// Finding catalogs. The first one in the order of the list is the answer; 0xFFFFFFFF means none, unless
// another value is stated.
constexpr quint32 noID = 0xFFFFFFFF;

void dbCountCatsAndFolders(quint32 *catalogs, quint32 *folders);
int dbGetCatIDFromCatIndex(quint32 index, quint32 *id);
quint32 dbGetCatalogIDFromName(const QString &name); // without regard to case
QString dbPathForCatalogFileName(const QString &fileName, quint32 *folder); // the same; null when none
QString dbGetCatalogUUID(quint32 id); // made when it is missing; null when the catalog cannot keep one
quint32 dbGetCatIDFromUUID(const QString &uuid);
quint32 dbGetCatalogForCloudID(const QString &cloudID, quint32 field); // 0 when none
// An audio CD with the same ID on its disc, barcode or release. 0 and null texts match nothing.
int dbFindDuplicateAudioCD(quint32 discID, const QString &barcode, const QString &release, quint32 *id);
std::vector<quint32> dbGetAllCatalogsInCatFolder(quint32 folder);
quint64 dbGetCatalogFileNodeNumber(quint32 id);
quint32 dbFindCatalogByFileNodeNumber(quint64 node); // 0 when none

// Running cataloging processes, counted from any thread. While one runs, the database folder stays.
void CatalogingProcess(bool begins);
int catalogingProcessCount();
