/*
 * Turns texts from XMP into rationals, GPS coordinates and pixel sizes. Unusable text gives 0, or
 * leaves the coordinate as it was, because that is assigned only after the checks.
 */
#include "metadata/xmp/xmpvalues.h"

#include "catalog/media/mediaformats.h"
#include "catalog/records/exifvalues.h"
#include "core/text/strings.h"

// Each half of a rational has to fit into 16 bits.
static constexpr qint64 largest = 65535;

PackedRational exifConvGetRationalFromString(const QString &text)
{
    const qsizetype slash = text.indexOf('/');
    // A plain number such as "5" gives 0, too; it must be "5/1".
    if (slash < 0)
        return 0;
    const qint64 numerator = leadingNumber(QStringView(text).first(slash)).value_or(0);
    const qint64 denominator = leadingNumber(QStringView(text).sliced(slash + 1)).value_or(0);
    if (numerator < 0 || denominator < 0)
        return 0;
    if (numerator <= largest && denominator <= largest)
        return makeRational(quint16(numerator), quint16(denominator));
    // Too large for 16 bits, so the quotient is converted instead: 144000/2000 becomes 72. A zero
    // denominator is caught before dividing.
    return denominator == 0 ? 0 : convDoubletoRational(double(numerator) / double(denominator));
}

void xmpParseGPSCoordinate(const QString &text, ExifCoordinate *coordinate)
{
    constexpr int fullCircle = 360, sixty = 60, hundredths = 100;
    if (text.size() < 3)
        return;
    const char letter = text.back().toUpper().toLatin1();
    const bool hasLetter = letter != 0 && QByteArrayView("NSEW").contains(letter);
    // Without a letter, the reference already in `coordinate` stays, so callers can set it
    // beforehand.
    const char reference = hasLetter ? letter : coordinate->reference;
    const QStringView numbers = QStringView(text).chopped(hasLetter ? 1 : 0);
    const qsizetype comma = numbers.indexOf(',');
    if (comma < 0) {
        // Without a comma, the text must have a decimal point: "48.5N" is read, "48N" is ignored.
        const std::optional<double> angle = text.contains('.') ? leadingDouble(numbers) : std::nullopt;
        if (!angle || std::abs(*angle) > fullCircle)
            return;
        *coordinate = exifConvertDoubleToCoordinates(*angle);
        coordinate->reference = reference;
        return;
    }
    const qint64 degrees = leadingNumber(numbers.first(comma)).value_or(0);
    const QStringView rest = numbers.sliced(comma + 1);
    const qsizetype secondComma = rest.indexOf(',');
    const double minutes = leadingDouble(rest.first(secondComma < 0 ? rest.size() : secondComma)).value_or(0);
    if (degrees < 0 || degrees > fullCircle || minutes < 0 || minutes > sixty)
        return;
    const int wholeMinutes = int(minutes);
    // The fraction of the minutes becomes hundredths of a second: 30.5 minutes give 3000/100,
    // which is 30 seconds. The numerator stays below 6000 and fits.
    PackedRational seconds = makeRational(quint16((minutes - wholeMinutes) * sixty * hundredths), hundredths);
    // A third number, as in "48,30,15N", replaces the seconds from the fraction.
    if (secondComma >= 0) {
        const qint64 told = leadingNumber(rest.sliced(secondComma + 1)).value_or(0);
        if (told < 0 || told > sixty)
            return;
        seconds = makeRational(quint16(told), 1);
    }
    *coordinate = {
        makeRational(quint16(degrees), 1), makeRational(quint16(wholeMinutes), 1), seconds, reference};
}

quint32 xmpConvertUnitToPixel(double value, const QString &unit)
{
    static constexpr struct {
        const char *unit;
        double pixels;
    } table[] = {
        {"pixel", 1},
        {"mm", pointsPerMillimetre},
        {"millimeters", pointsPerMillimetre},
        {"inch", 72},
        {"inches", 72},
        {"pica", 15.940224},
        {"point", 1.328352013},
    };
    for (const auto &row : table) {
        // Limited before the cast, since a double outside the range of quint32 has no defined
        // result. Negative sizes become 0 and fractions are cut off; 2 inches give 144.
        if (unit.compare(QLatin1String(row.unit), Qt::CaseInsensitive) == 0)
            return quint32(qBound(0.0, value * row.pixels, double(UINT32_MAX)));
    }
    return 0;
}
