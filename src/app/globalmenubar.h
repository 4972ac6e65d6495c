#pragma once

#include <QString>

// Skelmar, the search in the desktop's panel: whether it runs, and starts when people log in.
class TRGlobalMenuBar {
public:
    static void setAutoLaunchGlobalMenuBar(bool isWanted);

    static QString helperAppPath();
    static bool helperAppIsRunning();
    static QString launchAgentPath(); // what the desktop reads at login
    static void activateLaunchAgentForHelperApp(const QString &program);
    static void removeLaunchAgent();
};
