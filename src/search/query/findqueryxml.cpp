/*
 * Writes a search as tagged text and reads it back. Writing goes from findQueryAsXMLString to
 * appendRow, which gets each value as text according to its value class. Reading goes from
 * findNewQueryFromXMLString to readRow, which turns names into numbers and then lets the value
 * class choose how to parse the value. Both directions share the same formats for dates, ratios
 * and coordinates, so a change to one needs the same change in the other. Catalogs are stored by
 * UUID instead of by their number in the database, and UUIDs that this database doesn't know are
 * carried along.
 */
#include "search/query/findqueryxml.h"

#include "catalog/library/cataloglookups.h"
#include "core/base/format.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "search/query/findvocabulary.h"

#include <QUrl>
#include <QUuid>

static const QString dateFormat = "yyyy-MM-d HH:mm:ss"; // days without a leading zero, as in stored searches
static const QString beforeDistance = " @ ";
static const QString encoded = "encoded-"; // comes before the tag of a percent-encoded text

static QString coordinateText(const findQueryRow &row)
{
    // The 'f' format avoids exponents for small numbers. A latitude of 0.5, a longitude of 0.25
    // and a distance of 1000 become "0.500000 0.250000 @ 1000", which readCoordinate takes apart
    // again.
    const auto degrees = [](double value) { return QString::number(value, 'f', 6); };
    return degrees(row.latitude) + ' ' + degrees(row.longitude) + beforeDistance
        + QString::number(quint64(row.number));
}

QString findQueryGetValueString(const findQueryRecord &query, size_t index)
{
    if (index >= query.rows.size())
        return {};
    const findQueryRow &row = query.rows[index];
    switch (row.valueClass) {
    case FindValue::String:
        return row.value;
    case FindValue::Date:
        // Minutes have no seconds. The exact date is stored as the second value, and readDate
        // tries that one first.
        return QString::number(row.catalogMinutes);
    case FindValue::Number:
    case FindValue::LabelList:
        return QString::number(quint64(row.number));
    case FindValue::Rational:
        // 1 and 250 become "1,250". The comma is a separator here, not part of a number.
        return formatText("%i,%i", {row.ratioNumerator, row.ratioDenominator});
    case FindValue::Coordinate:
        return coordinateText(row);
    case FindValue::KindList:
        return findQueryGetStringFromFindKind(qint16(row.number));
    default:
        return {};
    }
}

QString findQueryGetSecondValueString(const findQueryRecord &query, size_t index)
{
    if (index >= query.rows.size())
        return {};
    const findQueryRow &row = query.rows[index];
    if (row.valueClass != FindValue::Date)
        return row.value2;
    const QDateTime date = convTMLongDateTimeToNSDate(row.packedDate);
    // A null result makes appendRow leave out the second value, so that reading falls back to the
    // minutes.
    return date.isValid() ? date.toString(dateFormat) : QString();
}

void findQueryAppendCatalogsToQuery(
    QString &text, const std::vector<quint32> &catalogs, const QStringList &missing)
{
    // Comparing the length at the end shows whether any tag was written, be it for a known or a
    // missing catalog.
    const qsizetype before = text.size();
    for (quint32 id : catalogs) {
        const QString uuid = dbGetCatalogUUID(id);
        if (!uuid.isNull())
            PMRStringAppendXMLTag(text, uuid, "catID");
    }
    for (const QString &uuid : missing)
        PMRStringAppendXMLTag(text, uuid, "catID");
    if (!catalogs.empty() && text.size() == before) // an empty list would mean what people have selected
        PMRStringAppendXMLTag(text, QUuid().toString(QUuid::WithoutBraces), "catID");
}

// If a text contains a closing tag, it must be encoded.
static void appendValue(QString &text, const QString &value, const QString &tag)
{
    // Any closing tag counts, not just the value's own. "a</b" is stored as "a%3C%2Fb" in an
    // encoded tag, while "a<b" stays as it is.
    if (value.contains("</"))
        PMRStringAppendXMLTag(text, QUrl::toPercentEncoding(value), encoded + tag);
    else
        PMRStringAppendXMLTag(text, value, tag);
}

