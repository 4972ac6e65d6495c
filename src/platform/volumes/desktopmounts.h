#pragma once

#include "platform/mounts/mountinfo.h"
#include "platform/volumes/volumes.h"

// Shares, audio discs, cameras and phones that the desktop's file manager has opened. For the system, they
// are all folders of a single mount, such as "smb-share:server=nas,share=photos".
namespace platform {
QByteArrayList desktopMounts(const QList<Mount> &mounts);
Volume desktopVolume(const QByteArray &mountPath); // without its sizes and dates
bool isDesktopMount(const QByteArray &mountPath, const QList<Mount> &mounts);
}
