/*
 * Runs searches on Exif data against six made-up files and compares the names found with the
 * expected ones. The photos are encoded records that go into a catalog and are found again through
 * the whole search engine, one query row at a time. Two conditions depend on the current day, so a
 * second test passes a fixed time straight to the matcher instead. File "none" has no Exif data
 * and appears in no expected result, not even for missing values such as HasNoDate.
 */
#include "metadatarows.h"

#include "catalog/records/exifvalues.h"

#include <QPointF>
#include <QtMath>
#include <gtest/gtest.h>

static std::vector<FindableItem> photosWithExif()
{
    exifDataRecord day = {
        1, false, minutes(civil(2021, 3, 7, 9, 30)), 100, makeRational(1, 250), makeRational(8, 1), 50};
    // The position in the list decides the meaning: 1 is found as Maker, 2 as Camera, 3 as
    // Software, 6 as UserComment and 7 as UniqueId.
    day.exifStrings = {"", "Zürich Optik", "Z1", "Darkroom", "", "", "nice", "ID-7"};
    exifSetPosition(day, 12, -3.5);
    exifDataRecord night = {
        1, true, minutes(civil(2019, 5, 7, 23, 0)), 3200, makeRational(2, 1), makeRational(28, 10), 24};
    night.exifStrings = {"", "Zürich"};
    // Only the first coordinate differs from that of "day", by 0.02 degrees or about 2.2 km, which
    // the distance cases below rely on.
    exifSetPosition(night, 12.02, -3.5);
    // Leaves the Exif record without a date and puts the date into the details, so finding these
    // photos by date proves that the details are consulted too.
    const auto takenAt = [](const QDateTime &date) {
        ItemDetails details;
        details.setNumber(ItemDetail::CaptureDate, convNSDateToTMLongDateTime(date));
        return Fields{{ItemField::Exif, exifDataRecord{1}.encode()}, {ItemField::Details, details.encode()}};
    };
    return {file("none", {}), file("bare", {{ItemField::Exif, exifDataRecord{1}.encode()}}),
        file("day",
            {{ItemField::Exif, day.encode()},
                {ItemField::Details, detailTexts({{ItemDetail::LensName, "Tele"}})}}),
        file("night", {{ItemField::Exif, night.encode()}}), file("1955", takenAt(civil(1955, 9, 30, 12, 0))),
        file("1999", takenAt(civil(1999, 10, 1, 12, 0)))};
}

