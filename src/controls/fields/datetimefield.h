#pragma once

#include <QDateTimeEdit>

// A field for a date or a time, in which people can type the whole value. In Qt's own fields, typing over the
// whole text keeps its first part, such as the hour.
class DateTimeField : public QDateTimeEdit {
protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    bool m_wentOn = false; // from one part to the next, because its last digit was typed
};
