/*
 * Turns an item's time into the date text of a list, in one of eight forms. Forms 0 and 1 go
 * through QLocale, while the others fill a fixed pattern digit by digit. ListDates sits on top and
 * formats again only when the time differs from the previous one.
 */
#include "export/lists/listdates.h"

#include "core/base/localeformats.h"
#include "core/base/userlocale.h"

static QString dateOfLocale(const QDateTime &date, QLocale::FormatType style)
{
    const QLocale locale = userLocale();
    return locale.toString(date, locale.dateFormat(style) + ' ' + timeFormat(locale, QLocale::ShortFormat));
}

// Replaces each run of a letter with that part of the date, with as many digits as there are letters.
// QDateTime::toString() would take longer than everything else in the list.
static QString datedPattern(QLatin1StringView pattern, const KVDateTimeRec &date)
{
    const auto part = [&date](char letter) {
        switch (letter) {
        case 'y':
            return date.year;
        case 'M':
            return date.month;
        case 'd':
            return date.day;
        case 'H':
            return date.hour;
        case 'm':
            return date.minute;
        default:
            return date.second;
        }
    };
    QString text = pattern;
    // Goes backwards because the digits come off the number from the lowest up: for 2024, "yyyy"
    // is filled with 4, 2, 0 and 2. A short number gets leading zeros, so month 3 in "MM" becomes
    // "03".
    for (qsizetype end = text.size(); end > 0;) {
        const QLatin1Char letter = pattern[end - 1];
        if (!QChar(letter).isLetter()) {
            --end;
            continue;
        }
        for (int digits = part(letter.toLatin1()); end > 0 && pattern[end - 1] == letter; digits /= 10)
            text[--end] = QChar('0' + digits % 10);
    }
    return text;
}

QString exportMakeDateTimeString(MacSeconds seconds, int form)
{
    if (seconds == 0)
        return "-";
    if (form == 0 || form == 1)
        return dateOfLocale(
            convMacDateTimeToCFDateRef(seconds), form == 0 ? QLocale::LongFormat : QLocale::ShortFormat);
    // The two locale forms have no entry here, so form 2 takes the first pattern and form 7 the
    // last.
    static constexpr const char *patterns[listDateForms - 2] = {"dd.MM.yyyy, HH:mm", "yyyy:MM:dd:HH:mm",
        "yyyy:MM:dd", "dd.MM.yyyy", "MM/dd/yyyy", "yyyy-MM-dd HH:mm:ss"};
    return datedPattern(QLatin1StringView(patterns[form - 2]), KVSecondsToDate(seconds));
}

QString ListDates::text(MacSeconds seconds)
{
    // The initial state, 0 with "-", is already a valid pair, so a first item without a date needs
    // no formatting.
    if (seconds != std::exchange(m_last, seconds))
        m_lastText = exportMakeDateTimeString(seconds, m_form);
    return m_lastText;
}