TEST(ExifMatcher, EveryCondition)
{
    using namespace FindExif;
    FindCatalogs catalogs;
    catalogs.add("Disk", photosWithExif());
    const Rows row = {FindKind::Exif};
    // Fills the row by position, so the order of the members of findQueryRow matters here.
    const auto ratio = [](quint16 comparison, quint16 numerator, quint16 denominator) {
        return findQueryRow{
            FindKind::Exif, comparison, FindValue::Rational, {}, {}, 0, 0, 0, numerator, denominator};
    };
    // Coordinates are passed on unconverted: the NearPosition cases give radians, the InArea case
    // degrees. The distance is set on the finished row afterwards.
    const auto place = [](quint16 comparison, qint64 meters, QPointF one, QPointF other = {}) {
        findQueryRecord query;
        findAddGPSAreaParamToQuery(query, FindKind::Exif, comparison, one.x(), one.y(), other.x(), other.y());
        query.rows[0].number = meters;
        return query.rows[0];
    };
    const QPointF here(qDegreesToRadians(12.0), qDegreesToRadians(-3.5));
    const QDateTime sunday = civil(2021, 3, 7, 9, 30);
    // Some expectations sit on boundaries. 4/1000 equals 1/250 and 14/5 equals 28/10, so ratios
    // are compared by value, and a zero denominator finds nothing. Values that "bare" lacks don't
    // count as small, so IsoLower leaves it out. "night", taken at 23:00, is not before 23:59 of
    // the same day, because whole days are compared. Summer still includes 30 September and autumn
    // starts on 1 October. The photos taken at noon are neither before nor after 12 * 60 minutes.
    catalogs.checkEveryComparison(
        {
            {row(AnyContains, "zürich"), "day night"},
            {row(AnyContains, "tele"), "day"},
            {row(Maker, "zürich"), "day night"},
            {row(Maker, "==ZÜRICH"), "night"},
            {row(Camera, "z1"), "day"},
            {row(Camera, "##"), "bare night 1955 1999"},
            {row(LensName, "tele"), "day"},
            {row(LensName, "##"), "1955 1999"},
            {row(Software, "dark"), "day"},
            {row(UserComment, "nice"), "day"},
            {row(UniqueId, "id-7"), "day"},
            {row(Flash, 0), "night"},
            {row(Flash, 1), "bare day 1955 1999"},
            {row(Iso, 100), "day"},
            {row(IsoLower, 3200), "day"},
            {row(IsoHigher, 100), "night"},
            {row(FocalLengthIs, 50), "day"},
            {row(FocalLengthLess, 50), "night"},
            {row(FocalLengthMore, 24), "day"},
            {ratio(ExposureIs, 4, 1000), "day"},
            {ratio(ExposureLess, 2, 1), "day"},
            {ratio(ExposureMore, 1, 250), "night"},
            {ratio(ExposureMore, 1, 0), ""},
            {ratio(FStopIs, 14, 5), "night"},
            {ratio(FStopLess, 8, 1), "night"},
            {ratio(FStopMore, 28, 10), "day"},
            {row(CreatedIs, civil(2021, 3, 7)), "day"},
            {row(CreatedIs, civil(1955, 9, 30)), "1955"},
            {row(CreatedAtMinute, sunday), "day"},
            {row(CreatedAtMinute, sunday.addSecs(60)), ""},
            {row(CreatedBefore, civil(2019, 5, 7, 23, 59)), "1955 1999"},
            {row(CreatedAfter, civil(2019, 5, 7)), "day"},
            {row(CreatedInYear, civil(2019, 1, 1)), "night"},
            {row(CreatedInMonth, civil(2000, 3, 1)), "day"},
            {row(CreatedAnyYear, civil(2000, 5, 7)), "night"},
            {row(CreatedInWinter), "day"},
            {row(CreatedInSpring), "night"},
            {row(CreatedInSummer), "1955"},
            {row(CreatedInAutumn), "1999"},
            {row(HasNoDate), "bare"},
            {row(CreatedOnWeekday, 0), "day"},
            {row(CreatedTimeBefore, 12 * 60), "day"},
            {row(CreatedTimeAfter, 12 * 60), "night"},
            {row(HasExif), "bare day night 1955 1999"},
            {row(HasPosition), "day night"},
            {row(HasNoPosition), "bare 1955 1999"},
            {place(NearPosition, 1, here), "day"},
            {place(NearPosition, 2200, here), "day"},
            {place(NearPosition, 2250, here), "day night"},
            {place(InArea, 0, {13, -4}, {12.01, -3}), "night"},
        },
        {CreatedOnThisDay, CreatedInRecentDays});
}

TEST(ExifMatcher, CaptureDatesRelativeToToday)
{
    const QDateTime now = civil(2024, 2, 10, 8, 0);
    const auto takenAt = [](const QString &name, const QDateTime &date) {
        return file(name, {{ItemField::Exif, exifDataRecord{1, false, minutes(date)}.encode()}});
    };
    // Recent days are calendar days: with 3 days from 10 February, 7 February at 0:01 still counts
    // but 6 February at 23:59 doesn't, though they are two minutes apart.
    const std::vector<FindableItem> items = {takenAt("today", now), takenAt("lastYear", now.addYears(-1)),
        takenAt("three", civil(2024, 2, 7, 0, 1)), takenAt("four", civil(2024, 2, 6, 23, 59))};
    const Rows row = {FindKind::Exif};
    EXPECT_EQ(matchesAt(now, row(FindExif::CreatedOnThisDay), items), "today lastYear");
    EXPECT_EQ(matchesAt(now, row(FindExif::CreatedInRecentDays, 3), items), "today three");
}
