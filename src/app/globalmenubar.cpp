/*
 * Turns the helper program Skelmar on or off, both for the next login and right now.
 * setAutoLaunchGlobalMenuBar writes or removes a desktop entry in the autostart folder, then
 * starts the helper or asks it over the session bus to quit. StatusBar::Service ties these steps
 * together: it is the bus name that shows whether the helper runs, and it also names the entry and
 * its icon.
 */
#include "app/globalmenubar.h"

#include "core/base/log.h"
#include "core/desktop/statusbar.h"
#include "core/files/fileengine.h"
#include "platform/desktop/applications.h"
#include "platform/system/bus.h"

#include <QCoreApplication>
#include <QDBusConnectionInterface>
#include <QDir>
#include <QStandardPaths>

QString TRGlobalMenuBar::helperAppPath()
{
    return QCoreApplication::applicationDirPath() + "/skelmar";
}

bool TRGlobalMenuBar::helperAppIsRunning()
{
    const auto bus = platform::sessionBus();
    // Without a session bus the helper counts as not running. askToQuit relies on this check,
    // because it uses the bus without testing it.
    return bus && bus->interface()->isServiceRegistered(StatusBar::Service);
}

QString TRGlobalMenuBar::launchAgentPath()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/autostart/"
        + StatusBar::Service + ".desktop";
}

// Leave an entry for this program as it is, because the desktop stores there whether people turned it off.
void TRGlobalMenuBar::activateLaunchAgentForHelperApp(const QString &program)
{
    const QString path = launchAgentPath();
    const QByteArray programLine = platform::entryLine("TryExec", program);
    QByteArray present;
    // The whole TryExec line has to match, so an entry that names another path is written anew
    // after the program has moved.
    if (feFileExists(path) && feLoadFile(path, &present) == 0 && present.split('\n').contains(programLine))
        return;
    const QByteArray entry = "[Desktop Entry]\nType=Application\nName=Tavrolind QuickFind\n" + programLine
        + '\n' + platform::entryLine("Exec", platform::entryCommand({program}))
        + "\nIcon=" + StatusBar::Service.toUtf8() + "\nX-LXQt-Need-Tray=true\n";
    feMakeFolder(QFileInfo(path).path()).ignore("saving tells why");
    feSaveFile(path, entry).logFailure("adding Skelmar to the programs started at login");
}

void TRGlobalMenuBar::removeLaunchAgent()
{
    // Removing an entry that was never written is no failure and should not be logged as one.
    if (feFileExists(launchAgentPath()))
        feDeleteFileAtPath(launchAgentPath())
            .logFailure("removing Skelmar from the programs started at login");
}

// Waits until Skelmar has released its name on the bus, so that another copy can start right away.
static void askToQuit()
{
    constexpr int longestWaitMs = 2000;
    QDBusMessage quit = QDBusMessage::createMethodCall(
        StatusBar::Service, StatusBar::Path, StatusBar::Service, "quickFindQuit");
    // Otherwise the bus could start Skelmar just to deliver the request to quit.
    quit.setAutoStartService(false);
    // Blocks the calling thread for up to two seconds. The answer is ignored, so a timeout passes
    // unnoticed.
    platform::sessionBus()->call(quit, QDBus::Block, longestWaitMs);
}

void TRGlobalMenuBar::setAutoLaunchGlobalMenuBar(bool isWanted)
{
    const QString program = helperAppPath();
    if (!feFileExists(program))
        return TavLog("Could not find ‘Skelmar.app‘!");
    if (isWanted) {
        activateLaunchAgentForHelperApp(program);
        // The autostart entry takes effect only at the next login, so the helper is also started
        // here unless it already runs.
        if (!helperAppIsRunning() && !platform::launch({.command = {program}}, {}))
            TavLog("Skelmar could not be started");
    } else {
        removeLaunchAgent();
        if (helperAppIsRunning())
            askToQuit();
    }
}
