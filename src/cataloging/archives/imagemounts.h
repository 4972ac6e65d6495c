#pragma once

#include "catalog/hooks/diskimagemounter.h"
#include "cataloging/archives/diskimage.h"
#include "platform/files.h"

#include <QObject>
#include <list>
#include <mutex>

class Progress;

// Gives members of disk images a path by unpacking them. They stay until the program quits, since other
// programs may have them open. Made on the main thread.
class ImageMounts : public DiskImageMounter {
public:
    ImageMounts();
    QString mountDiskImage(const QString &image, const QString &member) override; // behind a panel

private:
    struct Mount {
        QString image;
        QList<platform::FileId> version; // of a changed image, nothing that was unpacked before counts
        TemporaryFolder folder{crashGuardTemporaryFolder()};
    };
    QString caMountDiskImage(const QString &image, const QString &member, Progress &progress);
    QString unpack(const QString &image, const QString &member, crashGuardBlock &helper);
    const Mount &mountOf(const QString &image);

    std::timed_mutex m_mutex;
    std::list<Mount> m_mounts;
    // The last one stays open: people mostly want several members of one image.
    const Mount *m_opened = nullptr;
    std::unique_ptr<DiskImage> m_image;
    std::atomic<bool> m_isQuitting = false;
    QObject m_observer;
};
