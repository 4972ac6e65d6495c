#pragma once

#include "core/base/hook.h"
#include "core/text/textid.h"

#include <QString>
#include <QStringList>

enum class AlertStyle { Informational = 1, Critical = 2 };

struct Alert {
    QString message;
    QString information;
    QStringList buttons; // the first is the default; none: "OK"
    AlertStyle style = AlertStyle::Informational;
};

// Which button was pressed; further ones count on. Scripts know these numbers.
namespace AlertAnswer {
constexpr int NobodyThere = 0;
constexpr int FirstButton = 1000;
constexpr int SecondButton = 1001;
constexpr int ThirdButton = 1002;
}

// Shows the alert on the main thread and gives its AlertAnswer. Whoever has a screen installs an
// AlertPresenter; without one, logAlert() answers.
int runAlert(const Alert &alert);
int logAlert(const Alert &alert); // a question (two buttons or more) gets NobodyThere

// Main thread.
class AlertPresenter : public Hook<AlertPresenter> {
public:
    virtual int present(const Alert &alert);

protected:
    AlertPresenter() = default;
};

enum class Stakes {
    Low, // Return goes ahead
    Usual, // Return cancels
    High, // Return cancels, and the alert is critical
};

// The usual question: a button for the action, and "Cancel". With nobody there the answer is no.
[[nodiscard]] bool confirm(
    const QString &question, const QString &details, TextID action, Stakes stakes = Stakes::Usual);

// New code tells a failed Result with ioErrorNameRef(), asks with confirm(), and uses runAlert() rather than
// TavRunAlertPanel() for all else.
void ioErrorNameRef(TextID operation, qint32 code, const QString &name); // "Could not <operation>."
void ioError(TextID operation, qint32 code, TextID reason = {}); // a reason stands for resultText()
void noteHandler(TextID note);
int displayMessage(const QString &message);
void displayMessageAndInformation(const QString &message, const QString &information);
void errorHandler(TextID error, bool quit);
int TavRunAlertPanel(const QString &message, const QString &information, const QString &firstButton,
    const QString &secondButton);
