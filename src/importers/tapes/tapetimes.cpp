/*
 * Parses a UTC time of fixed form by checking each character against a pattern, then counts the
 * seconds since 1970 and has them converted to local catalog time.
 */
#include "importers/tapes/tapetimes.h"

TMTime TapeTimes::operator()(QStringView text) const
{
    static constexpr QStringView form = u"0000-00-00T00:00:00";
    text = text.trimmed();
    // At least one character must follow the 19 of the form, the "Z". Decimals before it are
    // ignored.
    if (text.size() <= form.size() || !text.endsWith('Z'))
        return 0;
    for (qsizetype i = 0; i < form.size(); ++i) {
        const bool isDigit = text[i] >= u'0' && text[i] <= u'9';
        if (form[i] == '0' ? !isDigit : text[i] != form[i])
            return 0;
    }
    const auto number = [text](qsizetype at, qsizetype digits) { return text.sliced(at, digits).toInt(); };
    const QDate date(number(0, 4), number(5, 2), number(8, 2));
    const int hour = number(11, 2), minute = number(14, 2), second = number(17, 2);
    // Second 60 is a leap second and counts as the start of the next minute.
    if (!date.isValid() || hour > 23 || minute > 59 || second > 60)
        return 0;
    constexpr qint64 firstDay = 2440588; // 1970-01-01
    // For 2011-02-16T19:41:32, this is day 15021 and 1297885292 seconds.
    return m_local(((date.toJulianDay() - firstDay) * 24 + hour) * 3600 + minute * 60 + second);
}
