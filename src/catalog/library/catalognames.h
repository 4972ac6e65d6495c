#pragma once

#include "catalog/storage/catalog.h"

#include <QString>

// Makes a name from people safe for every file system, and short enough to add a number and the extension,
// which includes the dot. Returns "untitled" if nothing is left.
QString safeFileName(const QString &name, const QString &extension = {});
QString catalogFileExtension(bool currentFormat); // including the dot

QString lsGetCatalogPathMayReturnAliasFile(quint32 id);
QString lsGetCatalogPath(quint32 id);
quint32 lsGetCatalogIDFromFilePath(const QString &path);
QString lsMakeFileNameFromName(const QString &name);
QString lsMakeFileName64FromName(const QString &name);

// Encodes a name or comment for the catalog. If a text doesn't fit into the MacRoman of an older catalog, all
// its texts are converted to UTF-8, even those of its items.
Result encodeForCatalog(Catalog &catalog, const QString &text, QByteArray *bytes);
