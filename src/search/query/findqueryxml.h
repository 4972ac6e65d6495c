#pragma once

#include "search/query/findquery.h"

#include <optional>

// A search as a small text, the way smart folders, preferences and scripts hold it. It looks like XML, but
// most texts stand in it as they are, so only this reader understands every search.
QString findQueryAsXMLString(const findQueryRecord &query);
// Empty without a VextalQuery element. Conditions that cannot be read are left out.
std::optional<findQueryRecord> findNewQueryFromXMLString(const QString &text);

// The values of a row as they stand there; null when there is none.
QString findQueryGetValueString(const findQueryRecord &query, size_t row);
QString findQueryGetSecondValueString(const findQueryRecord &query, size_t row);

void findQueryAppendCatalogsToQuery(
    QString &text, const std::vector<quint32> &catalogs, const QStringList &missing = {});
// Those that exist; the UUIDs of the others join `missing`.
std::vector<quint32> findQueryGetCatIDsFromString(const QString &catIDList, QStringList *missing = nullptr);
