// Positions as people type or paste them: N 48°51'24.5", E 2°17'40.2" or 48.8566, 2.3522.
#include "core/text/strings.h"
#include "core/text/stringutils.h"

#include <algorithm>
#include <cmath>

static constexpr QChar degreeSign(0xB0), typographicApostrophe(0x2019);

// Latitude and longitude; empty when the text does not hold two parts.
static QStringList coordinates(const QString &s)
{
    const QStringList parts = s.split(", ");
    const QStringList tight = parts.size() == 2 ? parts : s.split(',');
    return tight.size() == 2 ? tight : QStringList();
}

static bool isHemisphere(QChar c)
{
    return QStringView(u"NSEW").contains(c);
}

static double decimalDegrees(const QString &coordinate, QChar negativeLetter)
{
    const QString text = coordinate.trimmed();
    const double value = PMRStringGetDoubleValue(QString(text).removeIf(isHemisphere).replace(',', '.'));
    const bool isNegative = text.startsWith(negativeLetter) || text.endsWith(negativeLetter);
    return isNegative ? -std::fabs(value) : value;
}

static double degreesMinutesSeconds(const QString &coordinate, QChar negativeLetter)
{
    const auto isNumber = [](QChar c) { return c.isDigit(); };
    const auto firstDigit = std::find_if(coordinate.begin(), coordinate.end(), isNumber) - coordinate.begin();
    const QChar minutesMark = coordinate.contains('\'') ? QChar('\'') : typographicApostrophe;
    const QString minutes = coordinate.section(degreeSign, 1);
    const double value = PMRStringGetDoubleValue(coordinate.sliced(firstDigit))
        + PMRStringGetDoubleValue(minutes) / 60
        + PMRStringGetDoubleValue(minutes.section(minutesMark, 1)) / 3600;
    return coordinate.contains(negativeLetter) ? -value : value;
}

static double coordinate(const QString &s, int part, QChar negativeLetter)
{
    const QStringList parts = coordinates(s);
    if (parts.isEmpty())
        return 0;
    return s.contains(degreeSign) ? degreesMinutesSeconds(parts[part], negativeLetter)
                                  : decimalDegrees(parts[part], negativeLetter);
}

// An address often has a number before its comma, too.
static bool hasWords(const QString &s)
{
    return std::ranges::any_of(s, [](QChar c) { return c.isLetter() && !isHemisphere(c); });
}

bool isGPSGeotagString(const QString &s)
{
    constexpr double pole = 90, dateLine = 180;
    const double latitude = getGPSLatitude(s), longitude = getGPSLongitude(s);
    if (std::fabs(latitude) > pole || std::fabs(longitude) > dateLine)
        return false; // two other numbers, such as the size of a picture
    if (s.contains(degreeSign)) {
        const bool hasLetters = (s.contains('N') || s.contains('S')) && (s.contains('W') || s.contains('E'));
        return hasLetters && s.split(", ").size() == 2;
    }
    return !hasWords(s) && (latitude != 0 || longitude != 0);
}

double getGPSLatitude(const QString &s)
{
    return coordinate(s, 0, 'S');
}

double getGPSLongitude(const QString &s)
{
    return coordinate(s, 1, 'W');
}
