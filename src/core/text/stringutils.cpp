/*
 * Small helpers that compare texts, read and write numbers and times, and take names and
 * annotations apart. The functions for "begins with", "contains" and "ends with" hand over to the
 * PMR functions, which know about accents. isEqualToString() compares directly, and
 * reallySameName() adds the composed forms to it. Calls don't depend on each other: the only state
 * that changes is the last pattern of grep(), and each thread has its own.
 */
#include "core/text/stringutils.h"

#include "core/base/format.h"
#include "core/text/macroman.h"
#include "core/text/strings.h"
#include "core/text/textformats.h"

#include <QCryptographicHash>
#include <QRegularExpression>
#include <QtEndian>
#include <algorithm>

static constexpr QChar filledStar(0x2605), hollowStar(0x2606), noRating(0x2013);
static constexpr int mostStars = 5;

static bool isBlank(QChar c)
{
    return c.isSpace();
}

bool stringBeginsWith(const QString &s, const QString &prefix, bool caseSensitive)
{
    return PMRStringBeginsWith(s, prefix, caseSensitive);
}

bool stringBeginsWithExactlyFAST(const QString &s, const QString &prefix)
{
    // A null prefix never matches, but an empty one can. stringBeginsWith() rejects both.
    return !prefix.isNull() && s.startsWith(prefix);
}

bool stringContains(const QString &s, const QString &text, bool caseSensitive)
{
    return PMRStringContains(s, text, caseSensitive);
}

bool stringEndsWith(const QString &s, const QString &suffix, bool caseSensitive)
{
    return PMRStringEndsWith(s, suffix, caseSensitive);
}

bool isEqualToString(const QString &s, const QString &text, bool caseSensitive)
{
    // Null equals nothing here, not even another null. Comparing the sizes first avoids most of
    // the work for different texts.
    return !s.isNull() && !text.isNull() && s.size() == text.size()
        && s.compare(text, caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive) == 0;
}

bool reallySameName(const QString &s, const QString &text)
{
    constexpr auto composed = QString::NormalizationForm_C;
    // Normalizes only if the direct comparison fails. Then "é" is the same as one character or as
    // two.
    return isEqualToString(s, text, false)
        || isEqualToString(s.normalized(composed), text.normalized(composed), false);
}

bool grep(const QString &s, const QString &pattern)
{
    // The same pattern is usually compared with many texts in a row.
    static thread_local QRegularExpression last(QString(),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    if (pattern.isNull())
        return false;
    // A new pattern has to be compiled, so this is done only if it differs from the last one. The
    // options stay as they were set at the beginning.
    if (last.pattern() != pattern)
        last.setPattern(pattern);
    // A pattern with a syntax error matches nothing.
    return last.isValid() && last.match(s).hasMatch();
}

bool isStringNumeric(const QString &s)
{
    // True for an empty text, and for digits of all scripts.
    return std::all_of(s.begin(), s.end(), [](QChar c) { return c.isDigit(); });
}

static int hexDigit(QChar c)
{
    return QStringView(u"0123456789abcdef").indexOf(c.toLower());
}

int hexValue(const QString &s)
{
    if (s.isEmpty() || s.size() > 2)
        return 0;
    // "7" gives 7 and "1F" gives 1 * 16 + 15 = 31. If the second character is no hex digit, only
    // the first counts: "4x" gives 4. A wrong first character counts as 0.
    const int first = qMax(0, hexDigit(s.front()));
    const int last = hexDigit(s.back());
    return s.size() == 1 || last < 0 ? first : first * 16 + last;
}

QString stringFromOSType(quint32 code)
{
    // Puts the lowest byte first in memory on all processors, so that the text begins with it.
    const quint32 bytes = qToLittleEndian(code);
    return fromMacRoman(QByteArrayView(reinterpret_cast<const char *>(&bytes), sizeof bytes));
}

QString sha1FromData(QByteArrayView data)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    hash.addData(data);
    return hash.result().toHex();
}

QString stringFromNumberWithThousands(quint32 number)
{
    return PMRStringMakeGroupedNumberString(number);
}

QString numString(quint32 number, int digits)
{
    // Only fills up with zeros. A number with more digits isn't cut.
    return QString::number(number).rightJustified(digits, '0');
}

QString timeStringForTime(quint64 tenthsOfSeconds)
{
    const quint64 seconds = tenthsOfSeconds / 10;
    // 37235 tenths are 3723 seconds and become "01:02:03-5". Hours don't start again after 24.
    return formatText(
        "%02qu:%02qu:%02qu-%qu", {seconds / 3600, seconds / 60 % 60, seconds % 60, tenthsOfSeconds % 10});
}

