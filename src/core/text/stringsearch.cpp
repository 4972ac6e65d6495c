// Compares and searches texts by what people see: a letter with an accent is the same whether it is stored as
// one character or two. Few texts have such letters. So a simple comparison comes first, and only the texts
// that need it are normalized.
#include "core/text/strings.h"

#include <QList>
#include <algorithm>

static bool isAscii(QChar c)
{
    return c.unicode() < 0x80;
}

static bool isAscii(const QString &s)
{
    return std::all_of(s.begin(), s.end(), [](QChar c) { return isAscii(c); });
}

static char16_t foldedAscii(QChar c)
{
    // Folds only A to Z. Other letters are folded in compareDecomposed().
    const char16_t code = c.unicode();
    return code >= u'A' && code <= u'Z' ? code + (u'a' - u'A') : code;
}

static int order(bool smaller)
{
    return smaller ? -1 : 1;
}

static int compareDecomposed(QStringView a, QStringView b, bool caseSensitive)
{
    const auto codePoints = [caseSensitive](QStringView s) {
        // Compares code points instead of UTF-16 units, so characters above U+FFFF come after all
        // others. Case is folded after accents have been separated from their letters.
        QList<uint> codes = s.toString().normalized(QString::NormalizationForm_D).toUcs4();
        if (!caseSensitive)
            std::transform(
                codes.begin(), codes.end(), codes.begin(), [](uint c) { return QChar::toCaseFolded(c); });
        return codes;
    };
    const QList<uint> one = codePoints(a), other = codePoints(b);
    return one == other ? 0 : order(one < other);
}

int PMRStringCompare(const QString &a, const QString &b, bool caseSensitive)
{
    // Two null strings are equal. If only a is null, this is 0 - 1, so a comes first.
    if (a.isNull() || b.isNull())
        return int(b.isNull()) - int(a.isNull());
    const QStringView one(a), other(b);
    const qsizetype common = qMin(one.size(), other.size());
    // Where decomposing has to begin if the texts differ at a character that isn't ASCII. The
    // ASCII letter itself is included, because an accent may follow it. For "cafe" + U+0301 and
    // "café" with a single é, the difference is at 3 and the last common ASCII position is 2. From
    // the "f" on, both are equal when decomposed.
    qsizetype lastAscii = 0; // a letter can only change because of what follows it
    for (qsizetype at = 0; at < common; ++at) {
        const bool plain = isAscii(one[at]) && isAscii(other[at]);
        if (plain)
            lastAscii = at;
        // Identical characters need no folding or normalizing, even if they aren't ASCII.
        if (one[at] == other[at])
            continue;
        if (!plain)
            return compareDecomposed(one.sliced(lastAscii), other.sliced(lastAscii), caseSensitive);
        const char16_t first = caseSensitive ? one[at].unicode() : foldedAscii(one[at]);
        const char16_t second = caseSensitive ? other[at].unicode() : foldedAscii(other[at]);
        if (first != second)
            return order(first < second);
    }
    // No difference in the common part, so the shorter text comes first.
    return one.size() == other.size() ? 0 : order(one.size() < other.size());
}

bool PMRStringContinuesLetter(QChar c)
{
    constexpr char16_t firstMark = 0x300;
    constexpr int voicingMark = 8, firstAccent = 200; // combining classes
    // There are no combining marks below U+0300, so this answers quickly for most Latin text.
    if (c.unicode() < firstMark)
        return false;
    const bool restOfHangul = c.unicode() >= 0x1160 && c.unicode() <= 0x11FF;
    // U+0301, an acute accent, has class 230 and continues its letter. Thai tone marks have class
    // 107 and don't.
    return restOfHangul || c.combiningClass() == voicingMark || c.combiningClass() >= firstAccent;
}

static bool letterEndsAt(QStringView s, qsizetype at)
{
    // The end of the text also ends a letter, so callers may pass a position behind the last
    // character.
    return at >= s.size() || !PMRStringContinuesLetter(s[at]);
}

static Qt::CaseSensitivity sensitivity(bool caseSensitive)
{
    return caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
}

// Doesn't find an "e" that is part of a decomposed "é".
static qsizetype plainPosition(QStringView s, QStringView pattern, qsizetype start, bool caseSensitive)
{
    // One less than the start, because each round searches from the next position. In "e" + U+0301
    // + "e", an "e" is found at 0 but belongs to an accented letter, so the result is 2.
    qsizetype at = start - 1;
    do
        at = s.indexOf(pattern, at + 1, sensitivity(caseSensitive));
    while (at >= 0 && !letterEndsAt(s, at + pattern.size()));
    return at;
}

