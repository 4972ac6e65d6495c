#pragma once

#include <QByteArray>
#include <QString>

// What makes no difference between two letters.
struct LetterRules {
    bool ignoreCase = true;
    bool ignoreDiacritics = false;
};

// Brings texts into the form in which they are compared: letters without case, accents apart from their
// letters, or left out.
class TextFolder {
public:
    explicit TextFolder(LetterRules rules = {})
        : m_rules(rules)
    {
    }
    LetterRules rules() const { return m_rules; }

    QByteArray fold(QStringView text) const;
    // The same for stored bytes, in the quickest way there is. Holds until the thread's next call.
    QByteArrayView fold(QByteArrayView utf8) const;

private:
    LetterRules m_rules;
};

// Whether a letter ends there, or goes on with an accent.
bool foldedLetterEndsAt(QByteArrayView folded, qsizetype at);
