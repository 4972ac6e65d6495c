#pragma once

#include "platform/files.h"

#include <QObject>

struct catSettingsBlock;

// Tells whether the volume of a request is still the one that lies at its path, after people were asked
// something or a run took its time. The cards of one camera follow each other under one name, and in one
// reader with the same device, inode and mount numbers: only the unmount in between tells them apart.
// Main thread only.
class WatchedVolume {
public:
    explicit WatchedVolume(const catSettingsBlock &request);

    bool isStillThere() const;

private:
    const QByteArray m_path;
    platform::FileId m_root;
    bool m_wasUnmounted = false;
    QObject m_watch;
};
