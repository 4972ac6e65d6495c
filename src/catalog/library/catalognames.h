#pragma once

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
