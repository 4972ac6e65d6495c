#pragma once

#include "core/base/hook.h"
#include "core/text/textid.h"

#include <QString>
#include <QStringList>
#include <functional>

enum class AlertStyle { Informational = 1, Critical = 2 };

struct AlertCheckBox {
    QString title;
    bool isChecked = false;
};

struct Alert {
    QString message;
    QString information;
    QStringList buttons; // the first is the default; empty: just "OK"
    AlertStyle style = AlertStyle::Informational;
    AlertCheckBox *checkBox = nullptr;
    // Called every second while the alert is on the screen. Once it returns true, the alert closes as if
    // nobody were there.
    std::function<bool()> isSettled = {};
};

// Which button was pressed. Further buttons continue the numbering. Scripts know these numbers.
namespace AlertAnswer {
constexpr int NobodyThere = 0;
constexpr int FirstButton = 1000;
constexpr int SecondButton = 1001;
constexpr int ThirdButton = 1002;
}

// Shows the alert on the main thread and returns an AlertAnswer. A program with windows installs an
// AlertPresenter to show it. Without one, logAlert() answers.
int runAlert(const Alert &alert);
int logAlert(const Alert &alert); // returns NobodyThere for a question (two buttons or more)

// Main thread.
class AlertPresenter : public Hook<AlertPresenter> {
public:
    virtual int present(const Alert &alert);

protected:
    AlertPresenter() = default;
};

enum class Stakes {
    Low, // Return confirms
    Usual, // Return cancels
    High, // Return cancels, and the alert is critical
};

// The usual question, with a button for the action and "Cancel". Returns false if nobody is there to answer.
[[nodiscard]] bool confirm(
    const QString &question, const QString &details, TextID action, Stakes stakes = Stakes::Usual);

// In new code, report a failed Result with ioErrorNameRef() and ask questions with confirm(). For everything
// else, use runAlert() rather than TavRunAlertPanel().
void ioErrorNameRef(TextID operation, qint32 code, const QString &name); // "Could not <operation>."
void ioError(TextID operation, qint32 code, TextID reason = {}); // `reason` replaces resultText()
void noteHandler(TextID note);
int displayMessage(const QString &message);
// For a text that people can't see anywhere else.
void offerToCopy(const QString &message, const QString &information, const QString &text);
void displayMessageAndInformation(const QString &message, const QString &information);
void errorHandler(TextID error, bool quit);
int TavRunAlertPanel(const QString &message, const QString &information, const QString &firstButton,
    const QString &secondButton);
