#pragma once

#include "platform/files/files.h"

#include <QObject>

// Checks whether a path still leads to the same volume after people were asked about it or cataloging took a
// while. Memory cards of one camera can have the same name, and even the same device, inode and mount numbers
// in the same reader. Only the unmount in between shows that they were swapped. Main thread only.
class WatchedVolume {
public:
    explicit WatchedVolume(const QString &path); // the volume with this folder

    bool isStillThere() const;

private:
    QByteArray m_path;
    platform::FileId m_root;
    bool m_wasUnmounted = false;
    QObject m_watch;
};
