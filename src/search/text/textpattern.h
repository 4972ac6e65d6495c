#pragma once

#include "core/base/ascii.h"
#include "search/query/findcodes.h"
#include "search/text/foldedtext.h"

#include <QRegularExpression>
#include <span>

// How a stored text is written.
enum class TextEncoding { Utf8, MacRoman };

struct StoredText {
    QByteArrayView bytes;
    TextEncoding encoding = TextEncoding::Utf8;
};

// As FindText::Regex reads it. Check whether it is valid.
QRegularExpression searchExpression(const QString &text);

// "Is" for "is not", "contains" for "does not contain"; any other as it is (FindText).
quint16 positiveComparison(quint16 comparison);

// A text that people look for, prepared once and then compared with many stored ones on any thread: without
// regard to case unless asked for, whichever way accents are stored, and by whole letters, so that "e" is not
// found in "é". An empty stored text never is or contains what was looked for.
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
    bool m_isPlain = true; // can be found in a text that was not folded
    TextFolder m_folder;
    QByteArray m_folded;
    QRegularExpression m_expression;
};

// The same for names, in which ":" and "/" match each other: catalogues store the one for the other. A text
// that has neither costs what a TextPattern does.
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

// What people look for in a field that many files don't have (sound, IPTC and EXIF texts): "##" for an empty
// one, "@@" for one that says anything, "==text" or "!=text" for one that is or is not this text, "!!text"
// for one that doesn't contain it, as an empty one doesn't. Anything else must be contained.
class FieldPattern {
public:
    FieldPattern(const QString &text, LetterRules rules);

    bool matches(const StoredText &text) const { return matchesTogether({&text, 1}); }
    // As one field: what is asked for must be in one of them, what is refused in none.
    bool matchesTogether(std::span<const StoredText> texts) const;

private:
    enum Wanted { Text, NotText, Empty, NotEmpty };
    Wanted m_wanted = Text;
    TextPattern m_pattern;
};

// The place of a folded ASCII pattern in a text with letters of any case; -1: none. Reads every byte once.
qsizetype findAscii(QByteArrayView text, QByteArrayView pattern, qsizetype from = 0);
