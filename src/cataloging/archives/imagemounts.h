#pragma once

#include "catalog/hooks/diskimagemounter.h"
#include "cataloging/archives/diskimage.h"
#include "platform/files/files.h"

#include <QObject>
#include <list>
#include <mutex>

class Progress;

// Unpacks files from disk images, so that they have a path. The files stay until the program quits, since
// other programs may have them open. Create this on the main thread.
class ImageMounts : public DiskImageMounter {
public:
    ImageMounts();
    QString mountDiskImage(const QString &image, const QString &member) override; // shows a progress panel

private:
    struct Mount {
        QString image;
        QList<platform::FileId> version; // if the image changes, files unpacked before are no longer used
        TemporaryFolder folder{crashGuardTemporaryFolder()};
    };
    QString caMountDiskImage(const QString &image, const QString &member, Progress &progress);
    QString unpack(const QString &image, const QString &member, crashGuardBlock &helper);
    const Mount &mountOf(const QString &image);

    std::timed_mutex m_mutex;
    std::list<Mount> m_mounts;
    // The last image stays open, because people often want several files from one image.
    const Mount *m_opened = nullptr;
    std::unique_ptr<DiskImage> m_image;
    std::atomic<bool> m_isQuitting = false;
    QObject m_observer;
};
