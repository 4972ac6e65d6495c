/*
 * Turns a freely written date into a QDateTime by taking numbers, words and separators off the
 * front of the text. What was found before decides how the next piece is read: a period can
 * separate hours and minutes after a date, but not before it. A piece that fits nowhere ends the
 * reading, and the text is no date. date() may be called only after read() has returned true,
 * because a spelled-out date needs two collected numbers. The two functions at the end share this
 * reader, one for the date itself and one to test the order of day and month.
 */
#include "importers/lines/writtendate.h"

#include "core/values/dates.h"

#include <vector>

namespace {

// In English, German, French and Italian, without accents, as foldedWord() returns them. The first letters of
// a name are enough.
constexpr QStringView monthNames[] = {u" january januar janner janvier gennaio",
    u" february februar feber fevrier febbraio", u" march marz mrz mars marzo", u" april avril aprile",
    u" may mai maggio", u" june juni juin giugno", u" july juli juillet luglio", u" august aout agosto",
    u" september septembre settembre", u" october oktober octobre ottobre", u" november novembre",
    u" december dezember decembre dicembre"};
// Words are looked up with a space before them, so each of these strings has to begin with one.
// Without it, the first name of a line would merge with the last name of the line before.
constexpr QStringView weekdayNames = u" monday tuesday wednesday thursday friday saturday sunday"
                                     " montag dienstag mittwoch donnerstag freitag samstag sonnabend sonntag"
                                     " lundi mardi mercredi jeudi vendredi samedi dimanche"
                                     " lunedi martedi mercoledi giovedi venerdi sabato domenica";
// These are compared as whole words, so the list needs a space at both ends. The "t" is for times
// such as "2005-07-03T14:05".
constexpr QStringView otherWords =
    u" at on of the st nd rd th t am um uhr den der le du de a er il del alle ore ";

QString foldedWord(QStringView word)
{
    // Form D splits an accented letter into the letter and its mark, which is then removed: "März"
    // becomes "marz".
    QString folded = word.toString().toLower().normalized(QString::NormalizationForm_D);
    return folded.removeIf([](QChar c) { return c.isMark(); });
}

int monthOf(const QString &word) // 0 for none
{
    constexpr qsizetype fewestLetters = 3;
    // The first month with a matching name wins. "juil" is found at index 6 and gives 7, while
    // "jui" already matches "juin" and gives 6.
    const auto found = std::find_if(std::begin(monthNames), std::end(monthNames),
        [&word](QStringView names) { return names.contains(' ' + word); });
    const bool isMonth = word.size() >= fewestLetters && found != std::end(monthNames);
    return isMonth ? int(found - std::begin(monthNames)) + 1 : 0;
}

class DateWords {
public:
    DateWords(QStringView text, NumericDate order)
        : m_rest(text)
        , m_order(order)
    {
    }

    bool read()
    {
        while (!m_rest.isEmpty()) {
            const QChar c = m_rest.front();
            bool isKnown = true;
            // The order matters. The first two change nothing unless they succeed, so the next one
            // starts at the same digit. readDayOrYear() accepts a lone number and has to be last.
            if (isDigit(c))
                isKnown = readTime() || readNumericDate() || readDayOrYear();
            else if (c.isLetter())
                isKnown = readWord();
            else if (m_hasTime && (c == '+' || c == '-') && m_rest.size() > 1 && isDigit(m_rest[1]))
                isKnown = readZone();
            else if (c.isSpace() || QStringView(u".,-/()").contains(c))
                m_rest = m_rest.sliced(1);
            else
                return false;
            if (!isKnown)
                return false;
        }
        // A numeric date has set the year. With a month's name, the two numbers are the day and
        // the year, so "July 2005" isn't enough.
        return m_year || (m_month && m_numbers.size() == 2);
    }

    NumericDate order() const { return m_order; } // the order in which the date was read

    QDateTime date() const
    {
        const auto [year, month, day] = m_year ? std::tuple(m_year, m_month, m_day) : spelledOut();
        // 12 AM becomes 0, 12 PM stays 12 and 2 PM becomes 14. An hour above 12 is kept, even if
        // AM or PM follows.
        const int hour = m_half && m_hour <= 12 ? m_hour % 12 + (m_half == 'p' ? 12 : 0) : m_hour;
        const QDateTime date = civilDateTime(year, month, day, hour, m_minute, m_second);
        if (!m_hasZone || !date.isValid())
            return date;
        // East of UTC, clocks are ahead, so the offset is subtracted: "14:05 +0200" is 12:05 in
        // UTC.
        return civilFromUnixTime(date.toSecsSinceEpoch() - m_zone);
    }

private:
    struct Number {
        int value = 0;
        qsizetype digits = 0;

