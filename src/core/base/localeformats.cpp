#include "core/base/localeformats.h"

#include <QRegularExpression>

QString mediumDateFormat(const QLocale &locale)
{
    // Also removes the word for "day" that some languages add after the weekday.
    static const QRegularExpression weekday(R"(^dddd[^dMy']*|[\s,،]*dddd(\s*'[^']*'|\s*[^\s'dMy]+)?)");
    return locale.dateFormat(QLocale::LongFormat).remove(weekday).replace("MMMM", "MMM");
}

QString numericDateFormat(const QLocale &locale)
{
    const QString pattern = locale.dateFormat(QLocale::ShortFormat);
    static const QRegularExpression order(R"(^[^dMy]*(d|M|y)+[^dMy]*?([-./])[^dMy]*(d|M|y)+[^dMy]+(d|M|y)+)");
    const QRegularExpressionMatch parts = order.match(pattern);
    if (!parts.hasMatch() || pattern.contains("MMM"))
        return "yyyy-MM-dd";
    const auto part = [&](int index) {
        const QString letter = parts.captured(index);
        return letter.repeated(letter == u"y" ? 4 : 2);
    };
    return part(1) + parts.captured(2) + part(3) + parts.captured(2) + part(4);
}

QString timeFormat(const QLocale &locale, QLocale::FormatType length)
{
    static const QRegularExpression zone(R"(^t+\s*|[\s,]*[\[(]?t+[\])]?$)");
    // Qt doesn't know "B", a part of the day in Taiwan, and would show the letter.
    return locale.timeFormat(length).remove(zone).replace('B', "AP");
}
