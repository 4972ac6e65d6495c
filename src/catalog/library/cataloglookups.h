#pragma once

#include "catalog/storage/catalog.h"

#include <QString>
#include <vector>

// Finding catalogs. If there are several, these return the first one in the list. 0xFFFFFFFF means none,
// unless noted otherwise.
constexpr quint32 noID = 0xFFFFFFFF;

void dbCountCatsAndFolders(quint32 *catalogs, quint32 *folders);
int dbGetCatIDFromCatIndex(quint32 index, quint32 *id);
std::vector<quint32> catalogsCalled(const QString &name); // ignores case
quint32 dbGetCatalogIDFromName(const QString &name); // the first of them
// Ignores case; null if there is none.
QString dbPathForCatalogFileName(const QString &fileName, quint32 *folder);
QString dbGetCatalogUUID(quint32 id); // creates one if necessary; null if the catalog can't store it
// If the database has several versions of the catalog, the name of this one's file without its suffix;
// otherwise null. People keep backups there, and if two computers change a catalog at once, a sync program
// keeps both.
QString fileNameOfVersion(quint32 id);
// Returns the original rather than such a copy. That's the one whose file is named after the catalog, or else
// the one with the shortest path.
quint32 dbGetCatIDFromUUID(const QString &uuid);
// Whether this is certain, because no other one is named after the catalog.
bool isCertainlyOriginal(quint32 id);
quint32 dbGetCatalogForCloudID(const QString &cloudID, quint32 field); // 0 if there is none
// Finds an audio CD with the same disc ID, barcode or release. 0 and null match nothing.
int dbFindDuplicateAudioCD(quint32 discID, const QString &barcode, const QString &release, quint32 *id);
std::vector<quint32> dbGetAllCatalogsInCatFolder(quint32 folder);
quint64 dbGetCatalogFileNodeNumber(quint32 id);
quint32 dbFindCatalogByFileNodeNumber(quint64 node); // 0 if there is none

// Counts running cataloging processes, from any thread. While there are any, the database folder can't be
// changed.
void CatalogingProcess(bool begins);
int catalogingProcessCount();
