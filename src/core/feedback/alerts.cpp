#include "core/feedback/alerts.h"

#include "core/base/log.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/feedback/feedback.texts.h"
#include "core/text/common.texts.h"
#include "core/text/texts.h"

#include <QCoreApplication>
#include <cerrno>
#include <mutex>

static constexpr quint32 operationTexts = 1005;
static constexpr quint32 errorTexts = 1006;

static std::mutex presenterMutex;
static std::function<int(const Alert &)> presenter;

void setAlertPresenter(std::function<int(const Alert &)> newPresenter)
{
    std::lock_guard lock(presenterMutex);
    presenter = std::move(newPresenter);
}

int logAlert(const Alert &alert)
{
    TavLog(alert.information.isEmpty() ? alert.message : alert.message + '\n' + alert.information);
    return alert.buttons.size() > 1 ? AlertAnswer::NobodyThere : AlertAnswer::FirstButton;
}

static int present(const Alert &alert)
{
    std::unique_lock lock(presenterMutex);
    const auto show = presenter;
    lock.unlock();
    if (!show)
        return logAlert(alert);
    const RunLoop::ModalScope scope;
    return show(alert);
}

int runAlert(const Alert &alert)
{
    int result = AlertAnswer::NobodyThere;
    if (RunLoop::onMain([&] { result = present(alert); }, true))
        return result;
    return logAlert(alert); // the program is quitting
}

bool confirm(const QString &question, const QString &details, TextID action, Stakes stakes)
{
    if (stakes == Stakes::Low)
        return runAlert({question, details, {action(), Text::Cancel()}}) == AlertAnswer::FirstButton;
    const AlertStyle style = stakes == Stakes::High ? AlertStyle::Critical : AlertStyle::Informational;
    return runAlert({question, details, {Text::Cancel(), action()}, style}) == AlertAnswer::SecondButton;
}

quint32 ioGetErrorStringID(qint32 code)
{
    switch (code) {
    case Result::FileNotFound:
    case Result::NoSuchVolume:
    case Result::NoSuchFile:
        return 2;
    case Result::WritePermission:
    case Result::VolumeWriteProtected:
    case Result::VolumeLocked:
    case Result::AccessDenied:
    case Result::ServerVolumeLocked:
    case Result::ServerItemLocked:
    case Result::NoWritePermission:
    case 112: // of old file calls
        return 3;
    case Result::DiskFull:
    case Result::DirectoryFull:
    case Result::ServerDiskFull:
    case Result::OutOfSpace:
    case ENOSPC:
    case -192: // of old file calls
        return 4;
    case Result::FileExistsAlready:
        return 6;
    case Result::Failed:
        return 9;
    case Result::FileLocked:
        return 13;
    default:
        return 1;
    }
}

static void tellFailure(const QString &operation, qint32 code, const QString &name)
{
    Alert alert;
    alert.message = Text::CouldNot(operation) + "\n\n" + name;
    alert.information =
        StringFromTable(errorTexts, ioGetErrorStringID(code)) + " (" + QString::number(code) + ')';
    alert.buttons = {Text::OK()};
    alert.style = AlertStyle::Critical;
    runAlert(alert);
}

void ioErrorNameRef(TextID operation, qint32 code, const QString &name)
{
    tellFailure(operation(), code, name);
}

void ioError(TextID operation, qint32 code)
{
    ioErrorNameRef(operation, code, " ");
}

void ioErrorNameRef(quint32 operation, qint32 code, const QString &name)
{
    tellFailure(StringFromTable(operationTexts, operation), code, name);
}

void ioError(quint32 operation, qint32 code)
{
    ioErrorNameRef(operation, code, " ");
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
    displayMessage(error());
    // Queued, since at start-up there is no event loop yet that could end.
    if (quit)
        QMetaObject::invokeMethod(
            QCoreApplication::instance(), [] { QCoreApplication::quit(); }, Qt::QueuedConnection);
}

int TavRunAlertPanel(const QString &message, const QString &information, const QString &firstButton,
    const QString &secondButton)
{
    QStringList buttons = {firstButton};
    if (!secondButton.isEmpty())
        buttons << secondButton;
    return runAlert({message, information, buttons});
}
