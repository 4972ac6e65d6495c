/*
 * Builds queries row by row with the findAdd functions, writes them as XML and reads them back.
 * The other tests check the names that stand for numbers in the XML, text with missing or damaged
 * parts, and how lists of catalogs survive when catalogs disappear. A findAdd function that
 * refuses its input returns a negative code and leaves the query as it was. The reader gives
 * nothing for text it can't use as a query, but drops single unusable rows and keeps the others.
 */
#include "search/query/findqueryxml.h"
#include "search/query/findvocabulary.h"

#include "catalog/fixtures/samplecatalog.h"
#include "catalog/library/cataloglookups.h"
#include "findcatalogs.h"
#include "support/fuzz.h"

#include <gtest/gtest.h>

// Takes the value without checking for one, so it is only for queries whose XML must be readable.
static findQueryRecord readBack(const findQueryRecord &query)
{
    return findNewQueryFromXMLString(findQueryAsXMLString(query)).value();
}

TEST(FindQuery, HasAtMostSixteenRowsAndNoNullTexts)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    // A null text is refused with -2, and a null second text with -3. Neither uses up a row, as
    // the sixteen that follow still fit.
    EXPECT_EQ(findAddStringParamToQuery(query, FindKind::Name, FindText::Contains, {}), -2);
    EXPECT_EQ(findAddTwoStringParamToQuery(query, FindKind::Annotations, 4, "a", {}), -3);
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(findAddIntegerParamToQuery(query, FindKind::Size, FindAmount::More, i), 0);
    // The seventeenth row is refused with -1 and the count stays at 16. The list of catalogs below
    // is refused too and remains empty.
    EXPECT_EQ(findAddStringParamToQuery(query, FindKind::Name, FindText::Contains, "a"), -1);
    EXPECT_EQ(findNumParams(query), 16);
    EXPECT_EQ(findAddCatIDListToQuery(query, {1}), -1);
    EXPECT_TRUE(query.catIDList.empty());
}

TEST(FindQuery, StoredNamesKeepTheirNumbers)
{
    // Stored searches contain these names, so they must keep giving these numbers even where name
    // and constant seem to disagree, as with "yearBefore" and YearIs. Tidying up a name, or even
    // its leading space, would change searches that people have already saved.
    EXPECT_EQ(findQueryGetComparisonFromString(FindKind::Mp3Info, "yearBefore"), FindMp3::YearIs);
    EXPECT_EQ(findQueryGetComparisonFromString(FindKind::Mp3Info, " "), FindMp3::HasIsrc);
    EXPECT_EQ(findQueryGetComparisonFromString(FindKind::Path, " pathregex"), FindPath::Regex);
    EXPECT_EQ(findQueryGetFindKindFromString("DISK IMAGE"), FindFileKind::DiskImage);
    EXPECT_EQ(findQueryGetSelectionFromString("label15"), 19);
    EXPECT_TRUE(findQueryGetStringFromComparison(7, 0).isNull());
    EXPECT_TRUE(findQueryGetStringFromComparison(FindKind::Name, FindText::HasComment).isNull());
    // Converts every name to its number and back.
    for (quint16 kind = 0; kind <= FindKind::Last; ++kind) {
        // Numbers without a name give a null string and are skipped. The check also fails if two
        // comparisons of one kind share a name, because the name can lead back to only one of
        // them.
        for (quint16 comparison = 0; comparison < 50; ++comparison) {
            const QString name = findQueryGetStringFromComparison(kind, comparison);
            EXPECT_TRUE(name.isNull() || findQueryGetComparisonFromString(kind, name) == comparison)
                << kind << ' ' << name.toStdString();
        }
    }
}

