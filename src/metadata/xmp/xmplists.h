#pragma once

#include "metadata/xmp/xmpmeta.h"

#include <vector>

// Read lists that programs store in different places in XMP, without duplicates. Readers need only as much as
// a catalog's record can store, but an edit must start with the whole list.
enum class XmpListSize { OfRecord, Whole };
QStringList xmpGetPersonsList(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetCustomFieldsList(const XmpMeta &meta); // name=value
// Levels are separated by "|". Entries that digiKam adds for its keywords are left out.
QStringList xmpGetCatalogSetList(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetKeywords(const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord);
QStringList xmpGetHierarchicalKeywords(
    const XmpMeta &meta, XmpListSize size = XmpListSize::OfRecord); // levels separated by "|"

// A list where another program stores a copy of the keywords, in that program's format.
struct XmpKeywordCopy {
    const char *schema = nullptr;
    const char *name = nullptr;
    QChar levelMark = {};
    QStringList paths = {}; // levels separated by "|"
    QStringList others = {}; // entries that aren't keywords

    QStringList entriesFor(const QStringList &paths) const;
};
std::vector<XmpKeywordCopy> xmpKeywordCopies(const XmpMeta &meta); // empty ones, too

// Adds a set. A longer path replaces the shorter one that it begins with.
void xmpAddCatalogSet(QStringList &sets, const QString &set);
