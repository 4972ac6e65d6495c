/*
 * Turns what people type for a field into a pattern and the wanted outcome, then tests all texts
 * of the field together. Negative comparisons are stored as their positive pattern plus NotText,
 * so the pattern itself never has to negate.
 */
#include "search/text/textpattern.h"

#include <algorithm>

FieldPattern::FieldPattern(const QString &text, LetterRules rules)
{
    constexpr qsizetype signSize = 2;
    const struct {
        const char *sign;
        quint16 comparison;
    } signs[] = {{"==", FindText::Is}, {"!=", FindText::IsNot}, {"!!", FindText::DoesntContain}};

    if (text == "##")
        m_wanted = Empty;
    else if (text == "@@")
        m_wanted = NotEmpty;
    // "==ab" seeks "ab" as the whole text. A sign with nothing after it, such as "==", is sought
    // literally.
    QString sought = text;
    quint16 comparison = FindText::Contains;
    for (const auto &[sign, meaning] : signs) {
        if (text.size() <= signSize || !sought.startsWith(QLatin1String(sign)))
            continue;
        sought.remove(0, signSize);
        if (comparison == FindText::Contains) // removes all signs, but only the first one counts
            comparison = meaning;
    }
    if (comparison != positiveComparison(comparison))
        m_wanted = NotText;
    m_isWhole = positiveComparison(comparison) == FindText::Is;
    m_pattern = TextPattern(sought, positiveComparison(comparison), rules);
}

bool FieldPattern::matchesTogether(std::span<const StoredText> texts) const
{
    const bool isEmpty =
        std::ranges::all_of(texts, [](const StoredText &text) { return text.bytes.isEmpty(); });
    if (m_wanted == Empty || m_wanted == NotEmpty)
        return m_wanted == (isEmpty ? Empty : NotEmpty);
    const auto fits = [this](const StoredText &text) { return m_pattern.matches(text.bytes, text.encoding); };
    // For NotText, no text may fit: with "!!ab", a single text containing "ab" is enough to fail.
    // Without any texts, NotText matches.
    return std::ranges::any_of(texts, fits) == (m_wanted == Text);
}
