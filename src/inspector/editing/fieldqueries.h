#pragma once

#include "core/text/textid.h"
#include "inspector/sections/inspectorfields.h"
#include "search/query/findquery.h"

#include <span>

// The searches that the title of a field offers for its value.

// The find engine understands these before the text of an IPTC row: "##" empty, "@@" not empty, "==" is,
// "!=" is not. Without a row for fields that cannot be searched.
findQueryRecord buildQueryForTag(VXInspectorFieldTag tag, const QString &searchString);
bool canBeSearched(VXInspectorFieldTag tag);

struct ValueFind {
    VXInspectorFieldTag tag;
    TextID title;
    QString (*named)(const VextalItem &item, const QString &text); // in the title; null: `text`
    void (*addRow)(findQueryRecord &query, const VextalItem &item, const QString &text);
};
std::span<const ValueFind> valueFinds();

findQueryRecord queryInAllCatalogs();
findQueryRecord queryForText(quint16 kind, quint16 comparison, const QString &text);
findQueryRecord queryForAnnotation(const QString &name, quint16 comparison, const QString &text);
