/*
 * Builds the record that describes a search, one condition at a time, and reads the conditions
 * back by position. findPrepareFindQuery comes first, because the source it sets decides whether a
 * list of catalogs is accepted later. The functions that add a condition fill in a row and hand it
 * to addRow, which enforces the limit. Each of them also sets the value class, and the reading
 * functions rely on it to know which fields of the row hold the value. Nothing here checks that a
 * comparison or value class suits the kind, so callers must pass matching numbers.
 */
#include "search/query/findquery.h"

#include "core/base/format.h"
#include "core/base/results.h"

findQueryRecord findPrepareFindQuery(qint16 source, bool searchSpotlight, bool append, bool isAND)
{
    return {.source = source, .searchSpotlight = searchSpotlight, .append = append, .isAND = isAND};
}

findQueryRecord findDefaultQuery()
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    findAddKindParamToQuery(query, FindKind::Kind, FindChoice::Is, FindFileKind::Photo);
    // The text is empty but not null. A null QString would be refused, and the search would start
    // with just one condition.
    findAddStringParamToQuery(query, FindKind::AnyText, FindText::Contains, "");
    return query;
}

int findAddCatIDListToQuery(findQueryRecord &query, const std::vector<quint32> &catalogs)
{
    if (query.source != FindSource::CurrentSelection)
        return -1;
    // This replaces an earlier list instead of extending it.
    query.catIDList = catalogs;
    return 0;
}

static int addRow(findQueryRecord &query, findQueryRow &&row)
{
    // The check comes before the row is added: with 15 rows the 16th is still accepted, and with
    // 16 the query stays unchanged.
    if (query.rows.size() >= findQueryRecord::mostRows)
        return Result::QueryFull;
    query.rows.push_back(std::move(row));
    return 0;
}

int findAddStringParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, const QString &text)
{
    // An empty text is a valid value, a null one is not. In a full query, a null text is reported
    // as NoQueryText, because this check comes first.
    if (text.isNull())
        return Result::NoQueryText;
    return addRow(
        query, {.kind = kind, .comparison = comparison, .valueClass = FindValue::String, .value = text});
}

int findAddTwoStringParamToQuery(
    findQueryRecord &query, quint16 kind, quint16 comparison, const QString &text, const QString &text2)
{
    if (text.isNull())
        return Result::NoQueryText;
    // For a condition without a second text, use findAddStringParamToQuery, which leaves value2
    // null. The stored form then has no second value.
    if (text2.isNull())
        return Result::NoSecondQueryText;
    return addRow(query,
        {.kind = kind,
            .comparison = comparison,
            .valueClass = FindValue::String,
            .value = text,
            .value2 = text2});
}

int findAddDateParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, const QDateTime &date)
{
    // The same date is kept in two forms. Readers prefer packedDate, which has the seconds, and
    // fall back to catalogMinutes.
    return addRow(query,
        {.kind = kind,
            .comparison = comparison,
            .valueClass = FindValue::Date,
            .catalogMinutes = convCFDateRefToTamblorTime(date),
            .packedDate = convNSDateToTMLongDateTime(date)});
}

int findAddIntegerParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, qint64 value)
{
    return addRow(
        query, {.kind = kind, .comparison = comparison, .valueClass = FindValue::Number, .number = value});
}

int findAddKindParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, qint16 fileKind)
{
    // The class KindList makes the stored search contain a name such as "photo" instead of the
    // number 3.
    return addRow(query,
        {.kind = kind, .comparison = comparison, .valueClass = FindValue::KindList, .number = fileKind});
}

int findAddRationalParamToQuery(
    findQueryRecord &query, quint16 kind, quint16 comparison, quint16 numerator, quint16 denominator)
{
    // Numerator and denominator stay separate and are not reduced, so 1/250 is kept exactly. A
    // denominator of 0 is stored too, and rationalOf handles it.
    return addRow(query,
        {.kind = kind,
            .comparison = comparison,
            .valueClass = FindValue::Rational,
            .ratioNumerator = numerator,
            .ratioDenominator = denominator});
}

int findAddGPSParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, quint32 distanceMetres,
    double latitude, double longitude)
{
    // The distance goes into `number`, and the second corner stays 0.
    return addRow(query,
        {.kind = kind,
            .comparison = comparison,
            .valueClass = FindValue::Coordinate,
            .number = distanceMetres,
            .latitude = latitude,
            .longitude = longitude});
}

int findAddGPSAreaParamToQuery(findQueryRecord &query, quint16 kind, quint16 comparison, double latitude1,
    double longitude1, double latitude2, double longitude2)
{
    return addRow(query,
        {.kind = kind,
            .comparison = comparison,
            .valueClass = FindValue::Coordinate,
            .latitude = latitude1,
            .longitude = longitude1,
            .latitude2 = latitude2,
            .longitude2 = longitude2});
}

int findNumParams(const findQueryRecord &query)
{
    return int(query.rows.size());
}

quint16 findTypeOfParam(const findQueryRecord &query, size_t row)
{
    // 0 is also FindKind::AnyText, so compare the row with findNumParams to detect the end.
    return row < query.rows.size() ? query.rows[row].kind : 0;
}

quint16 findComparisonOfParam(const findQueryRecord &query, size_t row)
{
    return row < query.rows.size() ? query.rows[row].comparison : 0;
}

static QVariant dateOf(const findQueryRow &row)
{
    const QDateTime exact = convTMLongDateTimeToNSDate(row.packedDate);
    return exact.isValid() ? exact : convTMTimeToNSDate(row.catalogMinutes);
}

static QVariant rationalOf(const findQueryRow &row)
{
    // This check also protects the division below from a denominator of 0.
    if (row.kind != FindKind::Exif || row.ratioDenominator == 0)
        return {};
    // The range test needs the three FStop numbers (34 to 36) to stay consecutive, and likewise
    // the three for exposure. 28 and 10 give "2.8", while an exposure of 1 and 250 keeps both
    // parts.
    if (row.comparison >= FindExif::FStopIs && row.comparison <= FindExif::FStopMore)
        return QString::number(double(row.ratioNumerator) / row.ratioDenominator, 'f', 1);
    if (row.comparison >= FindExif::ExposureIs && row.comparison <= FindExif::ExposureMore)
        return formatText("%i/%i", {row.ratioNumerator, row.ratioDenominator});
    return {};
}

QVariant findItemAsObject(const findQueryRecord &query, size_t index, QString *secondText)
{
    if (index >= query.rows.size())
        return {};
    const findQueryRow &row = query.rows[index];
    switch (row.valueClass) {
    case FindValue::String:
        // For other value classes, and for an index after the last row, the caller's variable
        // keeps what it had.
        if (secondText)
            *secondText = row.value2;
        return row.value;
    case FindValue::Date:
        return dateOf(row);
    case FindValue::Number:
    case FindValue::LabelList:
    case FindValue::KindList:
        return row.number;
    case FindValue::Rational:
        return rationalOf(row);
    default:
        return {};
    }
}
