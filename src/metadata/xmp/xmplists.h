#pragma once

#include "metadata/xmp/xmpmeta.h"

// Lists that programs keep in different places of their XMP, without repeated entries. Readers want no more
// than a record of the catalogue can hold; an edit must begin with the whole list.
enum class XmpListSize { OfRecord, Whole };
QStringList xmpGetPersonsList(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetCustomFieldsList(const XmpMeta &meta); // name=value
QStringList xmpGetCatalogSetList(
    const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord); // levels separated by "|"
QStringList xmpGetKeywords(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetHierarchicalKeywords(
    const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord); // levels separated by "|"

// A deeper path takes the place of the one it begins with.
void xmpAddCatalogSet(QStringList &sets, const QString &set);
