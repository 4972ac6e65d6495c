#pragma once

#include "metadata/xmp/xmpmeta.h"

#include <vector>

// Lists that programs keep in different places of their XMP, without repeated entries. Readers want no more
// than a record of the catalogue can hold; an edit must begin with the whole list.
enum class XmpListSize { OfRecord, Whole };
QStringList xmpGetPersonsList(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetCustomFieldsList(const XmpMeta &meta); // name=value
// Levels separated by "|". Entries that digiKam puts there for its keywords are none.
QStringList xmpGetCatalogSetList(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetKeywords(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetHierarchicalKeywords(
    const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord); // levels separated by "|"

// A list in which another program repeats the keywords, by that program's rules.
struct XmpKeywordCopy {
    const char *schema = nullptr;
    const char *name = nullptr;
    QChar levelMark = {};
    QStringList paths = {}; // levels separated by "|"
    QStringList others = {}; // entries that aren't keywords

    QStringList entriesFor(const QStringList &paths) const;
};
std::vector<XmpKeywordCopy> xmpKeywordCopies(const XmpMeta &meta); // those that hold anything

// A deeper path takes the place of the one it begins with.
void xmpAddCatalogSet(QStringList &sets, const QString &set);
