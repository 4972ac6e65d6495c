#pragma once

#include <QDateTime>
#include <QLineEdit>
#include <functional>

// A date with its time, or none: typed, or chosen from the calendar that Down opens. It is civil time,
// carried in Qt::UTC. What is no whole date when the edit ends gives way to the date before.
class DatePickerControl : public QLineEdit {
public:
    explicit DatePickerControl(QWidget *parent = nullptr);

    std::function<void()> dateChanged; // by people

    QDateTime dateValueCanBeNULL() const { return m_date; }
    void setDateValue(const QDateTime &date); // the distant past and future count as none
    QString stringValue() const; // "2024-05-17 14:30:00"
    void setStringValue(const QString &text); // any other text clears the date
    void endEditing();

    QSize sizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    void showCalendar();
    void change(const QDateTime &date);

    QDateTime m_date;
};
