#pragma once

#include <QDateTime>
#include <QLineEdit>
#include <QPointer>
#include <functional>

class KVPopoverNotification;

// Edits a date and time, or no date. People type it as their country writes it or as "2024-05-17 14:30", or
// choose it from a calendar, which the Down key opens. It is local time without a time zone, stored as
// Qt::UTC. If the text isn't a complete date when people finish, a message says so, and the previous date
// returns.
class DatePickerControl : public QLineEdit {
    Q_OBJECT
public:
    explicit DatePickerControl(QWidget *parent = nullptr);

    std::function<void()> dateChanged; // people have changed it
    // For windows that wait until people have corrected the text: isInEdit() stays true meanwhile.
    bool keepsWrongText = false;
    bool keepsTime = false; // if people only type another day

    QDateTime dateValueCanBeNULL() const { return m_date; }
    void setDateValue(const QDateTime &date); // the distant past and future count as no date
    QString stringValue() const; // "2024-05-17 14:30:00"
    void setStringValue(const QString &text); // any text that isn't such a date clears it
    bool isInEdit() const { return text() != shownDate(); }
    void endEditing();

    QSize sizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void showCalendar();
    void change(const QDateTime &date);
    void tellWrongText(const QString &typed);
    QString shownDate() const;
    QTime usualTime() const; // if people type none

    QDateTime m_date;
    QPointer<KVPopoverNotification> m_message;
};
