#pragma once

#include "core/text/textid.h"
#include "search/windows/queryinputs.h"

#include <span>

// What people can ask for in the find editor: one table of fields and of how each is compared. Field,
// comparison and value read as a sentence. An entry without a title is a line between the others.

struct QueryComparison {
    quint16 code = 0; // of the field's kind (findcodes.h)
    TextID title = {};
    QueryInputMaker input = nullptr;
    TextID unit = {}; // none: it has no unit, or several
};

struct QueryField {
    quint16 kind = 0; // FindKind
    TextID title = {};
    std::span<const QueryComparison> comparisons = {};
};

std::span<const QueryField> queryFields();
const QueryField *queryField(quint16 kind); // null when it is not offered
const QueryComparison *queryComparison(quint16 kind, quint16 comparison);

// Stored searches can have conditions that are not offered, such as being near a place.
QString describeUnlistedRow(const findQueryRow &row);
