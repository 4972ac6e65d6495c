#include "search/textpattern.h"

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
    QString sought = text;
    quint16 comparison = FindText::Contains;
    for (const auto &[sign, meaning] : signs) {
        if (text.size() <= signSize || !sought.startsWith(QLatin1String(sign)))
            continue;
        sought.remove(0, signSize);
        if (comparison == FindText::Contains) // the first sign counts, but all are taken off
            comparison = meaning;
    }
    m_pattern = TextPattern(sought, comparison, rules);
}

bool FieldPattern::matches(QByteArrayView text, TextEncoding encoding) const
{
    if (m_wanted != Text)
        return text.isEmpty() == (m_wanted == Empty);
    return m_pattern.matches(text, encoding);
}
