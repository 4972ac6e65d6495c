/*
 * Unpacks members of disk images into temporary folders and returns their paths. A mutex admits
 * one request at a time, since all of them share the open image and the list of folders. Each
 * version of an image has its own folder, and quitting drops them all.
 */
#include "cataloging/archives/imagemounts.h"

#include "cataloging/archives/archives.texts.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/job.h"
#include "core/files/fileengine.h"
#include "metadata/client/helperpicture.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QThread>

ImageMounts::ImageMounts()
{
    Notifications::center().observe(Notify::Quitting, &m_observer, [this] {
        // Set before waiting for the lock, because a request that holds the mutex reads this flag
        // in its condition for withIdleHelper().
        m_isQuitting = true;
        if (const std::unique_lock lock(m_mutex, std::chrono::seconds(2)); lock) {
            m_opened = nullptr;
            m_image.reset();
            m_mounts.clear();
        }
        m_isQuitting = false;
    });
}

QString ImageMounts::mountDiskImage(const QString &image, const QString &member)
{
    if (QThread::currentThread() != QCoreApplication::instance()->thread()) {
        UnseenProgress unseen;
        return caMountDiskImage(image, member, unseen);
    }
    QString path;
    const int result =
        runJob({QFileInfo(image).fileName(), Text::UnpackingFromImage}, [&](Progress &progress) {
            progress.setItemName(QFileInfo(member).fileName());
            path = caMountDiskImage(image, member, progress);
            return 0;
        });
    return result == 0 ? path : QString();
}

const ImageMounts::Mount &ImageMounts::mountOf(const QString &image)
{
    // The first entry is the image file itself. The others are the files in its "bands" folder, if
    // it has one, so a change to a single band also leads to a new folder.
    QList<platform::FileId> version(1);
    platform::fileId(fileSystemPath(image), &version.first(), true);
    std::vector<platform::FolderItem> bands;
    platform::listFolder(fileSystemPath(image + "/bands"), &bands);
    for (const platform::FolderItem &band : bands)
        version << band.file;
    for (const Mount &mount : m_mounts) {
        if (mount.image == image && mount.version == version)
            return mount;
    }
    // A std::list never moves its elements, so m_opened stays valid when mounts are added.
    return m_mounts.emplace_back(image, version);
}

QString ImageMounts::caMountDiskImage(const QString &image, const QString &member, Progress &progress)
{
    const std::lock_guard lock(m_mutex);
    QString path;
    withIdleHelper([&] { return !m_isQuitting && !progress.isCancelled(); },
        [&](crashGuardBlock &helper) { path = unpack(image, member, helper); });
    return path;
}

QString ImageMounts::unpack(const QString &image, const QString &member, crashGuardBlock &helper)
{
    const Mount &mount = mountOf(image);
    ArchiveOutcome outcome;
    if (m_opened != &mount) {
        m_image = std::make_unique<DiskImage>();
        outcome = m_image->open(helper, image, [] {});
        // Only a passing outcome leaves this null, so that the next request opens the image again.
        // After a lasting error, the members listed before it can still be unpacked.
        m_opened = outcome.isPassing() ? nullptr : &mount;
    }
    const std::optional<quint32> number = m_image->findCataloged(member.toUtf8());
    // False for a missing member as well as for number 0, the top of the image.
    if (m_opened && number > 0u) {
        outcome = m_image->unpack(helper, m_image->withAllInIt(*number), mount.folder);
        if (!outcome.isPassing() && m_image->isUnpacked(*number, mount.folder))
            return fileNameText(m_image->topIn(mount.folder) + '/' + m_image->tree()[*number].path);
    }
    TavForceLog(formatText("%@ could not be unpacked from the disk image %@: %@",
        {member, image, outcome.error ? outcome.reason() : QString("it is no file or folder in there")}));
    return {};
}
