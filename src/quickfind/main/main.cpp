#include "core/desktop/statusbar.h"
#include "platform/desktop/activation.h"
#include "platform/desktop/panel.h"
#include "platform/system/bus.h"
#include "quickfind/colors.h"
#include "quickfind/quickfind.texts.h"
#include "quickfind/statusbarapp.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <unistd.h>

static bool isToShowWindow()
{
    const QCommandLineOption show("show", Text::HelpOnShow());
    QCommandLineParser parser;
    parser.setApplicationDescription(Text::HelpOnQuickFind());
    parser.addHelpOption();
    parser.addVersionOption();
    parser.addOption(show);
    parser.process(QCoreApplication::arguments());
    return parser.isSet(show);
}

static void openWindowOfOther(const QDBusConnection &bus)
{
    QDBusMessage open = QDBusMessage::createMethodCall(
        StatusBar::Service, StatusBar::Path, StatusBar::Service, "serviceOpenFindWindow");
    bus.call(open << platform::takeActivationToken());
}

// Qt checks only once, when the icon is created, whether the panel accepts icons over the bus. At login the
// panel may start later than this program, which then restarts itself.
static void startAgainWithPanel(QObject *context, QDBusConnection bus, char *program)
{
    if (platform::panelTakesIcons())
        return;
    platform::watchPanelTakesIcons(context, [bus, program]() mutable {
        bus.unregisterService(StatusBar::Service);
        char *const arguments[] = {program, nullptr};
        ::execv("/proc/self/exe", arguments);
    });
}

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    QApplication::setApplicationName("Skelmar");
    QApplication::setApplicationVersion(TAVROLIND_VERSION);
    QApplication::setDesktopFileName(StatusBar::Service);
    QApplication::setQuitOnLastWindowClosed(false);
    const bool showsWindow = isToShowWindow();
    QDir::setCurrent(QDir::rootPath()); // so that volumes can be unmounted while we run

    std::optional<QDBusConnection> bus = platform::sessionBus();
    if (!bus) {
        qCritical("There is no session bus, by which the programs of a desktop find each other.");
        return EXIT_FAILURE;
    }
    followDesktopColors();
    startAgainWithPanel(&application, *bus, argv[0]);
    StatusBarAppAppDelegate program;
    // Register the object before the name, because a program that finds the name expects the object.
    bus->registerObject(StatusBar::Path, &program, QDBusConnection::ExportScriptableInvokables);
    if (!bus->registerService(StatusBar::Service)) {
        if (showsWindow)
            openWindowOfOther(*bus);
        else
            qInfo("another instance of 'Skelmar.app' is already running, we are quitting now.");
        return EXIT_SUCCESS;
    }
    program.showIcon();
    if (showsWindow)
        program.toggleTavrolindWindow();
    return QApplication::exec();
}
