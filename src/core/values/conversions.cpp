/*
 * Converts photo metadata between numbers, packed fractions and text. A fraction is one number
 * with the numerator in the low 16 bits and the denominator in the high ones; packed() builds each
 * of them and limits both parts to 0 through 65535. Coordinates go through splitDegrees(), which
 * drops the sign, so the letter for the direction has to be taken from the original value.
 */
#include "core/values/conversions.h"

#include "core/text/strings.h"
#include "core/values/values.texts.h"

#include <cmath>
#include <numbers>
#include <tuple>

static constexpr qint64 maxPart = 0xFFFF;

// 1/250 becomes 0x00FA0001.
static PackedRational packed(qint64 numerator, qint64 denominator)
{
    return PackedRational(qBound(qint64(0), numerator, maxPart))
        | PackedRational(qBound(qint64(0), denominator, maxPart)) << 16;
}

double convRationalToFloat(PackedRational r)
{
    const quint32 numerator = r & 0xFFFF, denominator = r >> 16;
    // A denominator of 0 gives 0 instead of a division by zero.
    return numerator == 0 || denominator == 0 ? 0 : double(numerator) / denominator;
}

// The best fraction below 1 with a 16-bit denominator, found with continued fractions. Every double is an
// exact fraction; the one for 1/100000 needs 70 bits.
static PackedRational packedFraction(double x)
{
    using Wide = unsigned __int128;
    static constexpr int mantissaBits = 53;
    int exponent = 0;
    // Now x is exactly top / bottom. This needs x < 1, so that the exponent isn't positive and the
    // shift covers at least 53 bits.
    Wide top = Wide(std::ldexp(std::frexp(x, &exponent), mantissaBits));
    Wide bottom = Wide(1) << (mantissaBits - exponent);

    // p/q is the current approximation and oldP/oldQ the one before. For 0.25 the terms are 0 and
    // 4, which takes p/q from 1/0 over 0/1 to 1/4.
    qint64 p = 1, q = 0, oldP = 0, oldQ = 1;
    while (bottom != 0) {
        const Wide term = top / bottom;
        const qint64 room = q == 0 ? 0 : (maxPart - oldQ) / q; // the largest term that still fits
        const bool fits = q == 0 || term * q + oldQ < maxPart;
        // A shortened term improves the result only if it's at least about half of the full one.
        // For 1/100000, the room of 65535 is more than half, so the result is 1/65535.
        if (!fits && Wide(2 * room) < term)
            break;
        const qint64 step = fits ? qint64(term) : room;
        std::tie(oldP, p) = std::pair(p, step * p + oldP);
        std::tie(oldQ, q) = std::pair(q, step * q + oldQ);
        if (!fits)
            break;
        std::tie(top, bottom) = std::pair(bottom, top % bottom);
    }
    return packed(p, q);
}

PackedRational convDoubletoRational(double x)
{
    // About half of 1/65535, the smallest fraction that fits. Anything below is nearer to 0.
    static constexpr double smallest = 1.0 / 131071;
    if (!std::isfinite(x) || x < smallest)
        return 0;
    if (x < 1)
        return packedFraction(x);
    // Larger values get fewer decimals so that the numerator fits: 50.5 becomes 5050/100, and 1000
    // becomes 10000/10.
    const int denominator = x > 1000 ? 1 : x > 100 ? 10 : x > 10 ? 100 : 1000;
    return packed(std::llround(qMin(x, double(maxPart)) * denominator), denominator);
}

PackedRational convFStopToRational(const QString &text)
{
    const bool hasLetter = text.startsWith("f/", Qt::CaseInsensitive);
    const double value = confGetSafeDoubleValue(hasLetter ? text.mid(2) : text);
    // "f/2.8" gives 28/10. The value is limited before the cast, which is undefined for a double
    // that doesn't fit.
    return packed(qint64(qBound(0.0, value * 10, double(maxPart))), 10);
}

PackedRational convExposureToRational(const QString &text)
{
    // The list has at least one part, even for an empty text. "1/250" gives 1/250, "2" gives 2/1,
    // and more than one slash gives 1/1.
    const QStringList parts = text.split('/');
    if (parts.size() > 2)
        return packed(1, 1);
    return packed(
        PMRStringGetLongLongValue(parts[0]), parts.size() == 2 ? PMRStringGetLongLongValue(parts[1]) : 1);
}

double radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

DegreesMinutesSeconds splitDegrees(double value)
{
    static constexpr qint64 perDegree = 3'600'000, perMinute = 60'000; // in thousandths of a second
    static constexpr double largest = 1e6;
    // Written with "not" so that NaN is caught, too. The limit also keeps the degrees within an
    // int.
    if (!(std::fabs(value) <= largest))
        return {};
    // Rounding the whole value first means that the seconds never show as 60: 12.9999999 becomes
    // 13° 0' 0". Without a carry, 12.5125 gives 45,045,000 thousandths, which is 12° 30' 45".
    const qint64 all = std::llround(std::fabs(value) * perDegree);
    return {int(all / perDegree), int(all % perDegree / perMinute), double(all % perMinute) / 1000};
}

static QString latitudeLetter(double x)
{
    return x < 0 ? "S" : "N";
}

static QString longitudeLetter(double x)
{
    return x < 0 ? "W" : "E";
}

static QString convCoordinatetoString(const QString &letter, double x)
{
    const DegreesMinutesSeconds parts = splitDegrees(x);
    return Text::CoordinateInDegrees(letter, parts.degrees, parts.minutes, parts.seconds);
}

QString convGPSLatitudeToString(double x)
{
    return convCoordinatetoString(latitudeLetter(x), x);
}

QString convGPSLongitudeToString(double x)
{
    return convCoordinatetoString(longitudeLetter(x), x);
}

QString convGetCoordinateString(double latitude, double longitude)
{
    // Exactly 0, 0 counts as no position.
    if (latitude == 0 && longitude == 0)
        return {};
    const DegreesMinutesSeconds north = splitDegrees(latitude), east = splitDegrees(longitude);
    return Text::PositionInDegrees(latitudeLetter(latitude), north.degrees, north.minutes, north.seconds,
        longitudeLetter(longitude), east.degrees, east.minutes, east.seconds);
}
