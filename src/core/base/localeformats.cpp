#include "core/base/localeformats.h"

#include <QRegularExpression>

QString mediumDateFormat(const QLocale &locale)
{
    // Also removes the word for "day" that some languages add after the weekday.
    static const QRegularExpression weekday(R"(^dddd[^dMy']*|[\s,،]*dddd(\s*'[^']*'|\s*[^\s'dMy]+)?)");
    return locale.dateFormat(QLocale::LongFormat).remove(weekday).replace("MMMM", "MMM");
}

QString timeFormat(const QLocale &locale, QLocale::FormatType length)
{
    static const QRegularExpression zone(R"(^t+\s*|[\s,]*[\[(]?t+[\])]?$)");
    // Qt doesn't know "B", a part of the day in Taiwan, and would show the letter.
    return locale.timeFormat(length).remove(zone).replace('B', "AP");
}
