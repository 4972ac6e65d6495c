/*
 * Types a whole new text over the selected date or time, commits it with Return and compares what
 * the field shows. The result is the entry rewritten in the display format, so 8:15 becomes 08:15
 * under HH:mm, and nothing of the old value may remain.
 */
#include "controls/fields/datetimefield.h"

#include <QTest>
#include <gtest/gtest.h>

TEST(DateTimeField, TypingOverTheWholeTextReplacesEveryPart)
{
    const QDateTime before(QDate(2021, 5, 17), QTime(5, 21));
    const struct {
        const char *format, *typed, *shown;
    } cases[] = {{"h:mm AP", "8:15 PM", "8:15 PM"}, {"h:mm AP", "11:30 am", "11:30 AM"},
        {"HH:mm", "20:15", "20:15"}, {"HH:mm", "8:15", "08:15"}, {"M/d/yyyy", "12/31/2023", "12/31/2023"},
        {"dd.MM.yyyy", "3.1.2024", "03.01.2024"}};
    for (const auto &[format, typed, shown] : cases) {
        DateTimeField field;
        field.setLocale(QLocale(QLocale::English));
        field.setDisplayFormat(format);
        field.setDateTime(before);
        field.show();
        field.setFocus();
        field.selectAll();
        QTest::keyClicks(&field, typed);
        QTest::keyClick(&field, Qt::Key_Return);
        EXPECT_EQ(field.text().toStdString(), shown) << typed;
    }
}
