#pragma once

#include "core/text/textid.h"
#include "search/windows/queryinputs.h"

#include <span>

// What people can search for in the find editor: a table of fields and their comparisons. Field, comparison
// and value read like a sentence. An entry without a title is a separator.

struct QueryComparison {
    quint16 code = 0; // depends on the field's kind (findcodes.h)
    TextID title = {};
    QueryInputMaker input = nullptr;
    TextID unit = {}; // none: it has no unit, or a choice of several
};

struct QueryField {
    quint16 kind = 0; // FindKind
    TextID title = {};
    std::span<const QueryComparison> comparisons = {};
};

std::span<const QueryField> queryFields();
const QueryField *queryField(quint16 kind); // null if the editor doesn't offer it
const QueryComparison *queryComparison(quint16 kind, quint16 comparison);

// Describes a condition that the editor doesn't offer, such as being near a location. Stored searches can
// have them.
QString describeUnlistedRow(const findQueryRow &row);
