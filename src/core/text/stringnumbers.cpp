// Reads numbers at the beginning of texts from outside.
#include "core/text/strings.h"

#include <algorithm>
#include <charconv>
#include <limits>

bool PMRStringIsNumberString(const QString &s)
{
    // Accepts only 0 to 9, and not an empty text, unlike isStringNumeric().
    return !s.isEmpty() && std::all_of(s.begin(), s.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

// Returns the characters that can be part of a number as bytes. Skips a plus sign at the beginning.
static QByteArray numberCharacters(QStringView text, QStringView allowed)
{
    const QStringView trimmed = text.trimmed();
    QByteArray characters;
    // The allowed characters are all ASCII, so the conversion to char loses nothing.
    for (const QChar c : trimmed) {
        if (!allowed.contains(c))
            break;
        characters.append(char(c.unicode()));
    }
    // from_chars() reads a minus sign but no plus sign. "+5" becomes "5", whereas "+-5" stays as
    // it is and so gives no number instead of -5.
    if (characters.startsWith('+') && !characters.startsWith("+-"))
        characters.remove(0, 1);
    return characters;
}

std::optional<qint64> leadingNumber(QStringView text)
{
    // May collect too much, as in "12-3". from_chars() then stops after the 12.
    const QByteArray characters = numberCharacters(text, u"+-0123456789");
    qint64 number = 0;
    const auto read = std::from_chars(characters.begin(), characters.end(), number);
    if (read.ec == std::errc::result_out_of_range) {
        using Limits = std::numeric_limits<qint64>;
        // from_chars() doesn't change the number if it is out of range, so the sign decides which
        // limit to return.
        return characters.startsWith('-') ? Limits::min() : Limits::max();
    }
    return read.ec == std::errc() ? std::optional(number) : std::nullopt;
}

std::optional<double> leadingDouble(QStringView text)
{
    const QByteArray characters = numberCharacters(text, u"+-.0123456789eE");
    double number = 0;
    const auto read = std::from_chars(characters.begin(), characters.end(), number);
    // Unlike in leadingNumber(), a number out of range such as "1e999" gives no result.
    return read.ec == std::errc() ? std::optional(number) : std::nullopt;
}

QString withPlainDigits(QStringView typed)
{
    constexpr char32_t arabicDecimalSign = 0x066B;
    QString plain;
    // Some digits take two UTF-16 units, so this looks at whole code points.
    for (const char32_t c : typed.toUcs4()) {
        if (QChar::isDigit(c))
            plain += QChar('0' + QChar::digitValue(c));
        else
            plain += c == arabicDecimalSign ? QString('.') : QString::fromUcs4(&c, 1);
    }
    return plain;
}

qint32 PMRStringGetIntValue(const QString &s)
{
    using Limits = std::numeric_limits<qint32>;
    const qint64 number = leadingNumber(s).value_or(0);
    // Limits the number before making it smaller: "3000000000" gives 2147483647 and doesn't wrap
    // around.
    return qint32(qBound(qint64(Limits::min()), number, qint64(Limits::max())));
}

qint64 PMRStringGetLongLongValue(const QString &s)
{
    return leadingNumber(s).value_or(0);
}

double PMRStringGetDoubleValue(const QString &s)
{
    return leadingDouble(s).value_or(0);
}
