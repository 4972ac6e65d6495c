#pragma once

#include <QString>
#include <QStringList>
#include <functional>

enum class AlertStyle { Informational = 1, Critical = 2 };

struct Alert {
    QString message;
    QString information;
    QStringList buttons; // the first is the default; none: "OK"
    AlertStyle style = AlertStyle::Informational;
};

// Shows the alert on the main thread and answers 1000 + the index of the pressed button. Whoever has a
// screen fills in the presenter; without one the alert is logged, and a question (two buttons or more)
// answers 0.
int runAlert(const Alert &alert);
void setAlertPresenter(std::function<int(const Alert &)> presenter);

quint32 ioGetErrorStringID(qint32 code);
void ioErrorNameRef(quint32 operation, qint32 code, const QString &name);
void ioError(quint32 operation, qint32 code);
void noteHandler(quint32 index);
int displayMessage(const QString &message);
void displayMessageAndInformation(const QString &message, const QString &information);
void errorHandler(quint32 index, bool quit);
int TavRunAlertPanel(const QString &message, const QString &information, const QString &firstButton,
    const QString &secondButton);
