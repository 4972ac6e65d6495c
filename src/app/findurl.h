#pragma once

#include "browser/quickfindquery.h"
#include "online/services/placeservices.h"
#include "search/query/findquery.h"

#include <variant>

// Searches that other programs and web pages start with a link such as
// "tavrolind://find/KIND/&word=value&...". Upper and lower case don't matter, and unknown words are ignored.

struct QuickFindRequest {
    QString text;
    QuickFindKind kind = QuickFindKind::Everything;
};

// Photos near a city whose position must be looked up first.
struct CityRequest {
    QString city;
    ExifPosition fallback; // used if the place service doesn't answer
    quint32 metres = 0;
};

using FindRequest = std::variant<std::monostate, findQueryRecord, QuickFindRequest, CityRequest>;

FindRequest parseFindUrl(const QString &url); // monostate if the link asks for nothing
FindRequest findNear(const ExifPosition &position, quint32 metres);
