#pragma once

#include <QString>

// Starts and stops Skelmar, the search in the desktop's panel, now and at login.
class TRGlobalMenuBar {
public:
    static void setAutoLaunchGlobalMenuBar(bool isWanted);

    static QString helperAppPath();
    static bool helperAppIsRunning();
    static QString launchAgentPath(); // the file that makes the desktop start Skelmar at login
    static void activateLaunchAgentForHelperApp(const QString &program);
    static void removeLaunchAgent();
};
