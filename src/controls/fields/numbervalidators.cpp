#include "controls/fields/numbervalidators.h"

#include <algorithm>

QValidator::State VXNumberFormatter::validate(QString &text, int &) const
{
    const bool isDigits = std::ranges::all_of(text.toUcs4(), [](char32_t c) { return QChar::isDigit(c); });
    return isDigits ? Acceptable : Invalid;
}

std::optional<quint64> VXNumberFormatter::valueOf(QStringView digits)
{
    QByteArray plain;
    for (const char32_t c : digits.toUcs4()) {
        if (!QChar::isDigit(c))
            return {};
        plain += char('0' + QChar::digitValue(c));
    }
    bool fits = false;
    const quint64 value = plain.toULongLong(&fits);
    return fits ? std::optional(value) : std::nullopt;
}

QValidator::State VXPureNumberFormatter::validate(QString &text, int &cursor) const
{
    for (qsizetype at = text.size() - 1; at >= 0; --at) {
        if ((text[at] >= '0' && text[at] <= '9') || (at == 0 && text[at] == '-'))
            continue;
        text.remove(at, 1);
        if (at < cursor)
            --cursor;
    }
    return Acceptable;
}
