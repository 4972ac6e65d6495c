#include "platform/desktop/desktop.h"

#include "platform/desktop/activation.h"
#include "platform/desktop/applications.h"
#include "platform/system/bus.h"

#include <QDBusReply>
#include <QDBusUnixFileDescriptor>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>
#include <QUrl>
#include <fcntl.h>
#include <unistd.h>

namespace platform {

static constexpr int answerTimeoutMs = 2000;

// Doesn't wait for an answer, because a file manager may take seconds to start.
static bool showInFileManager(const QStringList &paths)
{
    const QString service = "org.freedesktop.FileManager1";
    const std::optional<QDBusConnection> bus = sessionBus();
    if (!bus || !hasService(*bus, service))
        return false;
    QStringList urls;
    for (const QString &path : paths)
        urls.append(QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded));
    QDBusMessage message =
        QDBusMessage::createMethodCall(service, "/org/freedesktop/FileManager1", service, "ShowItems");
    message << urls << takeActivationToken();
    return bus->send(message);
}

bool revealFiles(const QStringList &paths, const std::function<void()> &failed)
{
    if (paths.isEmpty())
        return false;
    return showInFileManager(paths) || openWithDesktop(QFileInfo(paths.first()).absolutePath(), failed);
}

// The opened program continues when this one quits.
static bool startOpener(
    const QString &name, const QStringList &arguments, const std::function<void()> &failed = {})
{
    // Without a display, it would look for a text browser.
    const bool hasScreen =
        qEnvironmentVariableIsSet("DISPLAY") || qEnvironmentVariableIsSet("WAYLAND_DISPLAY");
    const QString program = QStandardPaths::findExecutable(name);
    if (!hasScreen || program.isEmpty())
        return false;
    auto opener = std::make_unique<QProcess>();
    opener->setProgram(program);
    opener->setArguments(arguments);
    opener->setStandardInputFile(QProcess::nullDevice());
    opener->setStandardOutputFile(QProcess::nullDevice());
    opener->setStandardErrorFile(QProcess::nullDevice());
    passActivationToken(*opener);
    if (!failed)
        return opener->startDetached();

    // Some openers end only when the program they have started ends, and return its exit code.
    constexpr std::chrono::seconds longestSearch(30);
    opener->setChildProcessModifier([] { setsid(); });
    QObject::connect(opener.get(), &QProcess::finished, opener.get(),
        [failed, process = opener.get(), end = QDeadlineTimer(longestSearch)](int code) {
            process->deleteLater();
            if (code != 0 && !end.hasExpired())
                failed();
        });
    opener->start();
    if (!opener->waitForStarted())
        return false;
    // Deleting a QProcess ends the child, so those that are still running when we quit are never deleted.
    static auto *const running = new QObject;
    opener.release()->setParent(running);
    return true;
}

bool openWithDesktop(const QString &pathOrUrl, std::function<void()> failed)
{
    const bool isUrl = pathOrUrl.contains("://") || pathOrUrl.startsWith("mailto:");
    if (!isUrl && isProgram(pathOrUrl))
        return revealFiles({pathOrUrl}, failed);
    return !pathOrUrl.isEmpty()
        && startOpener("xdg-open", {isUrl ? pathOrUrl : QFileInfo(pathOrUrl).absoluteFilePath()}, failed);
}

bool composeMail(const QStringList &attachedFiles, const std::function<void()> &failed)
{
    QStringList arguments = {"--utf8"};
    for (const QString &path : attachedFiles)
        arguments << "--attach" << QFileInfo(path).absoluteFilePath();
    return startOpener("xdg-email", arguments, failed);
}

bool notify(const QString &title, const QString &text)
{
    const QString service = "org.freedesktop.Notifications";
    const QString object = "/org/freedesktop/Notifications";
    const std::optional<QDBusConnection> bus = sessionBus();
    if (!bus || !hasService(*bus, service))
        return false;
    const QDBusReply<QStringList> abilities =
        bus->call(QDBusMessage::createMethodCall(service, object, service, "GetCapabilities"), QDBus::Block,
            answerTimeoutMs);
    const bool readsMarkup = abilities.value().contains("body-markup");
    const QString program = "Tavrolind";
    QDBusMessage message = QDBusMessage::createMethodCall(service, object, service, "Notify");
    message << program << 0u << program.toLower() << title << (readsMarkup ? text.toHtmlEscaped() : text)
            << QStringList() << QVariantMap() << -1;
    return bus->send(message);
}

StayAwake::StayAwake(const QString &reason)
{
    const std::optional<QDBusConnection> bus = systemBus();
    const QString service = "org.freedesktop.login1";
    if (!bus || !hasService(*bus, service))
        return;
    QDBusMessage message = QDBusMessage::createMethodCall(
        service, "/org/freedesktop/login1", "org.freedesktop.login1.Manager", "Inhibit");
    message << QString("sleep:idle") << QString("Tavrolind") << reason << QString("block");
    const QDBusReply<QDBusUnixFileDescriptor> reply = bus->call(message, QDBus::Block, answerTimeoutMs);
    if (reply.isValid())
        m_file = fcntl(reply.value().fileDescriptor(), F_DUPFD_CLOEXEC, 0);
}

StayAwake::~StayAwake()
{
    if (m_file >= 0)
        close(m_file); // this tells the service that we are done
}
}
