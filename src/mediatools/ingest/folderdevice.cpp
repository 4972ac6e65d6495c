/*
 * Lists, copies and deletes the photos and videos in a folder or on a memory card, and makes their
 * thumbnails. Listing runs on its own thread: it records the folder's ID, searches the tree, has
 * helpers add the capture facts and sends the files to the session's listener in portions. Later
 * checks compare the disk with what was recorded, so that another card in the same reader isn't
 * mistaken for the first. Cards differ in that they delete files directly, can be ejected, and are
 * identified by name and size if they have no disk ID.
 */
#include "mediatools/ingest/folderdevice.h"

#include "catalog/media/filekinds.h"
#include "cataloging/volumes/diskid.h"
#include "core/base/log.h"
#include "core/base/parallel.h"
#include "core/base/runloop.h"
#include "core/desktop/desktop.texts.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/files/trash.h"
#include "mediatools/ingest/capturefacts.h"
#include "metadata/client/helperpicture.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"

#include <QDir>
#include <QFileInfo>
#include <QThreadPool>
#include <cerrno>
#include <filesystem>
#include <mutex>
#include <thread>

namespace {
using Telling = IngestSession::Telling;

size_t mostThreads()
{
    // hardware_concurrency() returns 0 if the number is unknown, which becomes 2 here. 16 becomes
    // 8.
    static const size_t most = std::clamp(std::thread::hardware_concurrency(), 2u, 8u);
    return most;
}

QThreadPool &thumbnailThreads()
{
    static QThreadPool *const threads = [] {
        auto *pool = new QThreadPool; // never deleted, so that quitting doesn't wait for a volume that hangs
        pool->setMaxThreadCount(int(mostThreads()));
        return pool;
    }();
    return *threads;
}

constexpr qint64 nanoseconds = 1'000'000'000;

IngestFile fileOf(const QByteArray &folder, const platform::FolderItem &item)
{
    IngestFile file;
    // The path is relative to the device's root and keeps the raw bytes, so that the file can be
    // found again even if its name isn't valid text.
    file.path = folder + item.name;
    file.name = fileNameText(item.name);
    file.size = item.file.size;
    file.modified = item.file.modified / nanoseconds;
    file.modifiedLocally = file.modified + platform::fileLayer().kernelTimeZone(); // as on FAT disks
    // A copied file's creation date is the day it was copied, so use the earlier date.
    const qint64 birth = item.file.birth ? item.file.birth : item.file.modified;
    // Without the fallback above, a missing birth date of 0 would always be the earlier one and
    // put the file in 1970.
    file.created = civilFromUnixTime(std::min(birth, item.file.modified) / nanoseconds);
    return file;
}

bool isMedia(const QString &name)
{
    return fteIsPhotoSuffix(name) || fteIsMovieSuffix(name);
}

// On Windows disks, the Trash is a folder that only Windows hides.
bool isHidden(const QByteArray &name)
{
    return name.startsWith('.') || name.compare("$RECYCLE.BIN", Qt::CaseInsensitive) == 0;
}

// True for sidecars, which are copied with their photo. They can be named "photo.xmp" or "photo.nef.xmp".
bool goesWithMedia(const platform::FolderItem &item, const std::vector<platform::FolderItem> &folder)
{
    if (!isSidecar(item.name))
        return false;
    // For "photo.xmp", the stem is "photo", which matches the base name of "photo.nef". For
    // "photo.nef.xmp", it is "photo.nef", which matches the whole name.
    const QByteArray stem = item.name.first(item.name.lastIndexOf('.'));
    const QString owner = fileNameText(stem);
    const auto isOwner = [&](const platform::FolderItem &other) {
        if (!other.name.startsWith(stem)) // skip the slower checks for most files
            return false;
        const QString media = fileNameText(other.name);
        return isMedia(media) && (media == owner || QFileInfo(media).completeBaseName() == owner);
    };
    return std::ranges::any_of(folder, isOwner);
}

// Finds photos and videos, also inside packages. Skips hidden items. Follows links to files, but not to
// folders.
class FileSearch {
public:
    using NoteUnread = std::function<void(const QByteArray &path, int error)>;

    // The root and the session are kept by reference, so both must outlive the search.
    FileSearch(const QByteArray &root, const IngestSession &session, NoteUnread noteUnread)
        : m_root(root)
        , m_session(session)
        , m_noteUnread(std::move(noteUnread))
    {
    }

    void searchFolder(const QByteArray &folder = {}); // ends with "/", or is empty for the root

