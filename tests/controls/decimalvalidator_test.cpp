/*
 * Reads number texts under three default locales and compares the values. A separator groups
 * thousands only where the locale uses it so: English 1,500 is 1500, but 1,5 lacks three digits
 * after the comma and is 1.5.
 */
#include "controls/fields/decimalvalidator.h"

#include <QLocale>
#include <gtest/gtest.h>

TEST(DecimalValidator, AcceptsOnlyTheLocalesThousandsSeparator)
{
    const struct {
        QLocale::Language language;
        const char *text;
        double value;
    } cases[] = {
        {QLocale::English, "1,500", 1500},
        {QLocale::English, "1,234,567", 1234567},
        {QLocale::English, "23.976", 23.976},
        {QLocale::English, "1,5", 1.5},
        {QLocale::German, "1.500", 1500},
        {QLocale::German, "23,976", 23.976},
        {QLocale::French, "23.976", 23.976},
        {QLocale::French, "23,976", 23.976},
        {QLocale::French, "1\u202f500", 1500},
        {QLocale::French, "150", 150},
    };
    for (const auto &[language, text, value] : cases) {
        // valueOf takes no locale, so the default one is set before each call.
        QLocale::setDefault(QLocale(language));
        EXPECT_EQ(DecimalValidator::valueOf(text), value) << text;
    }
    EXPECT_EQ(DecimalValidator::valueOf(""), std::nullopt);
}
