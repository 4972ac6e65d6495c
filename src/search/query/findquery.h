#pragma once

#include "core/values/dates.h"
#include "search/query/findcodes.h"

#include <QStringList>
#include <QVariant>
#include <vector>

// One condition of a search. Which values count is told by the value class.
struct findQueryRow {
    quint16 kind = 0; // FindKind
    quint16 comparison = 0; // of the kind
    quint16 valueClass = 0; // FindValue

    QString value; // for some annotation rows: the name of the annotation
    QString value2; // null: there is none
    qint64 number = 0; // also a file kind, and metres around a coordinate
    TMTime catalogMinutes = 0; // a date, without its seconds
    TMLongDateTime packedDate = 0; // with them
    quint16 ratioNumerator = 0;
    quint16 ratioDenominator = 0;
    double latitude = 0; // a place, or a corner of an area
    double longitude = 0;
    double latitude2 = 0; // the other corner
    double longitude2 = 0;
};

// A search: where to look, and at most 16 conditions. A value; running it changes nothing in it.
struct findQueryRecord {
    static constexpr size_t mostRows = 16;

    qint16 source = FindSource::All;
    bool searchSpotlight = false; // files on mounted volumes as well
    bool append = false; // kept for those who store searches; nobody reads it
    bool isAND = false; // all conditions, else any of them
    bool showProgress = false;
    std::vector<quint32> catIDList; // what to search, with CurrentSelection only; empty: what is selected
    QStringList missingCatalogs; // the UUIDs of those that this library lacks, kept for storing it again
    std::vector<findQueryRow> rows;
};

// What people begin with: photos that contain a text they have still to type.
findQueryRecord findDefaultQuery();
findQueryRecord findPrepareFindQuery(qint16 source, bool searchSpotlight, bool append, bool isAND);
// -1 unless the source is CurrentSelection.
int findAddCatIDListToQuery(findQueryRecord &query, const std::vector<quint32> &catalogs);

// Each adds a row, or answers -1 when there are 16, -2 and -3 when the first or second text is null.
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
quint16 findTypeOfParam(const findQueryRecord &query, size_t row); // 0 behind the last row
quint16 findComparisonOfParam(const findQueryRecord &query, size_t row);
// What an editor shows of a row: a text, date or number; invalid for coordinates.
QVariant findItemAsObject(const findQueryRecord &query, size_t row, QString *secondText = nullptr);
