#include "controls/editors/datepicker.h"

#include "controls/editors/editors.texts.h"
#include "controls/editors/fieldparts.h"
#include "controls/look/tintedicon.h"

#include <QCalendarWidget>
#include <QMenu>
#include <QRegularExpression>
#include <QTextCharFormat>
#include <QWidgetAction>

// People can leave out the seconds or the whole time. This doesn't use QDateTime::fromString(), which would
// reject the hour that the local time zone skips in spring.
static QDateTime typedDate(const QString &text)
{
    static const QRegularExpression form(R"(^(\d{4})-(\d\d)-(\d\d)(?: (\d\d?):(\d\d)(?::(\d\d))?)?$)");
    const QRegularExpressionMatch parts = form.match(text.simplified());
    const auto part = [&](int index) { return parts.captured(index).toInt(); };
    const QDate day(part(1), part(2), part(3));
    const QTime time(part(4), part(5), part(6));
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
    const bool isDate = date.isValid() && date.date() != distantPast && date.date() != distantFuture;
    m_date = isDate ? QDateTime(date.date(), date.time(), Qt::UTC) : QDateTime();
    setText(stringValue());
}

QString DatePickerControl::stringValue() const
{
    return m_date.toString("yyyy-MM-dd HH:mm:ss");
}

void DatePickerControl::setStringValue(const QString &text)
{
    setDateValue(typedDate(text));
}

void DatePickerControl::change(const QDateTime &date)
{
    const QString before = stringValue();
    setDateValue(date);
    if (const auto tell = dateChanged; tell && stringValue() != before)
        tell();
}

void DatePickerControl::endEditing()
{
    if (text() == stringValue())
        return;
    const QDateTime typed = typedDate(text());
    change(typed.isValid() || text().trimmed().isEmpty() ? typed : m_date);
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
    } else if (event->key() == Qt::Key_Escape && text() != stringValue()) {
        setText(stringValue());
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
    const QDateTime typed = typedDate(text()), shown = typed.isValid() ? typed : m_date;
    auto *calendar = new QCalendarWidget;
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        calendar->setWeekdayTextFormat(day, {}); // Qt's red doesn't fit the color schemes
    calendar->setSelectedDate(shown.date());

    auto *popup = new QMenu(this);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    auto *holder = new QWidgetAction(popup);
    holder->setDefaultWidget(calendar);
    popup->addAction(holder);
    const auto take = [this, popup, shown](QDate day) {
        popup->close();
        change(QDateTime(day, shown.isValid() ? shown.time() : QTime(0, 0), Qt::UTC));
    };
    connect(calendar, &QCalendarWidget::clicked, this, take);
    connect(calendar, &QCalendarWidget::activated, this, take);
    popup->popup(mapToGlobal(QPoint(0, height())));
    calendar->setFocus();
}
