/*
 * Parses links with parseFindUrl and compares each result with a short text. The parser answers
 * with one of several request types, and meaning() flattens whichever it is into a string, so that
 * one table can cover quick searches, cities and full queries. A new kind of link needs a row in
 * the table, and a new request type also needs a branch in meaning().
 */
#include "app/findurl.h"

#include "search/query/findqueryxml.h"

#include <gtest/gtest.h>

// "kind comparison value" of every row, or whatever else the link asks for.
static std::string meaning(const QString &url)
{
    const FindRequest request = parseFindUrl(url);
    // The kind is printed as its number, so 13004 in the table is the quick search for media.
    if (const auto *quick = std::get_if<QuickFindRequest>(&request))
        return QString("quick %1 %2").arg(int(quick->kind)).arg(quick->text).toStdString();
    if (const auto *city = std::get_if<CityRequest>(&request))
        return QString("city %1 %2 %3")
            .arg(city->city)
            .arg(city->metres)
            .arg(city->fallback.latitude)
            .toStdString();
    const auto *query = std::get_if<findQueryRecord>(&request);
    // "nothing" means that the link gave no request. A query without rows is different and yields
    // an empty text, as for fstop=0.
    if (!query)
        return "nothing";
    QStringList rows;
    for (size_t i = 0; i < query->rows.size(); ++i) {
        const findQueryRow &row = query->rows[i];
        // Which field of a row holds its value depends on the value class. Dates are taken from
        // the query's second value string, and the branches below replace the text for ratios,
        // coordinates and numbers.
        QString value =
            row.valueClass == FindValue::Date ? findQueryGetSecondValueString(*query, i) : row.value;
        if (row.valueClass == FindValue::Rational)
            value = QString("%1/%2").arg(row.ratioNumerator).arg(row.ratioDenominator);
        else if (row.valueClass == FindValue::Coordinate)
            value = QString::asprintf("%lld m %.3f %.3f", row.number, row.latitude, row.longitude);
        else if (row.valueClass == FindValue::Number || row.valueClass == FindValue::KindList)
            value = QString::number(row.number);
        rows << QString("%1 %2 %3").arg(row.kind).arg(row.comparison).arg(value);
    }
    return rows.join("; ").toStdString();
}

TEST(FindUrl, LinksBecomeSearches)
{
    // Coordinates come out in radians: 48.1 degrees is 0.840, and latitude 1000 is held at 90
    // degrees, 1.571. Without a distance 5000 m apply. Exposure times become reduced fractions
    // (0.004 is 1/250), f-stops tenths (2.8 is 28/10), both with parts of at most 65535. A
    // comparison word shifts the middle number, as from 31 to 32 for "smaller". Given several
    // fields, one row results: iso wins over flash, album over artist. The second base64 name
    // contains a slash and a plus, which must not split or change it.
    const std::pair<const char *, const char *> cases[] = {
        {"any/&name=Z%C3%BCrich%26more", "0 0 Zürich&more"},
        {"ANY/ignored&DoesNotContain&NAME=x", "0 5 x"},
        {"any&name=x", "nothing"},
        {"quickfind/&name=a%20b&kind=media", "quick 13004 a b"},
        {"quickfind/&name=a&kind=other", "quick 13000 a"},
        {"b64quickfind/&name=QmFjaA==&KIND=AUDIO", "quick 13003 Bach"},
        {"b64quickfind/&name=w7/Dv+KCrA==", "quick 13000 ÿÿ€"},
        {"file/&is&name=report.pdf&size=3", "2 3 report.pdf"},
        {"file/&larger&size=1000", "18 2 1000"},
        {"folder/&name=Photos", "2 0 Photos; 1 0 0"},
        {"exif/&iso=200&flash=1", "12 10 200"},
        {"exif/&flash=0", "12 9 1"},
        {"exif/&hasGPS", "12 42 0"},
        {"exif/&exposure=0.004&smaller", "12 32 1/250"},
        {"exif/&exposure=2.5", "12 31 5/2"},
        {"exif/&fstop=2.8&larger", "12 35 28/10"},
        {"exif/&fstop=2.3", "12 34 23/10"},
        {"exif/&fstop=0", ""},
        {"gps/&lat=48.1&long=-11.5", "12 44 5000 m 0.840 -0.201"},
        {"gps/&lat=48.1", "nothing"},
        {"gps/&city=Bad%20Ems&distance=20.7&lat=3", "city Bad Ems 20 3"},
        {"audio/&artist=Bach&album=Motets", "9 2 Motets"},
        {"audio/&year=1984", "9 24 1984"},
        {"iptc/&country=CH&keyword=lake", "11 6 lake"},
        {"iptc/&date=2020-01-15%2010:00:00&dateafter=2021-01-01%2000:00:00", "11 21 2021-01-1 00:00:00"},
        {"iptc/&priority=03", "11 29 3"},
        {"iptc/&priority=high", ""},
        {"iptc/&hasiptc", "11 31 "},
        {"iptc/&nothing=1", "nothing"},
        {"unknown/&name=x", "nothing"},
        // Any web page can contain links like these.
        {"exif/&exposure=-1", "nothing"},
        {"exif/&fstop=-2", "nothing"},
        {"exif/&exposure=0.0000000001", "12 31 1/65535"},
        {"exif/&fstop=99999999999", "12 34 65535/10"},
        {"gps/&lat=1&long=1&distance=-5", "nothing"},
        {"gps/&lat=1000&long=1&distance=99999999999999", "12 44 2147483647 m 1.571 0.017"},
    };
    for (const auto &[link, expected] : cases)
        EXPECT_EQ(meaning(QString("tavrolind://find/") + link), expected) << link;
    // A link needs both the scheme and "find"; with either one absent there is no request.
    EXPECT_EQ(meaning("tavrolind://launch"), "nothing");
    EXPECT_EQ(meaning("find/any/&name=x"), "nothing");
}
