#pragma once

#include <QValidator>
#include <optional>

// For a QLineEdit: `field->setValidator(new VXNumberFormatter(field))`. Both allow an empty text.

// Refuses an edit that leaves anything but decimal digits, of whichever script.
class VXNumberFormatter : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString &text, int &cursor) const override;
    static std::optional<quint64> valueOf(QStringView digits); // empty: no digits, or more than 64 bits hold
};

// Takes every edit, and drops from it all but the digits 0 to 9 and a leading minus.
class VXPureNumberFormatter : public QValidator {
public:
    using QValidator::QValidator;

    State validate(QString &text, int &cursor) const override;
};