static void appendRow(QString &text, const findQueryRecord &query, size_t index)
{
    const findQueryRow &row = query.rows[index];
    text += "<row>\n";
    PMRStringAppendXMLTag(text, findQueryGetStringFromKind(row.kind), "kind");
    PMRStringAppendXMLTag(text, findQueryGetStringFromComparison(row.kind, row.comparison), "operator");
    PMRStringAppendXMLTag(text, findQueryGetStringFromValueClass(row.valueClass), "valueClass");
    appendValue(text, findQueryGetValueString(query, index), "value");
    const QString second = findQueryGetSecondValueString(query, index);
    // An empty second text is written, a null one is not. The difference matters for conditions
    // such as OneDoesntContain, which mean something else without a second text.
    if (!second.isNull())
        appendValue(text, second, "value2");
    text += "</row>\n";
}

QString findQueryAsXMLString(const findQueryRecord &query)
{
    QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<VextalQuery>\n";
    // The reader handles no more rows than this number says, so it has to match the rows written
    // below.
    PMRStringAppendXMLTagUInt64(text, query.rows.size(), "numParams");
    PMRStringAppendXMLTagUInt64(text, query.searchSpotlight, "searchSpotlight");
    PMRStringAppendXMLTagUInt64(text, query.append, "append");
    PMRStringAppendXMLTagUInt64(text, query.isAND, "isAND");
    PMRStringAppendXMLTag(text, findQueryGetSourceSeletionAsString(query.source), "source");
    // Other sources have no use for the list, and findAddCatIDListToQuery would refuse it when the
    // search is read.
    if (query.source == FindSource::CurrentSelection) {
        text += "<catIDList>\n";
        findQueryAppendCatalogsToQuery(text, query.catIDList, query.missingCatalogs);
        text += "</catIDList>\n";
    }
    for (size_t i = 0; i < query.rows.size(); ++i)
        appendRow(text, query, i);
    return text + "</VextalQuery>\n";
}

std::vector<quint32> findQueryGetCatIDsFromString(const QString &catIDList, QStringList *missing)
{
    std::vector<quint32> catalogs;
    PMRStringSimpleXMLParserForEachItem(catIDList, "catID", [&](const QString &uuid) {
        catalogs.push_back(dbGetCatIDFromUUID(uuid));
        if (missing && catalogs.back() == noID)
            missing->append(uuid);
    });
    // The erasing has to run first, since the second test looks at what is left. One known and one
    // unknown UUID give one catalog, two unknown ones give a single noID, and a text without any
    // catID gives an empty list.
    if (std::erase(catalogs, noID) > 0 && catalogs.empty())
        catalogs.push_back(noID); // all are gone, which is different from an empty list
    return catalogs;
}

// These read a condition's values from text. They return false if the text has the wrong format.
static bool readDate(const QString &value, const QString &second, findQueryRow *row)
{
    QDateTime date = QDateTime::fromString(second, dateFormat);
    // This keeps the clock time and just declares it to be UTC. Without it, the text would count
    // as local time, and the date would shift by the time zone.
    date.setTimeSpec(Qt::UTC);
    // The second value is absent or unreadable, so the minutes have to do.
    if (!date.isValid())
        date = convTMTimeToNSDate(TMTime(PMRStringGetLongLongValue(value)));
    row->catalogMinutes = convCFDateRefToTamblorTime(date);
    row->packedDate = convNSDateToTMLongDateTime(date);
    return true;
}

static bool readRational(const QString &value, findQueryRow *row)
{
    const qsizetype comma = value.indexOf(',');
    // In "1,250" the comma is at 1, which gives 1 and 250. Without a comma the position is -1;
    // qMax keeps first() within its range, and the result is false, so the condition is dropped.
    row->ratioNumerator = quint16(PMRStringGetIntValue(value.first(qMax<qsizetype>(0, comma))));
    row->ratioDenominator = quint16(PMRStringGetIntValue(value.sliced(comma + 1)));
    return comma >= 0;
}

