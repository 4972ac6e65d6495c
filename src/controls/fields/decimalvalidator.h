#pragma once

#include <QValidator>
#include <optional>

// For a QLineEdit: a number with the decimal sign of people's locale, or an empty text. Where a point or
// comma separates thousands, it still counts as a decimal sign unless three digits follow it: nobody who
// types 1.5 means 15.
class DecimalValidator : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString &text, int &cursor) const override;
    static std::optional<double> valueOf(const QString &text); // empty: no digits
    static QString textOf(double value); // rounded to two decimals
};
