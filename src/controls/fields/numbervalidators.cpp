/*
 * Restricts fields to digits, either by refusing other input or by removing it, and converts the
 * digits to integers.
 */
#include "controls/fields/numbervalidators.h"

#include "core/text/strings.h"

#include <algorithm>
#include <limits>

QValidator::State VXNumberFormatter::validate(QString &text, int &) const
{
    const bool isDigits = std::ranges::all_of(text.toUcs4(), [](char32_t c) { return QChar::isDigit(c); });
    return isDigits ? Acceptable : Invalid;
}

std::optional<quint64> VXNumberFormatter::valueOf(QStringView digits)
{
    const QString plain = withPlainDigits(digits);
    bool fits = false;
    const quint64 value = plain.toULongLong(&fits);
    return fits && PMRStringIsNumberString(plain) ? std::optional(value) : std::nullopt;
}

int VXNumberFormatter::intOf(QStringView digits)
{
    // 3000000000 gives 2147483647, and an empty text gives 0.
    return int(std::min(valueOf(digits).value_or(0), quint64(std::numeric_limits<int>::max())));
}

QValidator::State VXPureNumberFormatter::validate(QString &text, int &cursor) const
{
    // Goes backward, so that removing a character doesn't shift those still to be checked. "1a2"
    // with the cursor at 2 becomes "12" with the cursor at 1.
    for (qsizetype at = text.size() - 1; at >= 0; --at) {
        if ((text[at] >= '0' && text[at] <= '9') || (at == 0 && text[at] == '-'))
            continue;
        text.remove(at, 1);
        if (at < cursor)
            --cursor;
    }
    return Acceptable;
}
