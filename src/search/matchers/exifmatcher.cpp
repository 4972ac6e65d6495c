/*
 * Builds matchers for conditions on the Exif data of an item. makeExifMatcher() picks a builder by
 * the range in which the comparison lies: texts, capture dates, fractions or other facts. The
 * builders prepare the wanted value once, and the matchers they return read the item's Exif field
 * on each call. For items without a record, canHaveRecord() helps to decide whether they can still
 * be hits.
 */
#include "search/matchers/metadatamatchers.h"

#include "catalog/records/exifvalues.h"
#include "catalog/records/geodistance.h"
#include "search/matchers/civiltime.h"
#include "search/matchers/mediakind.h"
#include "search/text/storedtexts.h"

#include <QtMath>
#include <algorithm>

namespace {
std::optional<exifDataRecord> numbersOf(const FindItem &item)
{
    return exifDataRecord::decodeNumbers(item.field(ItemField::Exif));
}

// The test gets the record without its texts, or an empty one if the item has none.
template <typename Test>
RowMatcherRef makeRecordMatcher(Test test)
{
    return makeMatcher([=](const FindItem &item) {
        // Lets conditions about something missing, such as HasNoPosition, hold for items without a
        // record. canHaveRecord() has the last word and is asked only if the test succeeds.
        static const exifDataRecord empty;
        const std::optional<exifDataRecord> record = numbersOf(item);
        return test(record ? *record : empty) && canHaveRecord(item, ItemField::Exif);
    });
}

// The member is a template argument, so that each instance is a plain function that fits into the
// table below. A missing record and a stored 0 both give 0.
template <auto member>
qint64 number(const FindItem &item)
{
    const std::optional<exifDataRecord> record = numbersOf(item);
    return record ? (*record).*member : 0;
}

constexpr NumberCondition numberConditions[] = {
    {FindExif::Iso, number<&exifDataRecord::exifISOSpeedRating>, Relation::Is},
    {FindExif::IsoLower, number<&exifDataRecord::exifISOSpeedRating>, Relation::Less},
    {FindExif::IsoHigher, number<&exifDataRecord::exifISOSpeedRating>, Relation::More},
    {FindExif::FocalLengthIs, number<&exifDataRecord::exifFocalLength>, Relation::Is},
    {FindExif::FocalLengthLess, number<&exifDataRecord::exifFocalLength>, Relation::Less},
    {FindExif::FocalLengthMore, number<&exifDataRecord::exifFocalLength>, Relation::More},
};

constexpr struct {
    quint16 comparison;
    PackedRational exifDataRecord::*value;
    Relation relation;
} rationalConditions[] = {
    {FindExif::ExposureIs, &exifDataRecord::exifExposureTime, Relation::Is},
    {FindExif::ExposureLess, &exifDataRecord::exifExposureTime, Relation::Less},
    {FindExif::ExposureMore, &exifDataRecord::exifExposureTime, Relation::More},
    {FindExif::FStopIs, &exifDataRecord::exifFNumber, Relation::Is},
    {FindExif::FStopLess, &exifDataRecord::exifFNumber, Relation::Less},
    {FindExif::FStopMore, &exifDataRecord::exifFNumber, Relation::More},
};

// The lens name isn't here, because it is read from the item's details.
constexpr struct {
    quint16 comparison;
    ExifText::Code text;
} textConditions[] = {
    {FindExif::Maker, ExifText::CameraMake},
    {FindExif::Camera, ExifText::CameraModel},
    {FindExif::Software, ExifText::Software},
    {FindExif::UserComment, ExifText::UserComment},
    {FindExif::UniqueId, ExifText::ImageId},
};

RowMatcherRef makeRationalMatcher(const findQueryRow &row)
{
    const qint64 numerator = row.ratioNumerator, denominator = row.ratioDenominator;
    for (const auto &condition : rationalConditions) {
        // A wanted fraction with denominator 0 skips each condition, so the result is null.
        if (condition.comparison != row.comparison || denominator == 0)
            continue;
        return makeRecordMatcher([=](const exifDataRecord &record) {
            const PackedRational value = record.*condition.value;
            // Multiplies crosswise, so nothing is rounded: 1/125 is less than 1/60, because 1 * 60
            // is less than 1 * 125. A stored fraction with a 0 in either part counts as missing.
            // Otherwise a numerator of 0 would be less than any wanted exposure.
            return numeratorOf(value) != 0 && denominatorOf(value) != 0
                && holds(
                    numeratorOf(value) * denominator, condition.relation, numerator * denominatorOf(value));
        });
    }
    return nullptr;
}

RowMatcherRef makeTextMatcher(const findQueryRow &row, const FindSettings &settings)
{
    const FieldPattern pattern(row.value, settings.letters());
    for (const auto &condition : textConditions) {
        if (condition.comparison != row.comparison)
            continue;
        return makeMatcher([=](const FindItem &item) {
            return pattern.matches({exifStoredText(item.field(ItemField::Exif), condition.text)})
                && canHaveRecord(item, ItemField::Exif);
        });
    }
    if (row.comparison == FindExif::LensName)
        return makeDetailMatcher(ItemDetail::LensName, pattern);
    if (row.comparison != FindExif::AnyContains)
        return nullptr;
    return makeMatcher([=](const FindItem &item) {
        StoredTexts texts;
        texts.addExif(item.field(ItemField::Exif));
        texts.add({item.details().view(ItemDetail::LensName)});
        // If there is any text, the pattern alone decides. canHaveRecord() is only for items that
        // have neither Exif texts nor a lens name.
        return pattern.matchesTogether(texts.all())
            && (!texts.isEmpty() || canHaveRecord(item, ItemField::Exif));
    });
}

// `date` must be valid, which makeCaptureDateMatcher() ensures. HasNoDate ends in the default
// case, as an item with a date can't fit it.
bool captureDateFits(const CivilTime &date, quint16 comparison, const CivilTime &wanted, qint64 number)
{
    constexpr int monthsASeason = 3;
    switch (comparison) {
    case FindExif::CreatedIs:
        return date.day == wanted.day;
    case FindExif::CreatedAtMinute:
        return date == wanted;
    case FindExif::CreatedBefore:
        // Whole days count here, so a photo from the wanted day is neither before nor after it,
        // whatever its time.
        return date.day < wanted.day;
    case FindExif::CreatedAfter:
    case FindExif::CreatedInRecentDays:
        return date.day > wanted.day;
    case FindExif::CreatedInYear:
        return date.year() == wanted.year();
    case FindExif::CreatedInMonth:
        return date.month() == wanted.month();
    case FindExif::CreatedAnyYear:
    case FindExif::CreatedOnThisDay:
        return date.isSameDayOfYear(wanted);
    case FindExif::CreatedInWinter:
    case FindExif::CreatedInSpring:
    case FindExif::CreatedInSummer:
    case FindExif::CreatedInAutumn:
        // Each season is a quarter of the calendar year: May gives (5 - 1) / 3 = 1, which is
        // spring. The four codes must stay consecutive and in this order.
        return (date.month() - 1) / monthsASeason == comparison - FindExif::CreatedInWinter;
    case FindExif::CreatedOnWeekday:
        return date.weekday() == number;
    case FindExif::CreatedTimeBefore:
        return date.minuteOfDay < number;
    case FindExif::CreatedTimeAfter:
        return date.minuteOfDay > number;
    default:
        return false;
    }
}

RowMatcherRef makeCaptureDateMatcher(const findQueryRow &row, const FindSettings &settings)
{
    CivilTime wanted = CivilTime::of(row.packedDate, row.catalogMinutes);
    // Today's date replaces the one in the row, and later only its month and day are compared.
    if (row.comparison == FindExif::CreatedOnThisDay)
        wanted = CivilTime::of(convCFDateRefToTamblorTime(settings.now));
    // captureDateFits() accepts only later days for this, so the day set here is itself left out.
    if (row.comparison == FindExif::CreatedInRecentDays)
        wanted = CivilTime::of(settings.beforeRecentDays(row.number));
    return makeMatcher([wanted, comparison = row.comparison, number = row.number](const FindItem &item) {
        const std::optional<exifDataRecord> record = numbersOf(item);
        // Without a record there is no date to compare, so only HasNoDate can fit.
        if (!record)
            return comparison == FindExif::HasNoDate && canHaveRecord(item, ItemField::Exif);
        // The detail comes first, and exifDateTime is the fallback for when it holds no valid day.
        const CivilTime date =
            CivilTime::of(item.details().number(ItemDetail::CaptureDate), record->exifDateTime);
        return date.day.ok() ? captureDateFits(date, comparison, wanted, number)
                             : comparison == FindExif::HasNoDate;
    });
}

// The test gets the latitude and longitude in degrees.
template <typename Test>
RowMatcherRef makePositionMatcher(Test test)
{
    return makeRecordMatcher([=](const exifDataRecord &record) {
        // These checks come first, so the test isn't called for an item without a position.
        return record.exifGPSVersion != 0 && record.hasPosition()
            && test(exifConvertCoordinatesToFloat(record.exifGPSLattitude),
                exifConvertCoordinatesToFloat(record.exifGPSLongitude));
    });
}

// The two limits can come in either order and are included, so 5 is between 10 and 0, and so is
// 10.
bool isBetween(double value, double one, double other)
{
    return value >= std::min(one, other) && value <= std::max(one, other);
}

RowMatcherRef makeFactMatcher(const findQueryRow &row)
{
    switch (row.comparison) {
    case FindExif::Flash: // 0 searches for photos with flash, 1 for those without
        return makeRecordMatcher(
            [unwanted = row.number](const exifDataRecord &record) { return record.exifFlash != unwanted; });
    case FindExif::HasExif:
        // Not made with makeRecordMatcher(), whose empty record would hide that there is none.
        return makeMatcher([](const FindItem &item) { return numbersOf(item).has_value(); });
    case FindExif::HasPosition:
        return makeRecordMatcher([](const exifDataRecord &record) { return record.exifGPSVersion != 0; });
    case FindExif::HasNoPosition:
        return makeRecordMatcher([](const exifDataRecord &record) { return record.exifGPSVersion == 0; });
    case FindExif::NearPosition:
        // The wanted position must be in radians here, as only the item's is converted, and
        // row.number is in metres. InArea compares in degrees instead.
        return makePositionMatcher([row](double latitude, double longitude) {
            constexpr double earthRadius = 6'380'000;
            return metresBetween(qDegreesToRadians(latitude), qDegreesToRadians(longitude), row.latitude,
                       row.longitude, earthRadius)
                < double(row.number);
        });
    case FindExif::InArea:
        return makePositionMatcher([row](double latitude, double longitude) {
            return isBetween(latitude, row.latitude, row.latitude2)
                && isBetween(longitude, row.longitude, row.longitude2);
        });
    default:
        return makeNumberMatcher(numberConditions, row);
    }
}
}

RowMatcherRef makeExifMatcher(const findQueryRow &row, const FindSettings &settings)
{
    // A comparison that none of these ranges covers goes to makeFactMatcher(). So a new code for a
    // date or a fraction has to lie inside its range or be named here, like CreatedAtMinute.
    const quint16 comparison = row.comparison;
    if (comparison <= FindExif::UniqueId)
        return makeTextMatcher(row, settings);
    if ((comparison >= FindExif::CreatedIs && comparison <= FindExif::CreatedTimeAfter)
        || comparison == FindExif::CreatedAtMinute)
        return makeCaptureDateMatcher(row, settings);
    if (comparison >= FindExif::ExposureIs && comparison <= FindExif::FStopMore)
        return makeRationalMatcher(row);
    return makeFactMatcher(row);
}