    QList<IngestFile> media;
    QStringList otherSuffixes; // of the files that aren't photos or videos

private:
    const QByteArray &m_root;
    const IngestSession &m_session;
    const NoteUnread m_noteUnread;
};

void FileSearch::searchFolder(const QByteArray &folder)
{
    std::vector<platform::FolderItem> items;
    const int error = platform::listFolder(m_root + folder, &items);
    // An error doesn't end the search: items that were listed in spite of it are still handled
    // below. The path is noted without its final slash, and the root as an empty path.
    if (error && !folder.endsWith("lost+found/")) // only the system can read that
        m_noteUnread(folder.chopped(folder.isEmpty() ? 0 : 1), error);
    for (const platform::FolderItem &item : items) {
        if (!m_session.isOpen())
            return;
        if (isHidden(item.name))
            continue;
        const QString name = fileNameText(item.name);
        // Following links to folders could recurse endlessly if one points to a parent folder. An
        // item with mode 0 is neither a folder nor a regular file and is noted as unread, but a
        // link like that only if it is named like a photo or video.
        if (item.file.isFolder() && !item.isLink)
            searchFolder(folder + item.name + '/');
        else if (item.file.isRegular() && isMedia(name))
            media.append(fileOf(folder, item));
        else if (item.file.isRegular() && !goesWithMedia(item, items))
            otherSuffixes << QFileInfo(name).suffix();
        else if (!item.file.mode && (!item.isLink || isMedia(name)))
            m_noteUnread(folder + item.name, EIO);
    }
}

// Sends files in small groups, so that the first ones appear immediately.
class Portions {
public:
    explicit Portions(IngestSession &session)
        : m_session(session)
    {
    }

    void add(const IngestFile &file)
    {
        constexpr qsizetype filesInOne = 14;
        std::unique_lock lock(m_mutex);
        m_files << file;
        if (m_files.size() < filesInOne)
            return;
        // The 14th file takes the whole group with it. The lock is released before telling,
        // because that waits for the listener, and the other helpers would be stuck in add()
        // meanwhile.
        const QList<IngestFile> portion = std::exchange(m_files, {});
        lock.unlock();
        m_session.tell([=](IngestListener &listener) { listener.filesArrived(portion); }, Telling::Waits);
    }

    void finish(const QStringList &otherSuffixes)
    {
        // Call this only after the last add(), because it reads m_files without the lock.
        // Everything goes into one call, so the listener gets the remaining files before it hears
        // that the list is complete. Of 30 files, 2 are left for this.
        m_session.tell([rest = m_files, otherSuffixes](IngestListener &listener) {
            if (!rest.isEmpty())
                listener.filesArrived(rest);
            listener.otherFilesFound(otherSuffixes);
            listener.allFilesListed();
        });
    }

private:
    IngestSession &m_session;
    std::mutex m_mutex;
    QList<IngestFile> m_files;
};
}

TavCameraFolderDevice::TavCameraFolderDevice(const QString &folder)
    : m_folder(QDir::cleanPath(folder))
    , m_root(fileSystemPath(m_folder) + '/')
{
}

QString TavCameraFolderDevice::name() const
{
    return QFileInfo(m_folder).fileName();
}

QString TavCameraFolderDevice::findIdentity() const
{
    const QString disk = soWriteOrGetDiskID(m_folder);
    // The path is a weaker identity, because different disks can appear at the same path.
    return disk.isEmpty() ? m_folder : disk;
}

bool TavCameraFolderDevice::isThere() const
{
    platform::FileId now;
    if (platform::fileId(m_root, &now, true) != 0 || !now.isFolder())
        return false;
    const Listed before = listed();
    // On cards and some shares, a folder can get another inode number at any time.
    const bool isSameFolder = now.sameFile(before.folder) || now.modified == before.folder.modified;
    // An inode of 0 means that nothing has been listed yet, so there is nothing to compare with.
    // Another card can match in mount and folder number and still be found out by its disk ID.
    // That is read last, only if the rest matches.
    return before.folder.inode == 0
        || (isSameFolder && now.mount == before.folder.mount
            && (before.diskID.isNull() || soCopyDeviceIDString(m_folder) == before.diskID));
}

TavCameraFolderDevice::Listed TavCameraFolderDevice::listed() const
{
    // Returns a copy under the lock, because the listing thread can replace m_listed while another
    // thread is in isThere().
    const std::lock_guard lock(m_mutex);
    return m_listed;
}

void TavCameraFolderDevice::setListed(const Listed &listed)
{
    const std::lock_guard lock(m_mutex);
    m_listed = listed;
}

