#pragma once

#include <QDeadlineTimer>
#include <QObject>

// Knows whether people are typing in a field. Windows that open by themselves wait for a pause. Otherwise
// they would take the next keys, and a space could press a button. Return and Escape end the typing.
class Typing : public QObject {
public:
    static const Typing &watch(); // notices keys from the first call on
    // Call this before a question opens by itself. Returns false if there was no need to wait.
    static bool awaitPause();
    static bool isInField(); // whether the next key goes to a field
    static bool isField(const QObject *widget);

    bool isUnderWay() const { return !m_pause.hasExpired(); }
    int untilPause() const { return int(m_pause.remainingTime()) + 1; } // in milliseconds

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // installed for the whole application

private:
    Typing();

    QDeadlineTimer m_pause;
};
