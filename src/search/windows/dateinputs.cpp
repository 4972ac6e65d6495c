// Conditions on dates. They are in civil time, stored as Qt::UTC.
#include "search/windows/queryinputs.h"

#include "controls/fields/datetimefield.h"
#include "core/base/localeformats.h"
#include "core/values/timeofday.h"
#include "search/windows/inputparts.h"
#include "search/windows/query.texts.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLocale>
#include <QSpinBox>

namespace {
bool isOneOf(quint16 kind, quint16 comparison, quint16 ofFile, quint16 ofIptc, quint16 ofExif)
{
    // Each kind has its own code for the same question, so only the code of this kind counts.
    return comparison == (kind == FindKind::Iptc ? ofIptc : kind == FindKind::Exif ? ofExif : ofFile);
}

// The time that represents a day: its beginning for "before", and its end for "after".
QDateTime dateFor(quint16 kind, quint16 comparison, QDate day)
{
    const QDateTime start(day, QTime(0, 0), Qt::UTC);
    if (isOneOf(kind, comparison, FindDate::IsBefore, FindIptc::DateBefore, FindExif::CreatedBefore))
        return start;
    // With the end of the day as the limit, a file from 14:00 on that day isn't after it.
    if (isOneOf(kind, comparison, FindDate::IsAfter, FindIptc::DateAfter, FindExif::CreatedAfter))
        return dateAtEndOfDay(start);
    return dateAtStartOfDay(start);
}

// Creates the field in the layout of the input, which must exist by now. Inputs call this to
// initialize a member, so the field is ready when the body of their constructor runs.
template <class Field>
Field *addField(QWidget &input)
{
    auto *field = new Field;
    field->setAccessibleName(Text::Value());
    input.layout()->addWidget(field);
    input.setFocusProxy(field);
    return field;
}

// Asks for a date, of which the format decides the visible parts. It starts with today's date,
// which setValue() replaces for a stored condition.
class DayInput : public QueryInput {
public:
    explicit DayInput(const QString &format)
    {
        // dateFor() builds its dates with Qt::UTC, so the field uses it too.
        m_field->setTimeSpec(Qt::UTC);
        m_field->setMinimumDate(QDate(1000, 1, 1));
        m_field->setDisplayFormat(format);
        m_field->setCalendarPopup(true);
        m_field->setDate(QDate::currentDate());
    }
    void setValue(const findQueryRow &row) override { m_field->setDate(valueOfRow(row).toDate()); }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        findAddDateParamToQuery(query, kind, comparison, dateFor(kind, comparison, m_field->date()));
    }

private:
    DateTimeField *const m_field = addField<DateTimeField>(*this);
};

class MonthInput : public QueryInput {
public:
    MonthInput()
    {
        constexpr int months = 12;
        // Standalone names have the form for a month without a day, which differs in some
        // languages. They are in calendar order, so January is at position 0.
        for (int month = 1; month <= months; ++month)
            m_popUp->addItem(QLocale().standaloneMonthName(month));
        setMonth(QDate::currentDate());
    }
    void setValue(const findQueryRow &row) override { setMonth(valueOfRow(row).toDate()); }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        // March is at position 2 and becomes 15 March 2010. The 15th exists in every month and is
        // far from its ends, so a shift by some hours can't change the month.
        const QDate day(2010, m_popUp->currentIndex() + 1, 15); // only the month matters
        findAddDateParamToQuery(query, kind, comparison, dateFor(kind, comparison, day));
    }

private:
    void setMonth(QDate date) { m_popUp->setCurrentIndex(date.month() - 1); }

    QComboBox *const m_popUp = addPopUp(*this, Text::Value());
};

class YearInput : public QueryInput {
public:
    YearInput()
    {
        m_field->setRange(1000, 4000);
        m_field->setValue(QDate::currentDate().year());
    }
    void setValue(const findQueryRow &row) override { m_field->setValue(valueOfRow(row).toDate().year()); }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        const QDate day(m_field->value(), 1, 15); // only the year matters
        findAddDateParamToQuery(query, kind, comparison, dateFor(kind, comparison, day));
    }

private:
    QSpinBox *const m_field = addField<QSpinBox>(*this);
};

class TimeInput : public QueryInput {
public:
    TimeInput()
    {
        m_field->setDisplayFormat("HH:mm");
        m_field->setTime(QTime::currentTime());
    }
    void setValue(const findQueryRow &row) override
    {
        constexpr int secondsPerMinute = 60;
        // The value is in minutes since midnight: 870 gives 52200 seconds, or 14:30.
        m_field->setTime(QTime(0, 0).addSecs(valueOfRow(row).toInt() * secondsPerMinute));
    }
    void addTo(findQueryRecord &query, quint16 kind, quint16 comparison) const override
    {
        // A time is stored as a number rather than a date, so dateFor() has no part in it.
        findAddIntegerParamToQuery(query, kind, comparison, minutesSinceMidnight(m_field->dateTime()));
    }

private:
    DateTimeField *const m_field = addField<DateTimeField>(*this);
};
}

// The functions from here on return inputs without a parent, so the caller must give them one or
// delete them.
QueryInput *dayInput()
{
    return new DayInput(numericDateFormat(QLocale()));
}

QueryInput *monthAndYearInput()
{
    // The day isn't shown, but the field still has one, and it goes into the query with the month
    // and year.
    return new DayInput("MMM yyyy");
}

QueryInput *monthInput()
{
    return new MonthInput;
}

QueryInput *yearInput()
{
    return new YearInput;
}

QueryInput *timeInput()
{
    return new TimeInput;
}
