/*
 * Lets people type a day with an optional time or choose the day from a calendar, and keeps the
 * result in m_date. Typed text passes through typedDate() when editing ends, and both ways lead to
 * change(), which reports only real changes. The visible text is written from m_date in the format
 * of the locale, while stringValue() gives a fixed format.
 */
#include "controls/editors/datepicker.h"

#include "controls/displays/popovernotification.h"
#include "controls/editors/editors.texts.h"
#include "controls/editors/fieldparts.h"
#include "controls/look/tintedicon.h"
#include "core/base/localeformats.h"
#include "core/base/runloop.h"
#include "core/text/strings.h"

#include <QCalendarWidget>
#include <QMenu>
#include <QRegularExpression>
#include <QTextCharFormat>
#include <QWidgetAction>

// A day as fields show it, or as files store it. Where the year comes last, people can leave out zeros.
static QDate typedDay(const QString &text)
{
    // A format such as dd.MM.yyyy becomes d.M.yyyy, so that 5.3.2024 is accepted.
    QString local = numericDateFormat(QLocale());
    if (local.endsWith('y'))
        local.replace("dd", "d").replace("MM", "M");
    const QDate day = QDate::fromString(text, local);
    return day.isValid() ? day : QDate::fromString(text, "yyyy-MM-dd");
}

// People can leave out the seconds or the whole time. This doesn't use QDateTime::fromString(), which would
// reject the hour that the local time zone skips in spring.
static QDateTime typedDate(const QString &text, QTime usual = QTime(0, 0))
{
    static const QRegularExpression form(R"(^(\S+)(?: (\d\d?):(\d\d)(?::(\d\d))?)?$)");
    // simplified() reduces runs of spaces to one, which is what the pattern expects. "31.12.2024
    // 8:05" gives hour 8 and minute 5, and the missing seconds count as 0.
    const QRegularExpressionMatch parts = form.match(withPlainDigits(text).simplified());
    const auto part = [&](int index) { return parts.captured(index).toInt(); };
    const QDate day = typedDay(parts.captured(1));
    // A time such as 25:00 fits the pattern but makes an invalid QTime, so the whole text is
    // rejected.
    const QTime time = parts.hasCaptured(2) ? QTime(part(2), part(3), part(4)) : usual;
    return day.isValid() && time.isValid() ? QDateTime(day, time, Qt::UTC) : QDateTime();
}

DatePickerControl::DatePickerControl(QWidget *parent)
    : QLineEdit(parent)
{
    setPlaceholderText(Text::DateFieldEmpty());
    QAction *calendar = addAction(tintedIcon("calendar"), TrailingPosition);
    calendar->setText(Text::ChooseFromCalendar());
    connect(calendar, &QAction::triggered, this, &DatePickerControl::showCalendar);
}

void DatePickerControl::setDateValue(const QDateTime &date)
{
    const QDate distantPast(1, 1, 1), distantFuture(4001, 1, 1);
    // These two days stand for no date and leave the field empty.
    const bool isDate = date.isValid() && date.date() != distantPast && date.date() != distantFuture;
    // Takes over day and time as they read and only labels them UTC, so 18:30 stays 18:30 in any
    // time zone.
    m_date = isDate ? QDateTime(date.date(), date.time(), Qt::UTC) : QDateTime();
    setText(shownDate());
}

QString DatePickerControl::stringValue() const
{
    return m_date.toString("yyyy-MM-dd HH:mm:ss");
}

QTime DatePickerControl::usualTime() const
{
    return keepsTime && m_date.isValid() ? m_date.time() : QTime(0, 0);
}

QString DatePickerControl::shownDate() const
{
    return m_date.toString(numericDateFormat(QLocale()) + " HH:mm:ss");
}

void DatePickerControl::setStringValue(const QString &text)
{
    // Reads back what stringValue() gives, because typedDay() also knows yyyy-MM-dd. It doesn't
    // call dateChanged.
    setDateValue(typedDate(text));
}