        int asYear() const // 0 for none
        {
            // Two digits cover 1950 to 2049: "49" is 2049 and "50" is 1950. Three digits, or more
            // than four, are no year.
            if (digits > 2)
                return digits == 4 ? value : 0;
            return value + (value < 50 ? 2000 : 1900);
        }
        bool isYear() const { return digits == 4 || value > 31; }
    };

    static bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

    // Moves rest behind the digits. Without a digit, rest stays as it is and digits is 0, which
    // callers use to tell a missing number from a zero.
    static Number takeNumber(QStringView &rest)
    {
        constexpr int largest = 1'000'000; // too large for any part of a date
        Number number;
        // Limiting the value at each step keeps the multiplication within an int, however many
        // digits follow. The count of digits stays exact.
        for (; number.digits < rest.size() && isDigit(rest[number.digits]); ++number.digits)
            number.value = qMin(largest, number.value * 10 + rest[number.digits].unicode() - '0');
        rest = rest.sliced(number.digits);
        return number;
    }

    static bool take(QStringView &rest, QStringView oneOf)
    {
        if (rest.isEmpty() || !oneOf.contains(rest.front()))
            return false;
        rest = rest.sliced(1);
        return true;
    }

    // Reads "14:05", "14:05:33.250" or "14h05" and, after a date, also "14.05".
    bool readTime()
    {
        // Before a date, "14.05" may be the beginning of "14.05.2005", so a period isn't accepted
        // there.
        const bool isAfterDate = m_year || (m_month && m_numbers.size() == 2);
        QStringView rest = m_rest;
        const Number hour = takeNumber(rest);
        if (m_hasTime || hour.digits > 2 || !take(rest, isAfterDate ? u":.hH" : u":hH"))
            return false;
        const Number minute = takeNumber(rest);
        if (minute.digits != 2)
            return false;
        m_hour = hour.value;
        m_minute = minute.value;
        m_hasTime = true;
        // Set here and again after the seconds. If no two-digit seconds follow, the separator is
        // left for read(), as in "14:05.".
        m_rest = rest;
        if (take(rest, u":.")) {
            const Number second = takeNumber(rest);
            if (second.digits == 2) {
                m_second = second.value;
                // Fractions of a second are read and dropped.
                if (take(rest, u".,"))
                    takeNumber(rest);
                m_rest = rest;
            }
        }
        return true;
    }

    // Needs three numbers with the same separator between them; spaces may follow it, as in "3. 7.
    // 2005". "3. Juli 2005" fails at the second number, and the 3 is then read as a day.
    bool readNumericDate()
    {
        QStringView rest = m_rest;
        const Number first = takeNumber(rest);
        const QChar separator = rest.isEmpty() ? QChar() : rest.front();
        if (m_year || m_month || !take(rest, u"./-"))
            return false;
        rest = rest.trimmed();
        const Number second = takeNumber(rest);
        if (!second.digits || !take(rest, QStringView(&separator, 1)))
            return false;
        rest = rest.trimmed();
        const Number third = takeNumber(rest);
        if (!third.digits)
            return false;
        m_rest = rest;
        const bool beginsWithYear = first.isYear();
        // The preferred order gives way if it would make a month greater than 12. "27/03/2005"
        // read as month first is turned round to day 27, month 3, and "03.27.2005" becomes month
        // 3, day 27 despite its periods.
        bool beginsWithDay = separator == '.' || m_order == NumericDate::DayFirst;
        if (beginsWithDay ? second.value > 12 : first.value > 12)
            beginsWithDay = !beginsWithDay;
        // A date that begins with the year says nothing about the order of the others, so m_order
        // keeps its value.
        if (!beginsWithYear)
            m_order = beginsWithDay ? NumericDate::DayFirst : NumericDate::MonthFirst;
        m_year = beginsWithYear ? first.asYear() : third.asYear();
        m_month = !beginsWithYear && !beginsWithDay ? first.value : second.value;
        m_day = beginsWithYear ? third.value : beginsWithDay ? first.value : second.value;
        return true;
    }

