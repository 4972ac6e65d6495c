#pragma once

#include "core/values/dates.h"
#include "search/query/findcodes.h"

#include <QStringList>
#include <QVariant>
#include <vector>

// One condition of a search. `valueClass` says which of the values are used.
struct findQueryRow {
    quint16 kind = 0; // FindKind
    quint16 comparison = 0; // its meaning depends on the kind
    quint16 valueClass = 0; // FindValue

    QString value; // for some annotation conditions: the name of the field
    QString value2; // null: there is none
    qint64 number = 0; // also a kind of file, and meters around a coordinate
    TMTime catalogMinutes = 0; // a date without seconds
    TMLongDateTime packedDate = 0; // the same date with seconds
    quint16 ratioNumerator = 0;
    quint16 ratioDenominator = 0;
    double latitude = 0; // a location, or one corner of an area
    double longitude = 0;
    double latitude2 = 0; // the other corner
    double longitude2 = 0;
};

// A search: where to look, and up to 16 conditions. Running a search doesn't change it.
struct findQueryRecord {
    static constexpr size_t mostRows = 16;

    qint16 source = FindSource::All;
    bool searchSpotlight = false; // also searches files on mounted volumes
    bool append = false; // stored with the search, but not used
    bool isAND = false; // all conditions must match, not just any
    bool showProgress = false;
    std::vector<quint32> catIDList; // only for CurrentSelection; empty: what people have selected
    QStringList missingCatalogs; // UUIDs that this database lacks; kept for saving the search again
    std::vector<findQueryRow> rows;
};

// The search that people start with: photos that contain a text, which is still empty.
findQueryRecord findDefaultQuery();
findQueryRecord findPrepareFindQuery(qint16 source, bool searchSpotlight, bool append, bool isAND);
// Returns -1 unless the source is CurrentSelection.
int findAddCatIDListToQuery(findQueryRecord &query, const std::vector<quint32> &catalogs);

// Each of these adds a condition. They return -1 if there are already 16, -2 if the first text is null, and
// -3 if the second one is.
int findAddStringParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, const QString &text);
int findAddTwoStringParamToQuery(
    findQueryRecord &query, quint16 kind, quint16 comparison, const QString &text, const QString &text2);
int findAddDateParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, const QDateTime &date);
int findAddIntegerParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, qint64 value);
int findAddKindParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, qint16 fileKind);
int findAddRationalParamToQuery(
    findQueryRecord &query, quint16 kind, quint16 comparison, quint16 numerator, quint16 denominator);
int findAddGPSParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, quint32 distanceMetres,
    double latitude, double longitude);
int findAddGPSAreaParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, double latitude1,
    double longitude1, double latitude2, double longitude2);

int findNumParams(const findQueryRecord &query);
quint16 findTypeOfParam(const findQueryRecord &query, size_t row); // 0 after the last row
quint16 findComparisonOfParam(const findQueryRecord &query, size_t row);
// The value that an editor shows: a text, date or number. Invalid for coordinates.
QVariant findItemAsObject(const findQueryRecord &query, size_t row, QString *secondText = nullptr);
