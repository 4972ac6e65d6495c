/*
 * Converts what is found in files, such as floating-point numbers, texts and angles, to the packed
 * fractions and dates of exifDataRecord. Fractions have 16 bits for each half, so the helpers
 * choose a denominator that fits and limit what is too large. Most texts are read from fixed
 * columns through numberAt(). Exposure times from all sources end in
 * exifConvGetExposureTimeFromFloat(), so equal times get equal fractions. exifSetPosition() keeps
 * the GPS version, both angles and their letters consistent.
 */
#include "catalog/records/exifvalues.h"

#include "core/text/strings.h"

#include <cmath>
#include <numeric>

namespace {

constexpr quint16 largest = 65535;

// Limits the value before the cast, which would otherwise wrap around: 70000 becomes 65535, and
// negative numbers become 0.
quint16 rounded(double value)
{
    return quint16(std::round(qBound(0.0, value, double(largest))));
}

// Uses one decimal place if the value is small enough.
PackedRational tenths(double value)
{
    // 2.8 becomes 28/10. From 6553.5 on, tenths would no longer fit into 16 bits, so 7000 becomes
    // 7000/1.
    return value * 10 <= largest ? makeRational(rounded(value * 10), 10) : makeRational(rounded(value), 1);
}

// Reads a number with a decimal comma or point. Returns nothing if there is neither.
std::optional<double> decimalNumber(QString text)
{
    text.replace(u',', u'.');
    return text.contains(u'.') ? leadingDouble(text) : std::nullopt;
}

std::optional<int> numberAt(const QString &text, qsizetype position, qsizetype length)
{
    // The whole column must be there. In 2019:07:28, the hour at position 11 is missing, and a
    // number cut off in the middle isn't read either.
    if (text.size() < position + length)
        return std::nullopt;
    const std::optional<qint64> number = leadingNumber(QStringView(text).mid(position, length));
    return number ? std::optional(int(*number)) : std::nullopt;
}

// The year is in the lowest 16 bits, followed by one byte each for month, day, hour, minute and
// second. July 28, 2019 at midnight is 0x1C0707E3. The casts to unsigned types keep one part from
// spilling into the next.
constexpr TMLongDateTime packedDate(
    int year, int month, int day, int hour = 0, int minute = 0, int second = 0)
{
    return TMLongDateTime(quint16(year)) | TMLongDateTime(quint8(month)) << 16
        | TMLongDateTime(quint8(day)) << 24 | TMLongDateTime(quint8(hour)) << 32
        | TMLongDateTime(quint8(minute)) << 40 | TMLongDateTime(quint8(second)) << 48;
}
}

PackedRational exifConvGetFStop(const QVariantMap &dictionary, const QString &key)
{
    const double number = convGetDouble(dictionary, key);
    // The lens's maximum aperture stands in if the actual f-number is missing or 0.
    return makeRational(
        rounded((number != 0 ? number : convGetDouble(dictionary, QStringLiteral("MaxApertureValue"))) * 10),
        10);
}

PackedRational exifConvGetExposureTime(const QVariantMap &dictionary, const QString &key)
{
    return exifConvGetExposureTimeFromFloat(convGetDouble(dictionary, key));
}

PackedRational exifConvGetExposureTimeFromFloat(double seconds)
{
    // Cameras write longer times in tenths of a second, but some write 1/3.
    constexpr double mostTimesASecond = 3, tolerance = 0.02;
    // Written this way so that NaN is rejected too.
    if (!(seconds > 0))
        return 0;
    const double timesASecond = std::round(1 / seconds);
    // 0.004 becomes 1/250. 0.333 is close enough to a third to become 1/3, but 0.3 isn't, because
    // 3 x 0.3 misses 1 by 0.1. It becomes 3/10 below.
    if (timesASecond > mostTimesASecond || std::abs(timesASecond * seconds - 1) < tolerance)
        return makeRational(1, rounded(timesASecond));
    const PackedRational time = tenths(seconds);
    // Reducing the fraction matters for display: 2 seconds are 20/10 at first, and only as 2/1 are
    // they shown as whole seconds. 2.5 seconds become 5/2.
    const int divisor = std::gcd(int(numeratorOf(time)), int(denominatorOf(time)));
    return makeRational(quint16(numeratorOf(time) / divisor), quint16(denominatorOf(time) / divisor));
}

PackedRational exifConvGetExposureTimeFromString(const QString &text)
{
    const qsizetype slash = text.indexOf(u'/');
    if (slash < 0)
        return 0;
    const qint64 numerator = leadingNumber(QStringView(text).first(slash)).value_or(0);
    const qint64 denominator = leadingNumber(QStringView(text).mid(slash + 1)).value_or(0);
    // Both numbers must be positive before the division. Texts without a slash have already been
    // given up as unknown.
    if (numerator <= 0 || denominator <= 0)
        return 0;
    return exifConvGetExposureTimeFromFloat(double(numerator) / double(denominator));
}

PackedRational exifConvGetApertureFromString(const QString &text)
{
    // Skips the letter in front, so f2.8 becomes 28/10. A text without a decimal comma or point
    // gives 0.
    const std::optional<double> number = decimalNumber(text.mid(1));
    return number ? tenths(*number) : 0;
}

std::optional<PackedRational> exifConvGetGPSAltitudeFromString(const QString &text)
{
    // Only texts with a decimal comma count as an altitude. The sign is dropped, because the
    // record keeps it in exifGPSBelowTheSea. An empty result differs from an altitude of 0.
    const std::optional<double> metres = text.contains(u',') ? decimalNumber(text) : std::nullopt;
    return metres ? std::optional(tenths(std::abs(*metres))) : std::nullopt;
}