static bool readCoordinate(const QString &value, findQueryRow *row)
{
    const qsizetype blank = value.indexOf(' ');
    if (blank < 0)
        return false;
    row->latitude = PMRStringGetDoubleValue(value.first(blank));
    const qsizetype end = value.indexOf(beforeDistance);
    if (end >= 0) {
        // This part still begins with the blank that follows the latitude. In "0.500000 0.250000 @
        // 1000" the blank is at 8 and the separator at 17, so the longitude is taken from 9
        // characters and the distance starts at 20.
        row->longitude = PMRStringGetDoubleValue(value.sliced(blank, qMax<qsizetype>(0, end - blank)));
        row->number = PMRStringGetLongLongValue(value.sliced(end + beforeDistance.size()));
    }
    return true;
}

static bool readValue(const QString &value, const QString &second, findQueryRow *row)
{
    switch (row->valueClass) {
    case FindValue::String:
        row->value = value;
        row->value2 = second;
        // A missing value drops the condition, but an empty text is kept.
        return !value.isNull();
    case FindValue::KindList:
        row->number = findQueryGetFindKindFromString(value);
        return true;
    case FindValue::LabelList:
        // From here on a label is treated like a kind of file. Label number 5 is written as
        // "movie" when the search is stored again, and that name reads back as 5.
        row->valueClass = FindValue::KindList;
        row->number = PMRStringGetIntValue(value);
        return true;
    case FindValue::Date:
        return readDate(value, second, row);
    case FindValue::Number:
        row->number = PMRStringGetLongLongValue(value);
        return true;
    case FindValue::Rational:
        return readRational(value, row);
    case FindValue::Coordinate:
        return readCoordinate(value, row);
    // An unknown class name was turned into 0, which ends up here, so the condition is left out.
    default:
        return false;
    }
}

// Callers depend on a null result to tell an absent tag from an empty one.
static QString content(const QString &text, const QString &tag)
{
    return PMRStringSimpleXMLParserFindNthData(text, tag, 1);
}

static QString valueIn(const QString &row, const QString &tag)
{
    const QString value = content(row, encoded + tag);
    // Percent-encoded text consists of ASCII characters, so converting it to Latin-1 loses
    // nothing.
    return value.isNull() ? content(row, tag) : QUrl::fromPercentEncoding(value.toLatin1());
}

static void readRow(const QString &text, findQueryRecord *query)
{
    const auto part = [&](const char *tag) { return content(text, tag); };
    findQueryRow row;
    row.kind = findQueryGetKindFromString(part("kind"));
    // The kind must be known by now, because the same name can stand for different numbers in
    // different kinds.
    row.comparison = findQueryGetComparisonFromString(row.kind, part("operator"));
    row.valueClass = findQueryGetValueClassFromString(part("valueClass"));
    if (readValue(valueIn(text, "value"), valueIn(text, "value2"), &row)
        && query->rows.size() < findQueryRecord::mostRows)
        query->rows.push_back(row);
}

std::optional<findQueryRecord> findNewQueryFromXMLString(const QString &xml)
{
    const QString text = content(xml, "VextalQuery");
    if (text.isNull())
        return {};
    const auto part = [&](const char *tag) { return content(text, tag); };
    const auto number = [&](const char *tag) { return PMRStringGetIntValue(part(tag)); };
    findQueryRecord query = findPrepareFindQuery(findQueryGetSelectionFromString(part("source")),
        number("searchSpotlight") != 0, number("append") != 0, number("isAND") != 0);
    // The result can be ignored: if the source is not CurrentSelection, the list is refused and
    // catIDList stays empty.
    findAddCatIDListToQuery(query, findQueryGetCatIDsFromString(part("catIDList"), &query.missingCatalogs));
    int rowsLeft = number("numParams");
    PMRStringSimpleXMLParserForEachItem(text, "row", [&](const QString &row) {
        // This counts the rows seen, not those kept, so a row that can't be read uses up one of
        // them as well.
        if (rowsLeft-- > 0)
            readRow(row, &query);
    });
    return query;
}
