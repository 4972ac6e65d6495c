#pragma once

#include "metadata/xmp/xmpmeta.h"

// Lists that programs keep in different places of their XMP, without repeated entries. None is longer than a
// record of the catalogue can hold.
QStringList xmpGetPersonsList(const XmpMeta &meta);
QStringList xmpGetCustomFieldsList(const XmpMeta &meta); // name=value
QStringList xmpGetCatalogSetList(const XmpMeta &meta); // levels separated by "|"
QStringList xmpGetKeywords(const XmpMeta &meta);
QStringList xmpGetHierarchicalKeywords(const XmpMeta &meta); // levels separated by "|"

// A deeper path takes the place of the one it begins with.
void xmpAddCatalogSet(QStringList &sets, const QString &set);
