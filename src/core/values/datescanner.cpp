/*
 * Reads a date by walking through a pattern and the text side by side. scan() splits the pattern
 * into runs of one letter and hands them to field(), which picks a reader. The readers cut what
 * they accept from the front of m_rest and store it in the members, so their order is that of the
 * pattern. Only after a successful scan does scanDate() call date(), which applies AM or PM and
 * lets civilDateTime() reject impossible days.
 */
#include "core/values/datescanner.h"

#include "core/values/dates.h"

#include <cstring>

namespace {

class DateScanner {
public:
    explicit DateScanner(QStringView text)
        : m_rest(text.trimmed())
    {
    }

    bool scan(const char *pattern)
    {
        while (*pattern) {
            const char letter = *pattern;
            int count = 0;
            while (*pattern == letter) {
                ++pattern;
                ++count;
            }
            // The check for the end of the pattern is needed because strchr() also finds the
            // terminating zero, and the last field would then demand its full number of digits.
            const bool touchesNext = *pattern && std::strchr("yMdHhms", *pattern);
            if (!field(letter, count, touchesNext))
                return false;
        }
        // Other text may follow, but a further digit means that the last number was longer than
        // the pattern allows, as in "10:305" for "HH:mm".
        return m_rest.isEmpty() || !isDigit(m_rest.front());
    }

    QDateTime date() const
    {
        int hour = m_hour;
        if (m_half != Half::None) {
            if (hour < 1 || hour > 12)
                return {};
            // 12 AM is hour 0 and 12 PM is hour 12, so 12 has to become 0 before the half day is
            // added.
            hour = hour % 12 + (m_half == Half::PM ? 12 : 0);
        }
        return civilDateTime(m_year, m_month, m_day, hour, m_minute, m_second);
    }

private:
    enum class Half { None, AM, PM };

    // Limited to ASCII, because number() subtracts '0' from the character. Digits of other scripts
    // would give wrong values.
    static bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

    bool field(char letter, int count, bool touchesNext)
    {
        switch (letter) {
        case 'y':
            return year(count, touchesNext);
        case 'M':
            return count > 2 ? monthName() : number(&m_month, count, touchesNext);
        case 'd':
            return number(&m_day, count, touchesNext);
        case 'H':
        case 'h':
            return number(&m_hour, count, touchesNext);
        case 'm':
            return number(&m_minute, count, touchesNext);
        case 's':
            return number(&m_second, count, touchesNext);
        case 'a':
            return half();
        case 'E':
            return !word().isEmpty();
        case ' ':
            return blanks();
        default:
            return literal(QLatin1Char(letter));
        }
    }

    bool number(int *value, int letters, bool touchesNext)
    {
        // In "yyyyMMdd", nothing but the digit count separates the fields, so "20240131" is cut
        // after exactly 4 and 2 digits. A field before a separator takes up to two digits even if
        // the pattern has one letter.
        const int longest = touchesNext ? letters : qMax(letters, 2);
        int digits = 0;
        *value = 0;
        while (digits < longest && digits < m_rest.size() && isDigit(m_rest[digits]))
            *value = *value * 10 + m_rest[digits++].unicode() - '0';
        m_rest = m_rest.sliced(digits);
        return touchesNext ? digits == letters : digits > 0;
    }

    bool year(int letters, bool touchesNext)
    {
        const qsizetype before = m_rest.size();
        // Without a neighbor, up to four digits are taken even for "yy", so a full year is
        // understood there too.
        if (!number(&m_year, touchesNext ? letters : 4, touchesNext))
            return false;
        // 49 becomes 2049 and 50 becomes 1950, while "1999" has used four digits and stays as it
        // is.
        if (letters == 2 && before - m_rest.size() <= 2)
            m_year += m_year < 50 ? 2000 : 1900;
        return true;
    }

    bool monthName()
    {
        static constexpr QStringView names = u"janfebmaraprmayjunjulaugsepoctnovdec";
        const QStringView name = word();
        // Just the first three letters count, so "Sep" and "September" are the same.
        const qsizetype at = name.size() < 3 ? -1 : names.indexOf(name.first(3), 0, Qt::CaseInsensitive);
        // A match inside two names, such as "anf" at 1, isn't a multiple of 3 and is refused. So
        // is -1 for no match, as -1 % 3 is -1.
        m_month = at % 3 == 0 ? int(at / 3) + 1 : 0;
        return m_month != 0;
    }

    bool half()
    {
        const QStringView name = word();
        const bool isPM = name.compare(u"PM", Qt::CaseInsensitive) == 0;
        // Any other word is set to AM as well, but the result is then false and ends the scan.
        m_half = isPM ? Half::PM : Half::AM;
        return isPM || name.compare(u"AM", Qt::CaseInsensitive) == 0;
    }

    QStringView word()
    {
        qsizetype letters = 0;
        while (letters < m_rest.size() && m_rest[letters].isLetter())
            ++letters;
        const QStringView result = m_rest.first(letters);
        m_rest = m_rest.sliced(letters);
        return result;
    }

    bool blanks()
    {
        const qsizetype before = m_rest.size();
        while (!m_rest.isEmpty() && m_rest.front().isSpace())
            m_rest = m_rest.sliced(1);
        // At least one space is required, so a pattern with a time doesn't match a text that ends
        // after the date.
        return m_rest.size() < before;
    }

    bool literal(QChar c)
    {
        if (m_rest.isEmpty() || m_rest.front() != c)
            return false;
        m_rest = m_rest.sliced(1);
        return true;
    }

    // A view into the caller's text, which must outlive the scanner.
    QStringView m_rest;
    // Fields missing from the pattern keep these values: midnight on the first day of the month.
    // There is no year 0 in QDate, so a pattern without a year gives an invalid date.
    int m_year = 0;
    int m_month = 1;
    int m_day = 1;
    int m_hour = 0;
    int m_minute = 0;
    int m_second = 0;
    Half m_half = Half::None;
};

}

QDateTime scanDate(QStringView text, const char *pattern)
{
    DateScanner scanner(text);
    return scanner.scan(pattern) ? scanner.date() : QDateTime();
}
