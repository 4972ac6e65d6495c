#pragma once

#include "catalog/library/cataloglookups.h"

// Finding items; noID means none. Shown names and names on disk both count: exactly in a UTF-8 catalog, in
// an older one without regard to case.
quint32 dbFindItemInFolder(quint32 catalog, quint32 folder, const QString &name);
quint32 dbFindCatItemByFinderPath(quint32 catalog, const QString &path); // below the catalog's top

enum class FileClass { Media = 0, All = 1, Photos = 2, Songs = 3, Movies = 4, WithBlocks = 5 };
// The files of a class at any depth below a folder (0: in the whole catalog).
std::vector<quint32> AllItemsToList(quint32 catalog, quint32 folder, FileClass fileClass);

// Every field of every item, in the order of item IDs, until the visitor answers false; then the next
// catalog follows. A walk sees the catalog as it was when it began, so the visitor may edit it.
class CatalogSnapshot;
using FieldVisitor = std::function<bool(const CatalogSnapshot &catalog, const flexRecord &field)>;
int dbWalkThroughAllCatNamesOfOneCat(quint32 catalog, const FieldVisitor &visitor);
void dbWalkThroughAllCatNames(const FieldVisitor &visitor);
void dbWalkThroughCatNamesInCatalogs(const std::vector<quint32> &catalogs, const FieldVisitor &visitor);
