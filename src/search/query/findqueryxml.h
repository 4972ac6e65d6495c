#pragma once

#include "search/query/findquery.h"

#include <optional>

// Converts a search to the text that smart folders, preferences and scripts store. It looks like XML, but
// most texts in it are not escaped, so use only this reader for it.
QString findQueryAsXMLString(const findQueryRecord &query);
// Empty if there is no VextalQuery element. Conditions that can't be read are left out.
std::optional<findQueryRecord> findNewQueryFromXMLString(const QString &text);

// The values of a condition as they appear in that text. Null if there is none.
QString findQueryGetValueString(const findQueryRecord &query, size_t row);
QString findQueryGetSecondValueString(const findQueryRecord &query, size_t row);

void findQueryAppendCatalogsToQuery(
    QString &text, const std::vector<quint32> &catalogs, const QStringList &missing = {});
// Returns catalogs that exist, and adds the UUIDs of all others to `missing`.
std::vector<quint32> findQueryGetCatIDsFromString(const QString &catIDList, QStringList *missing = nullptr);
