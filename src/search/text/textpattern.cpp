/*
 * Compares a search text with stored texts, by folded bytes or as a regular expression. The
 * constructor reduces negated comparisons to positive ones and prepares the search text once. Both
 * matches() functions deal with empty texts first and leave everything but expressions to
 * compareUtf8(), which tries a quick search before it folds the stored text. finds() knows nothing
 * of negation, which matches() applies to the result.
 */
#include "search/text/textpattern.h"

#include "core/text/macroman.h"
#include "core/text/strings.h"

quint16 positiveComparison(quint16 comparison)
{
    if (comparison == FindText::IsNot)
        return FindText::Is;
    return comparison == FindText::DoesntContain ? quint16(FindText::Contains) : comparison;
}

QRegularExpression searchExpression(const QString &text)
{
    return QRegularExpression(text.normalized(QString::NormalizationForm_C),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
}

// m_negated is derived from m_comparison, so that field must stay declared first. IsNot, for
// example, becomes Is with m_negated set.
TextPattern::TextPattern(const QString &text, quint16 comparison, LetterRules rules)
    : m_comparison(positiveComparison(comparison))
    , m_negated(m_comparison != comparison)
    , m_folder(rules)
{
    if (comparison == FindText::Regex) {
        m_expression = searchExpression(text);
        m_expression.optimize();
        return;
    }
    m_folded = m_folder.fold(text);
    m_isPlain = rules.ignoreCase && isAscii(m_folded);
}

bool TextPattern::matches(QByteArrayView text, TextEncoding encoding) const
{
    // An empty search text matches nothing, not even when negated. An empty stored text matches
    // only negated patterns, so even the expression ".*" doesn't find it.
    if (text.isEmpty() || (m_folded.isEmpty() && m_comparison != FindText::Regex))
        return m_negated && !m_folded.isEmpty();
    // ASCII bytes mean the same in both encodings and needn't be converted.
    if (encoding == TextEncoding::MacRoman && !isAscii(text))
        return matches(fromMacRoman(text));
    if (m_comparison == FindText::Regex)
        return matches(PMRStringFromUTF8(text));
    return compareUtf8(text) != m_negated;
}

bool TextPattern::matches(QStringView text) const
{
    if (text.isEmpty() || (m_folded.isEmpty() && m_comparison != FindText::Regex))
        return m_negated && !m_folded.isEmpty();
    if (m_comparison == FindText::Regex)
        return m_expression.isValid()
            && m_expression.match(text.toString().normalized(QString::NormalizationForm_C)).hasMatch();
    return compareUtf8(text.toUtf8()) != m_negated;
}

// Most texts are plain ASCII and needn't be folded.
bool TextPattern::compareUtf8(QByteArrayView utf8) const
{
    if (m_isPlain && finds(utf8, false))
        return true;
    // If case is ignored, folding can't help with an ASCII text: a plain pattern has been tried
    // already, and any other contains bytes that aren't in the text.
    const bool mustFold = !m_folder.rules().ignoreCase || !isAscii(utf8);
    return mustFold && finds(m_folder.fold(utf8), true);
}

// In a text that wasn't folded, a letter can be followed by an accent, so only ASCII may follow a match.
bool TextPattern::finds(QByteArrayView text, bool folded) const
{
    const auto endsAt = [&](qsizetype at) {
        return folded ? foldedLetterEndsAt(text, at) : at >= text.size() || quint8(text[at]) < 0x80;
    };
    const qsizetype size = m_folded.size();
    const auto standsAt = [&](qsizetype at) {
        // For EndsWith, the position is negative if the text is shorter than the pattern.
        if (at < 0 || at + size > text.size() || !endsAt(at + size))
            return false;
        const QByteArrayView part = text.sliced(at, size);
        return folded ? part == m_folded : findAscii(part, m_folded) == 0;
    };
    switch (m_comparison) {
    case FindText::BeginsWith:
        return standsAt(0);
    case FindText::EndsWith:
        return standsAt(text.size() - size);
    case FindText::Is:
        return text.size() == size && standsAt(0);
    case FindText::Contains:
        break;
    default:
        return false;
    }
    qsizetype at = -1;
    // A match before an accent doesn't count, so the search goes on one byte later: "e" is passed
    // over in a folded "é" and found in an "e" after it.
    do
        at = folded ? text.indexOf(m_folded, at + 1) : findAscii(text, m_folded, at + 1);
    while (at >= 0 && !endsAt(at + size));
    return at >= 0;
}