TEST(FindQuery, RowsAreReadBackAsTheyWereStored)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::Label1, true, true, true);
    // The time is in UTC, so the text expected below doesn't depend on the time zone of the
    // computer.
    const QDateTime date(QDate(2021, 3, 7), QTime(12, 34, 56), Qt::UTC);
    // These texts contain characters and closing tags that have a meaning in XML. Unless they are
    // escaped, they would end their element early and damage the rows after them. The space at the
    // end must survive as well.
    findAddStringParamToQuery(query, FindKind::Name, FindText::Is, "a < b & \"c\" ");
    findAddStringParamToQuery(query, FindKind::Name, FindText::Contains, "");
    findAddStringParamToQuery(query, FindKind::Content, FindContent::Contains, "50%</VALUE></row>é");
    findAddTwoStringParamToQuery(
        query, FindKind::Annotations, FindAnnotation::OneIs, "Colour", "</value2>red");
    findAddDateParamToQuery(query, FindKind::CreationDate, FindDate::IsAfter, date);
    // This is 21474836480, which needs more than 32 bits. Cut to 32 bits it would be 0.
    findAddIntegerParamToQuery(query, FindKind::Size, FindAmount::More, qint64(5) << 32);
    findAddKindParamToQuery(query, FindKind::Kind, FindChoice::IsNot, FindFileKind::DiskImage);
    findAddRationalParamToQuery(query, FindKind::Exif, FindExif::FStopIs, 28, 10);
    findAddGPSParamToQuery(query, FindKind::Exif, FindExif::NearPosition, 1000, 12.5, -3.25);

    const findQueryRecord read = readBack(query);
    EXPECT_EQ(read.source, FindSource::Label1);
    EXPECT_TRUE(read.searchSpotlight && read.append && read.isAND && !read.showProgress);
    ASSERT_EQ(read.rows.size(), query.rows.size());
    for (size_t i = 0; i < query.rows.size(); ++i) {
        EXPECT_EQ(findTypeOfParam(read, i), findTypeOfParam(query, i));
        EXPECT_EQ(findComparisonOfParam(read, i), findComparisonOfParam(query, i));
        EXPECT_EQ(findItemAsObject(read, i), findItemAsObject(query, i));
        EXPECT_EQ(findQueryGetValueString(read, i), findQueryGetValueString(query, i));
        EXPECT_EQ(findQueryGetSecondValueString(read, i), findQueryGetSecondValueString(query, i));
    }
    // Comparing both queries would miss a mistake that affects them equally, so some rows are also
    // compared with fixed values. Row 4 is the date, row 7 is 28 / 10 and row 8 is the position.
    EXPECT_EQ(findItemAsObject(read, 4), date);
    EXPECT_EQ(findQueryGetSecondValueString(read, 4), "2021-03-7 12:34:56");
    EXPECT_EQ(findItemAsObject(read, 7), "2.8");
    EXPECT_EQ(findQueryGetValueString(read, 8), "12.500000 -3.250000 @ 1000");
    EXPECT_EQ(read.rows[8].longitude, -3.25);
}

TEST(FindQuery, ReadsSearchesWrittenByPeopleAndOtherVersions)
{
    EXPECT_FALSE(findNewQueryFromXMLString("<query></query>"));
    // The stated number of 7 rows is ignored, kinds and operators are read regardless of case, and
    // an unknown source becomes All. The name row has no value and the rational row lacks its
    // second number, so both are dropped and two of the four rows remain.
    const auto query = findNewQueryFromXMLString(
        "<VextalQuery><numParams>7</numParams><isAND>1</isAND><source>NoSuchPlace</source>"
        "<row><kind>creationdate</kind><operator>ISBEFORE</operator><valueClass>date</valueClass>"
        "<value>30000000</value></row>"
        "<row><kind>Label</kind><operator>is</operator><valueClass>labellist</valueClass><value>3</value></"
        "row>"
        "<row><kind>Name</kind><operator>is</operator><valueClass>string</valueClass></row>"
        "<row><kind>EXIF</kind><operator>exifFStopIs</operator><valueClass>rational</valueClass>"
        "<value>28</value></row></VextalQuery>");
    ASSERT_TRUE(query);
    EXPECT_EQ(query->source, FindSource::All);
    ASSERT_EQ(query->rows.size(), 2u);
    EXPECT_EQ(query->rows[0].catalogMinutes, 30000000u);
    EXPECT_EQ(query->rows[0].comparison, FindDate::IsBefore);
    EXPECT_EQ(query->rows[1].valueClass, FindValue::KindList);
    EXPECT_EQ(query->rows[1].number, 3);
}

