/*
 * Shows messages and questions, or writes them to the log if nobody can see them. The functions
 * for the various kinds of message build an Alert and pass it to runAlert(), which moves to the
 * main thread and lets present() choose between the log and the installed AlertPresenter. The
 * answer comes back the same way as a number of AlertAnswer, which callers compare with the
 * position of their button.
 */
#include "core/feedback/alerts.h"

#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/feedback.texts.h"
#include "core/feedback/patientmessages.h"
#include "core/feedback/resulttext.h"
#include "core/text/common.texts.h"

#include <QClipboard>
#include <QGuiApplication>

int logAlert(const Alert &alert)
{
    TavLog(alert.information.isEmpty() ? alert.message : alert.message + '\n' + alert.information);
    // A message with one button or none counts as acknowledged. A question stays unanswered, which
    // makes confirm() return false.
    return alert.buttons.size() > 1 ? AlertAnswer::NobodyThere : AlertAnswer::FirstButton;
}

int AlertPresenter::present(const Alert &alert)
{
    return logAlert(alert);
}

static int present(const Alert &alert)
{
    if (holdMessage(alert))
        return logAlert(alert); // people may quit before they see it
    // Has to live until the presenter has returned its answer.
    const RunLoop::ModalScope scope;
    return ask<AlertPresenter>()->present(alert);
}

int runAlert(const Alert &alert)
{
    // The lambda writes to this local variable by reference, which requires onMain() to wait;
    // hence the `true`.
    int result = AlertAnswer::NobodyThere;
    if (RunLoop::onMain([&] { result = present(alert); }, true))
        return result;
    return logAlert(alert); // the program is quitting
}

bool confirm(const QString &question, const QString &details, TextID action, Stakes stakes)
{
    // The first button is the default, so the order decides what Return does. Here the action
    // comes first; below, "Cancel" does, and the action becomes the second button. NobodyThere
    // equals neither answer, so it never confirms.
    if (stakes == Stakes::Low)
        return runAlert({question, details, {action(), Text::Cancel()}}) == AlertAnswer::FirstButton;
    const AlertStyle style = stakes == Stakes::High ? AlertStyle::Critical : AlertStyle::Informational;
    return runAlert({question, details, {Text::Cancel(), action()}, style}) == AlertAnswer::SecondButton;
}

void offerToCopy(const QString &message, const QString &information, const QString &text)
{
    const int answer = runAlert({.message = message,
        .information = information,
        .buttons = {Text::CopyText(), Text::OK()},
        .style = AlertStyle::Critical});
    if (answer == AlertAnswer::FirstButton)
        QGuiApplication::clipboard()->setText(text);
}

static void tellFailure(const QString &operation, qint32 code, const QString &name, TextID reason = {})
{
    Alert alert;
    alert.message = Text::CouldNot(operation) + "\n\n" + name;
    // The number stays visible even if `reason` replaces the text that belongs to the code.
    alert.information = (reason ? reason() : resultText(code, name)) + " (" + QString::number(code) + ')';
    alert.buttons = {Text::OK()};
    alert.style = AlertStyle::Critical;
    runAlert(alert);
}

void ioErrorNameRef(TextID operation, qint32 code, const QString &name)
{
    tellFailure(operation(), code, name);
}

void ioError(TextID operation, qint32 code, TextID reason)
{
    tellFailure(operation(), code, " ", reason);
}

void noteHandler(TextID note)
{
    displayMessage(note());
}

int displayMessage(const QString &message)
{
    return runAlert({message, {}, {}});
}

void displayMessageAndInformation(const QString &message, const QString &information)
{
    runAlert({message, information, {}});
}

void errorHandler(TextID error, bool quit)
{
    // Returns after the message was answered or logged, so people can read it before the program
    // quits.
    displayMessage(error());
    // Queued, because there is no event loop yet if this happens at start.
    if (quit)
        QMetaObject::invokeMethod(
            QCoreApplication::instance(), [] { QCoreApplication::quit(); }, Qt::QueuedConnection);
}

int TavRunAlertPanel(const QString &message, const QString &information, const QString &firstButton,
    const QString &secondButton)
{
    QStringList buttons = {firstButton};
    // An empty second button must not be added: with two buttons, logAlert() would treat the
    // message as a question and answer NobodyThere.
    if (!secondButton.isEmpty())
        buttons << secondButton;
    return runAlert({message, information, buttons});
}
