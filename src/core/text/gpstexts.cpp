// Reads positions that people type or paste: N 48°51'24.5", E 2°17'40.2" or 48.8566, 2.3522.
#include "core/text/strings.h"
#include "core/text/stringutils.h"

#include <QRegularExpression>
#include <cmath>

namespace {
struct Angle {
    double degrees = 0; // if the text isn't an angle: the number at its beginning
    bool isAngle = false;
    QChar letter; // N, S, E or W; null if there is none
};

struct Position {
    Angle latitude, longitude;
};

// Maps and encyclopedias use typographic quotes and minus signs.
QString withPlainSigns(QString text)
{
    static constexpr struct {
        QStringView signs;
        QChar plain;
    } table[] = {
        {u"\u2212\u2010\u2011\u2013", u'-'},
        {u"\u2032\u2018\u2019\u02B9\u00B4", u'\''},
        {u"\u2033\u201C\u201D\u02BA", u'"'},
        {u"\u00BA\u02DA", u'°'},
    };
    for (QChar &c : text) {
        for (const auto &row : table)
            c = row.signs.contains(c) ? row.plain : c;
    }
    static const QRegularExpression link("^geo:([^;?]*).*$"); // used by phones and maps
    text = text.replace("''", "\"").simplified().replace(link, "\\1");
    const bool isInParentheses = text.startsWith('(') && text.endsWith(')');
    return isInParentheses ? text.sliced(1, text.size() - 2).trimmed() : text;
}

// Empty if the text doesn't have two parts. The comma between them is optional next to a letter, and between
// two decimal numbers. With decimal commas, people write a semicolon instead.
QStringList partsOf(const QString &text)
{
    static const QRegularExpression behindLetter("(?<=[NSEW]) (?=\\d)"), beforeLetter(" (?=[NSEW] ?\\d)"),
        betweenDecimals(R"(^[+-]?\d+[.,]\d+°?\K (?=[+-]?\d+[.,]\d+°?$))");
    for (const QStringList &parts : {text.split(';'), text.split(", "), text.split(behindLetter),
             text.split(beforeLetter), text.split(betweenDecimals), text.split(',')}) {
        if (parts.size() == 2)
            return parts;
    }
    return {};
}

Angle angleOf(const QString &text)
{
    static const QRegularExpression form(
        R"(^([NSEW]?) ?([+-]?)(\d*[.,]?\d+) ?(?:° ?(?:(\d*[.,]?\d+) ?(?:' ?(?:(\d*[.,]?\d+) ?"?)?)?)?)? ?([NSEW]?)$)");
    const QRegularExpressionMatch match = form.match(text.trimmed());
    const auto number = [&match](int part) { return match.captured(part).replace(',', '.').toDouble(); };
    const double minutes = number(4), seconds = number(5);
    const QString letters = match.captured(1) + match.captured(6);
    if (!match.hasMatch() || letters.size() > 1 || minutes > 60 || seconds > 60)
        return {.degrees = PMRStringGetDoubleValue(text)};
    const double degrees = number(3) + minutes / 60 + seconds / 3600;
    const bool isNegative = match.captured(2) == "-" || letters == "S" || letters == "W";
    return {isNegative ? -degrees : degrees, true, letters.isEmpty() ? QChar() : letters.front()};
}

Position positionOf(const QString &text)
{
    const QStringList parts = partsOf(withPlainSigns(withPlainDigits(text)));
    if (parts.isEmpty())
        return {};
    const Position position = {angleOf(parts[0]), angleOf(parts[1])};
    const auto isAcross = [](const Angle &angle) { return angle.letter == 'E' || angle.letter == 'W'; };
    return isAcross(position.latitude) && !isAcross(position.longitude)
        ? Position{position.longitude, position.latitude}
        : position;
}
}

bool isGPSGeotagString(const QString &s)
{
    constexpr double pole = 90, dateLine = 180;
    const auto [latitude, longitude] = positionOf(s);
    const auto isOneOf = [](QChar letter, QStringView letters) {
        return letter.isNull() || letters.contains(letter);
    };
    const bool isPosition = latitude.isAngle && longitude.isAngle && isOneOf(latitude.letter, u"NS")
        && isOneOf(longitude.letter, u"EW");
    return isPosition && (latitude.degrees != 0 || longitude.degrees != 0)
        && std::fabs(latitude.degrees) <= pole && std::fabs(longitude.degrees) <= dateLine;
}

double getGPSLatitude(const QString &s)
{
    return positionOf(s).latitude.degrees;
}

double getGPSLongitude(const QString &s)
{
    return positionOf(s).longitude.degrees;
}