TEST(FindQuery, DamagedSearchesAreHarmless)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, false);
    findAddStringParamToQuery(query, FindKind::Name, FindText::Regex, "(a|b)+[.]jp?g");
    findAddStringParamToQuery(query, FindKind::Path, FindPath::Regex, "x.*");
    findAddTwoStringParamToQuery(query, FindKind::Annotations, FindAnnotation::OneIs, "Color", "red");
    findAddDateParamToQuery(query, FindKind::CreationDate, FindDate::IsAfter, civil(2021, 3, 7));
    findAddIntegerParamToQuery(query, FindKind::Size, FindAmount::More, qint64(5) << 32);
    findAddKindParamToQuery(query, FindKind::Kind, FindChoice::IsNot, FindFileKind::DiskImage);
    findAddRationalParamToQuery(query, FindKind::Exif, FindExif::FStopIs, 28, 10);
    findAddGPSParamToQuery(query, FindKind::Exif, FindExif::NearPosition, 1000, 12.5, -3.25);
    // The undamaged text from which every round makes its own damaged copy.
    const QByteArray sound = findQueryAsXMLString(query).toUtf8();

    FindCatalogs catalogs;
    catalogs.add("Disk", {{.path = "x/a.jpg"}, {.path = "b.txt"}});
    int found = 0;
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        const auto read = findNewQueryFromXMLString(QString::fromUtf8(fuzzer.damaged(sound)));
        if (!read)
            continue;
        // Damage may lose rows but must not add any to the eight. Whatever was read must also
        // survive being stored and read again, and a search with it must come to an end.
        ASSERT_LE(read->rows.size(), query.rows.size());
        ASSERT_EQ(readBack(*read).rows.size(), read->rows.size());
        found += int(catalogs.find(*read).size());
    }
    // Without this, the test would also pass if every damaged text were rejected and nothing were
    // ever searched.
    EXPECT_GT(found, 0);
}

TEST(FindQuery, CatalogsAreStoredByTheirUuids)
{
    // Puts a catalog with just an ID and a UUID straight into the list, which is all that storing
    // and reading the IDs needs.
    const auto add = [](const QByteArray &uuid) {
        dbmemCatBlock block;
        block.mCatID = CatalogList::singleton().takeNextID();
        CatalogList::singleton().add(
            std::make_shared<Catalog>(block, CatalogFields{{CatalogField::Uuid, uuid}}));
        return block.mCatID;
    };
    const quint32 one = add("UUID-1"), other = add("UUID-2");
    findQueryRecord query = findPrepareFindQuery(FindSource::CurrentSelection, false, false, false);
    findAddCatIDListToQuery(query, {other, one});
    const QString text = findQueryAsXMLString(query);
    // The text contains UUIDs, which are looked up in the list of catalogs when it is read. The
    // same text therefore gives fewer IDs once a catalog is gone. The order of the IDs is kept.
    EXPECT_EQ(findNewQueryFromXMLString(text)->catIDList, query.catIDList);
    CatalogList::singleton().remove(other);
    EXPECT_EQ(findNewQueryFromXMLString(text)->catIDList, std::vector<quint32>{one});
    CatalogList::singleton().clear();
    // This must never be an empty list, which would search the selection.
    EXPECT_EQ(findNewQueryFromXMLString(text)->catIDList, std::vector<quint32>{noID});
    // The same holds when the catalogs are already gone while the query is being stored, and no
    // UUID can be found for its IDs.
    EXPECT_EQ(findNewQueryFromXMLString(findQueryAsXMLString(query))->catIDList, std::vector<quint32>{noID});
}