PackedRational exifSetRationalFromInt(quint32 number)
{
    constexpr quint32 firstWhole = 6500;
    // Below the limit, ten times the number still fits into 16 bits: 6499 becomes 64990/10, but
    // 6500 becomes 6500/1.
    return number < firstWhole ? makeRational(quint16(number * 10), 10) : makeRational(rounded(number), 1);
}

QDateTime exifDateOfText(const QString &text)
{
    constexpr int unknownYear = 2017, unknownMonth = 7, unknownDay = 1;
    // The first digit of the year must be 1 or 2, which turns away blank dates such as 0000:00:00.
    if (!text.startsWith(u'1') && !text.startsWith(u'2'))
        return {};
    // A part that is 0 counts as missing, so 2019:00:00 becomes July 1, 2019. The time doesn't go
    // through this, since 0 is a valid hour, minute or second.
    const auto datePart = [&text](int position, int length, int otherwise) {
        const int number = numberAt(text, position, length).value_or(0);
        return number == 0 ? otherwise : number;
    };
    return civilDateTime(datePart(0, 4, unknownYear), datePart(5, 2, unknownMonth),
        datePart(8, 2, unknownDay), numberAt(text, 11, 2).value_or(0), numberAt(text, 14, 2).value_or(0),
        numberAt(text, 17, 2).value_or(0));
}

TMTime exifParseDate(const QString &text)
{
    return convCFDateRefToTamblorTime(exifDateOfText(text));
}

TMLongDateTime exifParseLongDateAndTime(const QString &text)
{
    // Two points mean day, month and year, and they guarantee the three parts used below. Unlike
    // exifDateOfText(), this function leaves missing parts at 0 instead of filling in July 1.
    if (text.count(u'.') == 2) {
        const QStringList parts = text.split(u'.');
        const auto number = [&parts](int i) { return int(leadingNumber(parts[i]).value_or(0)); };
        return packedDate(number(2), number(1), number(0));
    }
    const auto number = [&text](int position, int length) {
        return numberAt(text, position, length).value_or(0);
    };
    return packedDate(number(0, 4), number(5, 2), number(8, 2), number(11, 2), number(14, 2), number(17, 2));
}

bool exifHasCaptureDate(const exifDataRecord &record)
{
    return record.exifDateTime != 0 || record.exifLongCaptureDateTime != 0;
}

void exifSetCaptureDate(exifDataRecord &record, const QDateTime &date)
{
    if (!date.isValid())
        return;
    // Both formats are set from the same date, so they can't contradict each other. An invalid
    // date leaves both untouched.
    record.exifDateTime = convCFDateRefToTamblorTime(date);
    record.exifLongCaptureDateTime = convNSDateToTMLongDateTime(date);
}

ExifCoordinate exifConvertDoubleToCoordinates(double degrees)
{
    const DegreesMinutesSeconds parts = splitDegrees(degrees);
    // 51.5 degrees become 510/10, 300/10 and 0/1000. Seconds stay below about 60, so even
    // thousandths fit into 16 bits.
    return {
        .degrees = makeRational(quint16(parts.degrees * 10), 10),
        .minutes = makeRational(quint16(parts.minutes * 10), 10),
        .seconds = makeRational(rounded(parts.seconds * 1000), 1000),
    };
}

double exifConvertCoordinatesToFloat(const ExifCoordinate &coordinate)
{
    // 51 degrees, 30 minutes and 12.34 seconds are 51 + 0.5 + 0.0034, or about 51.5034. Without a
    // letter, the result is positive.
    const double amount = convRationalToFloat(coordinate.degrees)
        + convRationalToFloat(coordinate.minutes) / 60 + convRationalToFloat(coordinate.seconds) / 3600;
    return coordinate.reference == 'S' || coordinate.reference == 'W' ? -amount : amount;
}

bool exifCoordinatesAreZero(const ExifCoordinate &coordinate)
{
    // Compares the packed values including denominators, so an angle of 0/10 doesn't count as zero
    // here.
    return coordinate.degrees == 0 && coordinate.minutes == 0 && coordinate.seconds == 0;
}

ExifCoordinate exifConvGetGPSDataFromString(const QString &text)
{
    // The length of the sample N 051° 30' 12.34. A shorter text lacks some column and gives an
    // empty coordinate.
    constexpr qsizetype shortest = 16;
    if (text.size() < shortest)
        return {};
    const auto number = [&text](int position, int length) {
        return quint16(numberAt(text, position, length).value_or(0));
    };
    // Seconds and hundredths are joined into one fraction: 12 and 34 become 1234/100.
    return {
        .degrees = makeRational(number(2, 3), 1),
        .minutes = makeRational(number(7, 2), 1),
        .seconds = makeRational(quint16(number(11, 2) * 100 + number(14, 2)), 100),
        .reference = text.front().toLatin1(),
    };
}

void exifSetPosition(exifDataRecord &record, double latitude, double longitude)
{
    if (latitude == 0 && longitude == 0) {
        record.exifGPSVersion = 0;
        record.exifGPSLattitude = record.exifGPSLongitude = {};
        return;
    }
    // Keeps a version that was read from the file. It only must not stay 0, which would hide the
    // position.
    if (record.exifGPSVersion == 0)
        record.exifGPSVersion = 1;
    record.exifGPSLattitude = exifConvertDoubleToCoordinates(latitude);
    // Set after the conversion, which replaces the whole coordinate and returns it without a
    // letter or sign.
    record.exifGPSLattitude.reference = latitude < 0 ? 'S' : 'N';
    record.exifGPSLongitude = exifConvertDoubleToCoordinates(longitude);
    record.exifGPSLongitude.reference = longitude < 0 ? 'W' : 'E';
}
