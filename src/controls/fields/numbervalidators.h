#pragma once

#include <QValidator>
#include <optional>

// For a QLineEdit: `field->setValidator(new VXNumberFormatter(field))`. Both allow an empty text.

// Rejects an edit if the text would contain anything but decimal digits, in any script.
class VXNumberFormatter : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString &text, int &cursor) const override;
    // Empty if there are no digits or the number is too large.
    static std::optional<quint64> valueOf(QStringView digits);
    static int intOf(QStringView digits); // 0 if there are no digits; a large number becomes the largest int
};

// Accepts every edit and removes everything except the digits 0 to 9 and a leading minus sign.
class VXPureNumberFormatter : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString &text, int &cursor) const override;
};
