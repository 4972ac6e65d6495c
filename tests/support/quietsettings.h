#pragma once

#include <QDir>
#include <QFile>
#include <QMap>

// The contents of quiet.ini, for tests and benchmarks.
inline constexpr char quietSettingsFile[] =
#include "quiet.ini.txt"
    ;

// Call this before the program reads its settings. `configHome` is its XDG_CONFIG_HOME.
inline void writeQuietSettings(const QString &configHome = qEnvironmentVariable("XDG_CONFIG_HOME"))
{
    QDir().mkpath(configHome + "/Tavrolind");
    QFile file(configHome + "/Tavrolind/Tavrolind.ini");
    if (!file.open(QFile::WriteOnly) || file.write(quietSettingsFile) < 0)
        qFatal("the settings cannot be written");
}

inline QMap<QString, QString> quietSettings()
{
    QMap<QString, QString> values;
    for (const QString &line : QString(quietSettingsFile).split('\n')) {
        if (line.contains('=') && !line.startsWith(';'))
            values.insert(line.section('=', 0, 0), line.section('=', 1));
    }
    return values;
}
