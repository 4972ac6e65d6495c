#pragma once

#include <QByteArray>
#include <QFile>

// The program saves its settings by itself some seconds after a change, in the middle of any test. A disk
// that a test makes full or faulty leaves them alone.
inline bool isOfSettings(const QByteArray &path)
{
    return path.startsWith(qgetenv("XDG_CONFIG_HOME") + '/');
}

inline bool isOfSettings(int file)
{
    return isOfSettings(QFile::symLinkTarget("/proc/self/fd/" + QString::number(file)).toUtf8());
}