static quint32 wholeSeconds(double seconds)
{
    // Converting a double outside the range of quint32 is undefined, so it is limited first.
    // Fractions are dropped.
    return quint32(qBound(0., seconds, double(std::numeric_limits<quint32>::max())));
}

quint32 secondsFromString(const QString &s)
{
    static const QRegularExpression separators("[:.-]");
    const QStringList parts = s.split(separators);
    // The factors are doubles, because many hours times 3600 wouldn't fit into an int. "1:02:03"
    // gives 3600 + 120 + 3 = 3723.
    if (parts.size() == 3)
        return wholeSeconds(3600. * PMRStringGetIntValue(parts[0]) + 60. * PMRStringGetIntValue(parts[1])
            + PMRStringGetIntValue(parts[2]));
    // "2.5 s" has only two parts, so it gets here and gives 2.
    return s.endsWith(" s", Qt::CaseInsensitive) ? wholeSeconds(PMRStringGetDoubleValue(s)) : 0;
}

QString firstWord(const QString &s)
{
    // A text that begins with a blank has an empty first word.
    return s.left(std::find_if(s.begin(), s.end(), isBlank) - s.begin());
}

QString stringNoBlanks(const QString &s)
{
    return QString(s).removeIf(isBlank);
}

QString searchTagStringNoBlanks(const QString &s)
{
    return stringNoBlanks(s).remove('#');
}

QString justTheDigits(const QString &s)
{
    return QString(s).removeIf([](QChar c) { return !c.isDigit(); });
}

QString stringByReplacingReturnsWith(const QString &s, const QString &replacement)
{
    static const QRegularExpression returns("[\r\n]");
    // Replaces each character on its own, so "\r\n" gives the replacement twice.
    return s.split(returns).join(replacement);
}

QString stringByRemovingLeadingAndTrailingBlanks(const QString &s)
{
    if (s.isEmpty())
        return {};
    // Only spaces count here, not tabs or line breaks.
    const auto isNoBlank = [](QChar c) { return c != ' '; };
    const auto first = std::find_if(s.begin(), s.end(), isNoBlank);
    // A text of nothing but spaces becomes a single space, so it stays different from an empty
    // one.
    if (first == s.end())
        return " ";
    // base() points behind the last character that isn't a space, so the difference is the length.
    const auto end = std::find_if(s.rbegin(), s.rend(), isNoBlank).base();
    return QString(first, end - first);
}

QString stringByRemovingSingleQuotes(const QString &s)
{
    // Without the check of the size, a single quote would count as both the opening and the
    // closing one.
    return s.size() >= 2 && s.startsWith('\'') && s.endsWith('\'') ? s.sliced(1, s.size() - 2) : s;
}

QString webSearchStringWithBaseURL(const QString &s, const QString &baseURL)
{
    static const QRegularExpression separators("[ .()_-]");
    QStringList words;
    for (const QString &word : PMRStringStripExtension(s).split(separators, Qt::SkipEmptyParts)) {
        // Drops numbers, such as those of cameras, unless no other word came before.
        // "IMG_2041-Paris 12.jpg" becomes "IMG+Paris", but "2041 Paris" keeps both words.
        if (words.isEmpty() || !isStringNumeric(word))
            words.append(word);
    }
    return baseURL + words.join('+');
}

QString annotationFieldName(const QString &s)
{
    // The first sign counts: "a=b=c" has the name "a" and the value "b=c".
    const qsizetype sign = s.indexOf('=');
    return sign < 0 ? QString() : s.first(sign);
}

QString annotationFieldValue(const QString &s)
{
    const qsizetype sign = s.indexOf('=');
    // Null both without a sign and with nothing after it, so callers can't tell these apart by the
    // value.
    return sign < 0 || sign + 1 == s.size() ? QString() : s.sliced(sign + 1);
}

int countOccurencesOfString(const QString &s, const QString &text)
{
    if (text.isEmpty())
        return 0;
    // Counts by how much shorter the text gets. Removing "abc" from "abcabca" leaves 1 of 7
    // characters, and 6 / 3 = 2. Occurrences that overlap count once.
    return int((s.size() - QString(s).remove(text).size()) / text.size());
}

QString ratingString(int rating)
{
    if (rating < 0)
        return noRating;
    // A rating of 3 gives three filled stars and two hollow ones. Above 5, there are only filled
    // ones.
    return QString(rating, filledStar) + QString(qMax(0, mostStars - rating), hollowStar);
}

QString feColonNameForString(const QString &shownName)
{
    return QString(shownName).replace('/', ':');
}

QString feDisplayStringForColonName(const QString &diskName)
{
    return QString(diskName).replace(':', '/');
}
