#pragma once

#include "core/preferences/preferences.h"
#include "core/preferences/textsetup.h"
#include "core/text/texts.h"
#include "support/quietsettings.h"

#include <QApplication>
#include <QTemporaryDir>
#include <optional>

// An application with quiet settings that needs no screen and doesn't touch the home folder.
class Screenless {
public:
    Screenless(int &argc, char **argv)
    {
        for (const char *variable : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
            qputenv(variable, m_home.path().toUtf8());
        writeQuietSettings(); // otherwise, maps would download their tiles
        if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
            qputenv("QT_QPA_PLATFORM", "offscreen");
        m_application.emplace(argc, argv);
        VXPrefsManager::singleton().setupDefaults();
        pmrStringInitString();
    }

private:
    const QTemporaryDir m_home;
    std::optional<QApplication> m_application;
};
