#pragma once

#include <QByteArray>
#include <QFile>

// The program saves its settings automatically a few seconds after a change, which can be in the middle of
// any test. Simulated disk errors must not affect them.
inline bool isOfSettings(const QByteArray &path)
{
    return path.startsWith(qgetenv("XDG_CONFIG_HOME") + '/');
}

inline bool isOfSettings(int file)
{
    return isOfSettings(QFile::symLinkTarget("/proc/self/fd/" + QString::number(file)).toUtf8());
}
