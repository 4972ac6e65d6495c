#pragma once

// Nobody may be there to press OK while a queue is at work. So messages about its work wait until it is done,
// and are then shown together. Main thread.

// While one of these exists, patient messages wait.
class QueueAtWork {
public:
    QueueAtWork();
    ~QueueAtWork();
    QueueAtWork(const QueueAtWork &) = delete;
};

// While one of these exists, messages with only an "OK" button are patient. Questions are not, nor are
// messages from dialogs that open meanwhile.
class PatientMessages {
public:
    PatientMessages();
    ~PatientMessages();
    PatientMessages(const PatientMessages &) = delete;

private:
    const int m_outerLevel;
};

struct Alert;
bool holdMessage(const Alert &alert); // for runAlert(); returns false if the alert must be shown now
