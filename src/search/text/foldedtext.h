#pragma once

#include <QByteArray>
#include <QString>

// Which differences between letters to ignore.
struct LetterRules {
    bool ignoreCase = true;
    bool ignoreDiacritics = false;
};

// Converts texts to the form in which they are compared: without upper and lower case, and with accents
// separated from their letters or removed.
class TextFolder {
public:
    explicit TextFolder(LetterRules rules = {})
        : m_rules(rules)
    {
    }
    LetterRules rules() const { return m_rules; }

    QByteArray fold(QStringView text) const;
    // The same for stored text, and as fast as possible. The result is valid until this thread's next call.
    QByteArrayView fold(QByteArrayView utf8) const;

private:
    LetterRules m_rules;
};

// Whether a letter ends here, rather than continuing with an accent.
bool foldedLetterEndsAt(QByteArrayView folded, qsizetype at);
