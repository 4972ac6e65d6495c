#pragma once

#include "core/text/textid.h"
#include "inspector/sections/inspectorfields.h"
#include "search/query/findquery.h"

#include <span>

// The searches in the menu of a field's title.

// The search engine understands these before the text of an IPTC condition: "##" is empty, "@@" isn't empty,
// "==" is, "!=" is not. The query has no conditions if the field can't be searched.
findQueryRecord buildQueryForTag(VXInspectorFieldTag tag, const QString &searchString);
bool canBeSearched(VXInspectorFieldTag tag);

struct ValueFind {
    VXInspectorFieldTag tag;
    TextID title;
    // The value as it appears in the menu; null shows `text`.
    QString (*named)(const VextalItem &item, const QString &text);
    void (*addRow)(findQueryRecord &query, const VextalItem &item, const QString &text);
};
std::span<const ValueFind> valueFinds();

findQueryRecord queryInAllCatalogs();
findQueryRecord queryForText(quint16 kind, quint16 comparison, const QString &text);
findQueryRecord queryForAnnotation(const QString &name, quint16 comparison, const QString &text);
