#pragma once

#include "core/base/ascii.h"
#include "search/query/findcodes.h"
#include "search/text/foldedtext.h"

#include <QRegularExpression>
#include <span>

// The encoding of a stored text.
enum class TextEncoding { Utf8, MacRoman };

struct StoredText {
    QByteArrayView bytes;
    TextEncoding encoding = TextEncoding::Utf8;
};

// Creates the expression for FindText::Regex. Check whether it is valid.
QRegularExpression searchExpression(const QString &text);

// Returns "is" for "is not" and "contains" for "does not contain". Others stay the same (FindText).
quint16 positiveComparison(quint16 comparison);

// A text to search for. Create it once and then compare it with many stored texts, on any thread. Ignores
// upper and lower case unless you ask otherwise, and how accents are stored. Only finds whole letters, so "e"
// isn't found in "é". An empty stored text never matches "is" or "contains".
class TextPattern {
public:
    TextPattern() = default; // matches nothing
    TextPattern(const QString &text, quint16 comparison, LetterRules rules = {}); // FindText

    bool matches(QByteArrayView text, TextEncoding encoding = TextEncoding::Utf8) const;
    bool matches(QStringView text) const;

private:
    bool finds(QByteArrayView text, bool folded) const;
    bool compareUtf8(QByteArrayView utf8) const;

    quint16 m_comparison = FindText::Contains;
    bool m_negated = false;
    bool m_isPlain = true; // can be searched for in texts that were not folded
    TextFolder m_folder;
    QByteArray m_folded;
    QRegularExpression m_expression;
};

// The same for names. ":" and "/" match each other, because catalogs store one instead of the other. If the
// text has neither, this is as fast as a TextPattern.
class NamePattern {
public:
    NamePattern() = default;
    NamePattern(const QString &text, quint16 comparison, LetterRules rules = {});

    bool matches(QByteArrayView name, TextEncoding encoding = TextEncoding::Utf8) const
    {
        return m_hasDivider ? matchesEitherDivider(name, encoding) : m_pattern.matches(name, encoding);
    }
    bool matches(QStringView name) const
    {
        return m_hasDivider ? matches(QByteArrayView(name.toUtf8())) : m_pattern.matches(name);
    }

private:
    bool matchesEitherDivider(QByteArrayView name, TextEncoding encoding) const;

    bool m_hasDivider = false;
    bool m_isExpression = false;
    TextPattern m_pattern;
};

// A text to search for in a field that many files don't have (texts of songs, IPTC and EXIF). Special texts
// are "##" for an empty field, "@@" for any text, "==text" and "!=text" for fields that are or are not this
// text, and "!!text" for fields that don't contain it, which includes empty ones. For any other text, the
// field must contain it.
class FieldPattern {
public:
    FieldPattern(const QString &text, LetterRules rules);

    // Whether the text must be a whole field. In a list, such as keywords, each line then counts as one.
    bool isWhole() const { return m_isWhole; }

    bool matches(const StoredText &text) const { return matchesTogether({&text, 1}); }
    // Treats several texts as one field: a wanted text must be in one of them, and an unwanted text in none.
    bool matchesTogether(std::span<const StoredText> texts) const;

private:
    enum Wanted { Text, NotText, Empty, NotEmpty };
    Wanted m_wanted = Text;
    bool m_isWhole = false;
    TextPattern m_pattern;
};

// The position of a folded ASCII pattern in a text with upper or lower case letters, or -1. Reads every byte
// only once.
qsizetype findAscii(QByteArrayView text, QByteArrayView pattern, qsizetype from = 0);
