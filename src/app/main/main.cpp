#include "controls/appearance.h"
#include "controls/customalert.h"
#include "controls/progresswindow.h"
#include "core/preferences.h"
#include "metadata/xmpsidecar.h"

#include <QApplication>
#include <QMainWindow>
#include <csignal>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    QApplication::setApplicationName("Tavrolind");
    VXPrefsManager::singleton().setupDefaults();
    KVAppearance::singleton();
    showAlertsInWindows();
    showProgressInWindows();
    installSidecarOwnershipTest();
    QMainWindow window;
    window.setWindowTitle("Tavrolind");
    window.resize(1280, 800);
    window.show();
    std::signal(SIGTERM, [](int) { QCoreApplication::exit(0); });
    return QApplication::exec();
}
