#pragma once

#include <QValidator>
#include <optional>

// For a QLineEdit: accepts a number with the decimal sign of people's locale, or an empty text. A point or
// comma that separates thousands in that locale still counts as a decimal sign unless three digits follow it,
// because nobody who types 1.5 means 15.
class DecimalValidator : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString &text, int &cursor) const override;
    static std::optional<double> valueOf(const QString &text); // empty if there are no digits
    static QString textOf(double value); // rounded to two decimals
};
