/*
 * Matches names in which ":" and "/" count as the same divider, by rewriting the name until its
 * divider agrees with the one in the pattern.
 */
#include "search/text/textpattern.h"

// A regular expression can use ":" as syntax, so it is compared with both spellings of a name.
NamePattern::NamePattern(const QString &text, quint16 comparison, LetterRules rules)
    : m_hasDivider(text.contains(':') || text.contains('/'))
    , m_isExpression(comparison == FindText::Regex)
    , m_pattern(m_isExpression ? text : QString(text).replace(':', '/'), comparison, rules)
{
}

bool NamePattern::matchesEitherDivider(QByteArrayView name, TextEncoding encoding) const
{
    const auto matchesWith = [&](char divider, char inPlaceOf) {
        return name.contains(inPlaceOf)
            ? m_pattern.matches(QByteArrayView(name.toByteArray().replace(inPlaceOf, divider)), encoding)
            : m_pattern.matches(name, encoding);
    };
    // Plain patterns only contain "/", so the first test is enough for them. For an expression and
    // the name "a:b/c", the tests are "a/b/c", "a:b:c" and the name as it is.
    return matchesWith('/', ':') || (m_isExpression && name.contains('/') && matchesWith(':', '/'))
        || (m_isExpression && name.contains(':') && m_pattern.matches(name, encoding));
}
