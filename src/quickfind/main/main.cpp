#include "core/desktop/statusbar.h"
#include "platform/activation.h"
#include "platform/bus.h"
#include "platform/panel.h"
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

// Qt looks only once, as the icon is made, whether the panel takes it over the bus. At login the panel may
// come later than this program, which then begins anew.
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
    QDir::setCurrent(QDir::rootPath()); // it keeps no volume busy

    std::optional<QDBusConnection> bus = platform::sessionBus();
    if (!bus) {
        qCritical("There is no session bus, by which the programs of a desktop find each other.");
        return EXIT_FAILURE;
    }
    followDesktopColors();
    startAgainWithPanel(&application, *bus, argv[0]);
    StatusBarAppAppDelegate program;
    // Before the name: who finds the one also finds the other.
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