void DatePickerControl::change(const QDateTime &date)
{
    const QString before = stringValue();
    setDateValue(date);
    // Compares in whole seconds, so milliseconds don't count as a change. The copy keeps the
    // function alive even if it replaces dateChanged while it runs.
    if (const auto tell = dateChanged; tell && stringValue() != before)
        tell();
}

void DatePickerControl::endEditing()
{
    if (!isInEdit())
        return;
    const QString text = this->text().trimmed();
    const QDateTime typed = typedDate(text, usualTime());
    // An empty field is a valid answer and clears the date.
    if (typed.isValid() || text.isEmpty())
        return change(typed);
    if (!keepsWrongText)
        setText(shownDate());
    // Later, because the click that moved the focus would close the message.
    RunLoop::after(
        0, this, [this, text] { tellWrongText(text); }, RunLoop::During::Always);
}

void DatePickerControl::tellWrongText(const QString &typed)
{
    // Closes the message about an earlier mistake, so that they don't pile up.
    if (m_message)
        m_message->close();
    const QString example = QDate(2024, 12, 31).toString(numericDateFormat(QLocale()));
    constexpr double untilClosed = 0;
    m_message = KVPopoverNotification::showMessage(
        Text::NotACompleteDate(typed, example, example + " 18:30"), this, untilClosed);
    // Typing again closes the message. setText() doesn't send textEdited, so rewriting the field
    // leaves it open.
    connect(this, &QLineEdit::textEdited, m_message, &QWidget::close);
}

QSize DatePickerControl::sizeHint() const
{
    constexpr int buttonAndFrame = 44;
    return {fontMetrics().horizontalAdvance("0000-00-00 00:00:00") + buttonAndFrame,
        QLineEdit::sizeHint().height()};
}

void DatePickerControl::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Down) {
        showCalendar();
    } else if (event->key() == Qt::Key_Escape && isInEdit()) {
        // Drops what was typed and shows the stored date again. Without an edit in progress,
        // Escape goes to QLineEdit below.
        setText(shownDate());
    } else if (isReturnKey(*event)) {
        event->ignore(); // lets the default button of a dialog have the key
        endEditing();
    } else {
        QLineEdit::keyPressEvent(event);
    }
}

void DatePickerControl::focusOutEvent(QFocusEvent *event)
{
    QLineEdit::focusOutEvent(event);
    if (endsEditing(*event))
        endEditing();
}

void DatePickerControl::showCalendar()
{
    if (isReadOnly())
        return;
    // Starts from text that is still being typed if it is a complete date, and otherwise from the
    // stored one.
    const QDateTime typed = typedDate(text(), usualTime()), shown = typed.isValid() ? typed : m_date;
    auto *calendar = new QCalendarWidget;
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        calendar->setWeekdayTextFormat(day, {}); // Qt's red doesn't fit the color schemes
    // QCalendarWidget ignores an invalid date, so for an empty field it stays on today.
    calendar->setSelectedDate(shown.date());

    auto *popup = new QMenu(this);
    // The menu is deleted when it closes, and takes the action and the calendar with it.
    popup->setAttribute(Qt::WA_DeleteOnClose);
    auto *holder = new QWidgetAction(popup);
    holder->setDefaultWidget(calendar);
    popup->addAction(holder);
    const auto take = [this, popup, shown](QDate day) {
        popup->close();
        // The calendar gives only a day, so the time is kept: with 18:30 in the field, another day
        // also gets 18:30.
        change(QDateTime(day, shown.isValid() ? shown.time() : QTime(0, 0), Qt::UTC));
    };
    connect(calendar, &QCalendarWidget::clicked, this, take);
    // Return sends activated, and a double-click can send both signals. The second call brings the
    // same date, so change() reports nothing.
    connect(calendar, &QCalendarWidget::activated, this, take);
    popup->popup(mapToGlobal(QPoint(0, height())));
    // Lets the arrow keys move through the days at once.
    calendar->setFocus();
}
