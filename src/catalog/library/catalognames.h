#pragma once

#include "catalog/storage/catalog.h"

#include <QString>

// A name that people gave, made safe for every file system and so short that a number and the extension
// (with its point) still fit behind it. "untitled" when nothing is left of it.
QString safeFileName(const QString &name, const QString &extension = {});
QString catalogFileExtension(bool currentFormat); // with its point

QString lsGetCatalogPathMayReturnAliasFile(quint32 id);
QString lsGetCatalogPath(quint32 id);
quint32 lsGetCatalogIDFromFilePath(const QString &path);
QString lsMakeFileNameFromName(const QString &name);
QString lsMakeFileName64FromName(const QString &name);

// A text as the catalog keeps its name and comment. A letter that MacRoman lacks has all texts of an older
// catalog converted to UTF-8, also those of its items.
Result encodeForCatalog(Catalog &catalog, const QString &text, QByteArray *bytes);
