#pragma once

#include "browser/quickfindquery.h"
#include "online/services/placeservices.h"
#include "search/query/findquery.h"

#include <variant>

// What other programs and web pages ask for with "tavrolind://find/KIND/&word=value&...". The grammar
// forgives: words count whatever their case, and what is unknown is passed over.

struct QuickFindRequest {
    QString text;
    QuickFindKind kind = QuickFindKind::Everything;
};

// Photos near a place that is still to be looked up.
struct CityRequest {
    QString city;
    ExifPosition fallback; // counts when the place service does not answer
    quint32 metres = 0;
};

using FindRequest = std::variant<std::monostate, findQueryRecord, QuickFindRequest, CityRequest>;

FindRequest parseFindUrl(const QString &url); // monostate: it asks for nothing
FindRequest findNear(const ExifPosition &position, quint32 metres);
