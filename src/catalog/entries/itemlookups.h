#pragma once

#include "catalog/library/cataloglookups.h"

// Find items by their shown names or their names on disk; noID if there is none. Case matters only in UTF-8
// catalogs, not in older ones.
quint32 dbFindItemInFolder(quint32 catalog, quint32 folder, const QString &name);
// The path must be inside the cataloged folder or volume.
quint32 dbFindCatItemByFinderPath(quint32 catalog, const QString &path);

enum class FileClass { Media = 0, All = 1, Photos = 2, Songs = 3, Movies = 4, WithBlocks = 5 };
// Returns the files of this class at any depth below a folder. Folder 0 is the whole catalog.
std::vector<quint32> AllItemsToList(quint32 catalog, quint32 folder, FileClass fileClass);

// Visit every field of every item, sorted by item ID. If the visitor returns false, the rest of that catalog
// is skipped. The visitor may edit the catalog, because it sees the catalog as it was at the start.
class CatalogSnapshot;
using FieldVisitor = std::function<bool(const CatalogSnapshot &catalog, const flexRecord &field)>;
int dbWalkThroughAllCatNamesOfOneCat(quint32 catalog, const FieldVisitor &visitor);
void dbWalkThroughAllCatNames(const FieldVisitor &visitor);
void dbWalkThroughCatNamesInCatalogs(const std::vector<quint32> &catalogs, const FieldVisitor &visitor);