// Optical drives get slower if several files are read at once.
int TavCameraFolderDevice::fetchesAtOnce() const
{
    if (m_filesAtOnce == 0) {
        const std::optional<platform::Volume> volume = platform::volumeOf(m_folder);
        // A folder whose volume is unknown is treated like one on an ordinary disk. The result is
        // at least 1, so 0 can stand for "not known yet".
        m_filesAtOnce = volume && volume->optical ? 1 : int(mostThreads());
    }
    return m_filesAtOnce;
}

void TavCameraFolderDevice::list(const IngestSession::Ref &session)
{
    // The thread is detached, so it holds shared pointers to the device and the session. Both stay
    // alive until it ends, even if the window is closed.
    std::thread([self = self(), session, root = m_root] {
        const auto isWanted = [&] { return session->isOpen(); };
        Listed listed;
        platform::fileId(root, &listed.folder, true);
        // Recorded before the search, so that isThere() can notice another card even while a long
        // search is running. The disk ID follows at the end.
        self->setListed(listed);
        FileSearch search(root, *session, [&](const QByteArray &path, int error) {
            TavForceLog("TavCameraFolderDevice Error " + qt_error_string(error) + " scanning "
                + fileNameText(root + path));
            self->noteUnread(*session, path);
        });
        search.searchFolder();
        QList<IngestFile> &files = search.media;
        Portions portions(*session);
        std::atomic<qsizetype> next = 0;
        // Each thread starts a helper process, which isn't worth it for a few files.
        constexpr size_t filesOfOneHelper = 14;
        // 5 files give 0, which is raised to 1. 100 files give 7, or fewer if fetchesAtOnce() is
        // lower, such as 1 on an optical drive.
        const size_t helpers =
            std::clamp(size_t(files.size()) / filesOfOneHelper, size_t(1), size_t(self->fetchesAtOnce()));
        runInParallel(helpers, [&](size_t) {
            withIdleHelper(isWanted, [&](crashGuardBlock &helper) {
                // The shared counter gives each index to one helper, so the helpers write to
                // different elements of the list and need no lock for it.
                for (qsizetype i; isWanted() && (i = next++) < files.size();) {
                    IngestFile &file = files[i];
                    // IDs follow the order of the search, starting at 1, whichever helper finishes
                    // first. Thumbnails and deletions refer to files by these IDs.
                    file.id = quint32(i + 1);
                    addCaptureFacts(fileNameText(root + file.path), helper, isWanted, &file);
                    portions.add(file);
                }
            });
        });
        if (isWanted()) {
            // This can store a new disk ID, so it must come before the ID is read and the folder's
            // date is taken again.
            self->identity();
            listed.diskID = soCopyDeviceIDString(self->m_folder);
            // Storing the disk ID has changed the folder's date.
            if (platform::FileId now; platform::fileId(root, &now, true) == 0 && now.sameFile(listed.folder))
                listed.folder = now;
            // If the path now leads to a different folder, the record of the first one is kept, so
            // that isThere() can tell them apart.
            self->setListed(listed);
        }
        portions.finish(search.otherSuffixes);
    }).detach();
}

std::shared_ptr<TavCameraFolderDevice> TavCameraFolderDevice::self()
{
    // This needs a device that is owned by a shared_ptr. Otherwise, shared_from_this() throws.
    return std::static_pointer_cast<TavCameraFolderDevice>(shared_from_this());
}

void TavCameraFolderDevice::makeThumbnail(const IngestSession::Ref &session, const IngestFile &file)
{
    const auto make = [self = self(), session, id = file.id, path = fileNameText(m_root + file.path)] {
        // A job can wait in the pool for long, so this is checked when it starts and again while
        // the picture is read. Jobs that start during ejection leave the card alone.
        const auto isWanted = [&] { return session->isOpen() && !self->m_isLeaving; };
        const QByteArray jpeg = isWanted() ? ingestThumbnail(path, isWanted) : QByteArray();
        // An empty JPEG is sent too, so that the listener gets an answer for each job.
        session->tell([=](IngestListener &listener) { listener.thumbnailArrived(id, jpeg); });
    };
    // The counter has no lock, so call this from one thread only. The latest request gets the
    // highest priority.
    thumbnailThreads().start(make, ++m_thumbnailsWanted); // higher numbers come first
}

// False if somebody edited the file, or if another card has a file with the same name.
bool TavCameraFolderDevice::isAsListed(const IngestFile &file) const
{
    platform::FileId now;
    // The listed date is in whole seconds, so the current one is divided in the same way: 5.9
    // seconds was stored as 5 and must still match.
    return platform::currentFileId(m_root + file.path, &now) == 0 && now.size == file.size
        && now.modified / nanoseconds == file.modified;
}

