/*
 * Checks number texts while people type and converts between them and values, using the signs of
 * the user's locale.
 */
#include "controls/fields/decimalvalidator.h"

#include "core/base/userlocale.h"

#include <algorithm>
#include <cmath>

QValidator::State DecimalValidator::validate(QString &text, int &) const
{
    const QLocale locale = userLocale();
    const QString signs = ".," + locale.decimalPoint() + locale.groupSeparator();
    // An empty text passes, since all_of() is true for it.
    const bool isNumber = std::ranges::all_of(text, [&](QChar c) { return c.isDigit() || signs.contains(c); })
        && text.count(locale.decimalPoint()) <= 1;
    return isNumber ? Acceptable : Invalid;
}

std::optional<double> DecimalValidator::valueOf(const QString &text)
{
    constexpr int groupedDigits = 3;
    const QLocale locale = userLocale();
    qsizetype sign = text.lastIndexOf(locale.decimalPoint());
    if (sign < 0) {
        // With a decimal point and grouping commas, "1,500" is 1500, but "1,5" is 1.5 and "0,500"
        // is 0.5, as no group starts with a zero.
        sign = std::max(text.lastIndexOf('.'), text.lastIndexOf(','));
        const bool canGroup = sign > 0 && text[sign] == locale.groupSeparator() && !text.startsWith('0');
        if (canGroup && text.size() - sign - 1 == groupedDigits)
            sign = -1;
    }
    QByteArray plain;
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (at == sign)
            plain += '.';
        else if (text[at].isDigit())
            plain += char('0' + text[at].digitValue());
    }
    bool isNumber = false;
    const double value = plain.toDouble(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

QString DecimalValidator::textOf(double value)
{
    constexpr double hundredths = 100;
    // 2.346 gives 2.35, and 2.5 stays without a trailing zero.
    return QString::number(std::round(value * hundredths) / hundredths, 'f', QLocale::FloatingPointShortest)
        .replace('.', userLocale().decimalPoint());
}