    bool readDayOrYear()
    {
        m_numbers.push_back(takeNumber(m_rest));
        // Fails for a third number, and for a number after a numeric date that isn't a time.
        return !m_year && m_numbers.size() <= 2;
    }

    // For a date with a month's name.
    std::tuple<int, int, int> spelledOut() const
    {
        // "2005 July 3" begins with the year, "3 July 2005" and "July 3, 05" don't. The numbers
        // are in the order of the text, wherever the month was.
        const bool beginsWithYear = m_numbers[0].isYear();
        return {m_numbers[beginsWithYear ? 0 : 1].asYear(), m_month, m_numbers[beginsWithYear ? 1 : 0].value};
    }

    bool readWord()
    {
        qsizetype letters = 0;
        // Marks count as part of the word, because an accent may be a character of its own.
        while (letters < m_rest.size() && (m_rest[letters].isLetter() || m_rest[letters].isMark()))
            ++letters;
        const QStringView written = m_rest.first(letters);
        const QString word = foldedWord(written);
        m_rest = m_rest.sliced(letters);

        // Has to come before the search in otherWords, which also has "am" and "a" for German and
        // French. Before a time, they are such words: "am 3. Juli".
        if (m_hasTime && !m_half && (word == "am" || word == "pm" || word == "a" || word == "p")) {
            m_half = word.front().toLatin1();
            if (m_rest.startsWith(u".m", Qt::CaseInsensitive))
                m_rest = m_rest.sliced(2);
            return true;
        }
        if (m_hasTime && (word == "z" || word == "utc" || word == "gmt")) {
            m_hasZone = true;
            return true;
        }
        // In "mar 5 juil 2005", "mar" is first taken for March and then replaced by July. After
        // another month's name, a second one isn't accepted as a month.
        if (const int month = monthOf(word); month && (!m_month || m_mayBeTuesday)) {
            m_mayBeTuesday = word == "mar"; // short for March, but also for mardi and martedì (Tuesday)
            m_month = month;
            return !m_year;
        }
        // Other zones in capitals, such as "CEST", are accepted but not converted, since m_hasZone
        // stays false.
        const bool isZone = m_hasTime && letters >= 3 && letters <= 4 && written.toString().isUpper();
        const bool isWeekday = word.size() > 1 && weekdayNames.contains(' ' + word);
        return isWeekday || isZone || otherWords.contains(' ' + word + ' ');
    }

    // "+0200", "-05:00"
    bool readZone()
    {
        const bool isWest = m_rest.front() == '-';
        m_rest = m_rest.sliced(1);
        const Number hours = takeNumber(m_rest);
        // "+0530" is 530, which gives 5 * 60 + 30 = 330 minutes. With one or two digits, the
        // number is the hours, and minutes may follow a colon.
        int minutes = hours.digits > 2 ? hours.value / 100 * 60 + hours.value % 100 : hours.value * 60;
        if (hours.digits <= 2 && take(m_rest, u":"))
            minutes += takeNumber(m_rest).value;
        m_hasZone = true;
        m_zone = (isWest ? -60 : 60) * qint64(minutes);
        return hours.digits <= 4;
    }

    QStringView m_rest;
    NumericDate m_order;
    std::vector<Number> m_numbers;
    // Set by a numeric date only. While it is 0, date() uses the month's name and m_numbers.
    int m_year = 0;
    int m_month = 0;
    int m_day = 0;
    bool m_mayBeTuesday = false;
    bool m_hasTime = false;
    int m_hour = 0;
    int m_minute = 0;
    int m_second = 0;
    // 'a' or 'p', or 0 for a 24-hour time.
    char m_half = 0;
    bool m_hasZone = false;
    qint64 m_zone = 0; // seconds east of UTC
};

}

static constexpr qsizetype longestDate = 80;

QDateTime writtenDate(QStringView text, NumericDate order)
{
    DateWords words(text, order);
    return text.size() <= longestDate && words.read() ? words.date() : QDateTime();
}

bool canOnlyBe(NumericDate order, QStringView text)
{
    // Reads the text with the opposite order as the preferred one. If order() still returns the
    // wanted order, the text itself has forced it. "03/07/2005" fits both and gives false.
    DateWords words(text, order == NumericDate::DayFirst ? NumericDate::MonthFirst : NumericDate::DayFirst);
    return text.size() <= longestDate && words.read() && words.order() == order && words.date().isValid();
}