Result TavCameraFolderDevice::removeFile(const QString &path) const
{
    return trashWithSidecars(path);
}

void TavCameraFolderDevice::remove(const IngestSession::Ref &session, const QList<IngestFile> &files)
{
    std::thread([self = self(), session, files] {
        QList<quint32> removed;
        for (const IngestFile &file : files) {
            const QString path = fileNameText(self->m_root + file.path);
            // Each file is checked just before it is removed, because the card can be changed
            // while the loop is running. A failure is logged and doesn't stop the others.
            if (const int error =
                    self->isAsListed(file) ? self->removeFile(path) : Result(Result::FileNotFound))
                TavLog("error " + QString::number(error) + " deleting media file " + path);
            else
                removed << file.id;
        }
        // The listener gets the IDs that are gone and the number requested, so failures show up as
        // the difference.
        session->tellOfDeletion(removed, files.size());
    }).detach();
}

Result TavCameraFolderDevice::fetch(
    const IngestFile &file, const QString &path, platform::CopyObserver &observer)
{
    const QByteArray target = fileSystemPath(path);
    if (target.isNull())
        return Result::NoPath;
    // Copy the file that a link points to, not the link.
    std::error_code missing;
    // This also fails if the file is gone, so that the copy isn't started at all.
    const std::string source = std::filesystem::canonical((m_root + file.path).constData(), missing);
    if (missing)
        return desktopResult(missing.value());
    const platform::CopyOptions options{
        .rights = platform::CopyOptions::Rights::KeptButWritable, .flushes = true};
    const int error = platform::copyItem(QByteArray::fromStdString(source), target, options, observer);
    // Cancelling has its own result, so that callers can tell it from a disk error.
    return error == ECANCELED ? int(Result::Cancelled) : desktopResult(error);
}

TavCameraCard::TavCameraCard(const platform::Volume &volume)
    : TavCameraFolderDevice(volume.mountPath)
    , m_volume(volume)
{
}

QString TavCameraCard::findIdentity() const
{
    const QString disk = soWriteOrGetDiskID(folder());
    // The mount path isn't used here, because another card can be mounted at the same place. A
    // card named "CARD" with 32000000000 bytes becomes "CARD 32000000000".
    return disk.isEmpty() ? m_volume.name + ' ' + QString::number(m_volume.totalBytes) : disk;
}

// The mount folder alone isn't enough, because it may remain after the card is gone.
bool TavCameraCard::isThere() const
{
    const std::optional<platform::Volume> volume = platform::volumeOf(folder());
    // If only the mount folder is left, it belongs to the volume around it, whose mount path is
    // different.
    return volume && volume->mountPath == m_volume.mountPath && volume->name == m_volume.name
        && TavCameraFolderDevice::isThere();
}

Result TavCameraCard::removeFile(const QString &path) const
{
    // Files in a Trash on the card would still take up its space.
    return deleteWithSidecars(path);
}

// Tries several times, because running thumbnail jobs, ours or the desktop's, keep the card busy for a
// moment.
void TavCameraCard::goAway(const IngestSession::Ref &session)
{
    std::thread([self = std::static_pointer_cast<TavCameraCard>(shared_from_this()), session] {
        constexpr int attempts = 20;
        constexpr std::chrono::milliseconds between{250};
        // Set before the first attempt, so that waiting thumbnail jobs finish without reading and
        // release the card sooner.
        self->setLeaving(true);
        int error = platform::ejectVolume(self->folder());
        // Only a busy card is worth another attempt; other errors end the loop. With the attempt
        // above, that makes up to 20, with 19 pauses of 250 ms, or 4.75 seconds of waiting.
        for (int attempt = 1; error == EBUSY && attempt < attempts; ++attempt) {
            std::this_thread::sleep_for(between);
            error = platform::ejectVolume(self->folder());
        }
        // Reset in any case, because the card stays in use if ejecting failed, and its thumbnails
        // must work again.
        self->setLeaving(false);
        if (!error)
            return;
        const QString message = Text::EjectingFailed(self->name()) + ". " + qt_error_string(error);
        TavLog(message);
        // The session is checked on the main thread when the message is due, not here, because the
        // window can be closed in between.
        const auto tell = [=] {
            if (session->isOpen())
                session->tell([=](IngestListener &listener) { listener.deviceHasTrouble(message); });
            else
                displayMessage(message); // the window was closed meanwhile
        };
        RunLoop::onMain(tell, false);
    }).detach();
}

IngestDevice::Ref folderDevice(const QString &folder)
{
    // Must be a shared_ptr, because the device's threads get their own reference through self().
    return std::make_shared<TavCameraFolderDevice>(folder);
}