static QString composed(const QString &s)
{
    return s.normalized(QString::NormalizationForm_C);
}

// For texts that change when they are composed. The result is a position in the original text.
static qsizetype positionInDecomposed(
    const QString &s, const QString &pattern, qsizetype start, bool caseSensitive)
{
    // Composes letter by letter and notes for each resulting unit where its letter began. "e" +
    // U+0301 + "x" becomes "éx" with the sources 0 and 2, so an "x" found at 1 is reported at 2.
    QString text;
    QList<qsizetype> sources;
    for (qsizetype at = start; at < s.size();) {
        qsizetype end = at + 1;
        while (!letterEndsAt(s, end))
            ++end;
        text += composed(s.sliced(at, end - at));
        // Fills only the new entries. If a letter still has several units after composing, they
        // all point to its beginning.
        sources.resize(text.size(), at);
        at = end;
    }
    const qsizetype found = plainPosition(text, pattern, 0, caseSensitive);
    return found < 0 ? -1 : sources[found];
}

qsizetype PMRStringPosition(const QString &s, const QString &pattern, qsizetype start, bool caseSensitive)
{
    // An empty pattern is never found, so PMRStringContains() is false for it too.
    if (pattern.isEmpty() || start < 0 || start >= s.size())
        return -1;
    // Composing can't change an ASCII pattern, and plainPosition() already skips letters with an
    // accent after them, so nothing has to be normalized.
    if (isAscii(pattern))
        return plainPosition(s, pattern, start, caseSensitive);
    // If composing leaves the text as it is, positions need no translation.
    if (composed(s) == s)
        return plainPosition(s, composed(pattern), start, caseSensitive);
    return positionInDecomposed(s, composed(pattern), start, caseSensitive);
}

qsizetype PMRStringPositionUltraFast(const QString &s, const QString &pattern, qsizetype start)
{
    if (pattern.isEmpty() || start < 0)
        return -1;
    // After a partial match, the scan doesn't go back, so "AAB" isn't found in "AAAB".
    qsizetype matched = 0;
    for (qsizetype at = start; at < s.size(); ++at) {
        matched = s[at] == pattern[matched] ? matched + 1 : 0;
        if (matched == pattern.size())
            return at - matched + 1;
    }
    return -1;
}

bool PMRStringContains(const QString &s, const QString &pattern, bool caseSensitive)
{
    return PMRStringPosition(s, pattern, 0, caseSensitive) >= 0;
}

bool PMRStringBeginsWith(const QString &s, const QString &prefix, bool caseSensitive)
{
    // "e" isn't the beginning of a decomposed "é", although its first character is the same.
    const auto begins = [caseSensitive](const QString &text, const QString &start) {
        return text.startsWith(start, sensitivity(caseSensitive)) && letterEndsAt(text, start.size());
    };
    if (prefix.isEmpty())
        return false;
    // Only a prefix with other characters than ASCII can be stored in two ways, so only then is a
    // second try worth its time.
    return begins(s, prefix) || (!isAscii(prefix) && begins(composed(s), composed(prefix)));
}

bool PMRStringEndsWith(const QString &s, const QString &suffix, bool caseSensitive)
{
    if (suffix.isEmpty())
        return false;
    // Needs no letterEndsAt(), because a suffix reaches to the end of the text.
    return s.endsWith(suffix, sensitivity(caseSensitive))
        || (!isAscii(suffix) && composed(s).endsWith(composed(suffix), sensitivity(caseSensitive)));
}

bool PMRStringEndsWithEitherCString(const QString &s, const char *one, const char *other, int count)
{
    if (s.isNull() || s.size() < count)
        return false;
    const QStringView end = QStringView(s).last(qMax(0, count));
    for (int i = 0; i < count; ++i) {
        // Each position may match either string, so ".jpg" and ".JPG" together also accept ".Jpg".
        // Both need at least `count` characters. With a count of 0, any text that isn't null
        // matches.
        if (end[i] != QLatin1Char(one[i]) && end[i] != QLatin1Char(other[i]))
            return false;
    }
    return true;
}

qsizetype PMRStringCountCharacter(const QString &s, QChar c)
{
    return s.count(c);
}
