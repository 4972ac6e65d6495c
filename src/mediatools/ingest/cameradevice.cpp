/*
 * Lists, previews, copies and deletes the files of a connected camera. Calls to the camera run as
 * tasks on a single thread, ordered by priority, and share one connection that is opened when a
 * task first needs it and closed by letGo or the destructor. A listing is a chain of short steps,
 * each of which queues the next. Listings, thumbnails and deletions return at once and answer
 * through the session, while fetch blocks its caller until the file is in place or has failed.
 */
#include "mediatools/ingest/cameradevice.h"

#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/formats/imagedata.h"
#include "core/formats/jpegdata.h"
#include "mediatools/ingest/ingest.texts.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSemaphore>
#include <QThread>
#include <QThreadPool>
#include <cerrno>
#include <fcntl.h>
#include <limits>
#include <sys/stat.h>
#include <sys/statvfs.h>

namespace {
// Priorities on the camera thread. Thumbnails have the lowest, and the latest request for one comes first.
enum Urgency : int {
    // Thumbnails use a rising counter as their priority, so these values sit at the top of the
    // range: Listing is the maximum minus 3, Looking minus 2 and Download minus 1. The pool starts
    // higher numbers first.
    Listing = std::numeric_limits<int>::max() - 3,
    Looking,
    Download,
};

// One thread makes all calls to cameras, because the library doesn't support more. Each task except a
// download is short, so that other requests get their turn.
QThreadPool &cameraThread()
{
    static QThreadPool *const thread = [] {
        auto *pool = new QThreadPool; // never deleted, because a camera may have stopped responding
        pool->setMaxThreadCount(1);
        // A negative timeout keeps the thread alive while it's idle, so the calls don't move to a
        // new thread after a pause.
        pool->setExpiryTimeout(-1);
        return pool;
    }();
    return *thread;
}

// Runs `call` on the camera thread and returns when it has finished. Because the caller waits,
// `call` may use the caller's local variables by reference.
void waitForCameras(Urgency urgency, const std::function<void()> &call)
{
    // A task that is already on the camera thread must call directly. Waiting for a second task
    // there would never end, because the only thread would be waiting for itself.
    if (cameraThread().contains(QThread::currentThread()))
        return call();
    QSemaphore isDone;
    cameraThread().start(
        [&] {
            call();
            isDone.release();
        },
        urgency);
    isDone.acquire();
}

// Cameras don't rotate their previews. Only the photo's EXIF data says which way is up.
QByteArray uprightPreview(const QByteArray &jpeg, const QByteArray &exif)
{
    constexpr qsizetype startSize = 2, lengthSize = 2, longestExif = 0xFFFF - lengthSize;
    constexpr int largestPreview = 640;
    constexpr double quality = 0.8;
    if (!jpeg.startsWith("\xFF\xD8"))
        return {};
    // The segment's length field has 16 bits and counts its own 2 bytes, which leaves 65,533 for
    // the data. Longer EXIF data is cut there. For 100 bytes, the field says 102.
    const QByteArray told = exif.first(std::min(exif.size(), longestExif));
    const QByteArray marker = ByteWriter(ByteReader::BigEndian)
                                  .u16(0xFFE1)
                                  .u16(quint16(told.size() + lengthSize))
                                  .bytes(told)
                                  .result();
    // The segment goes right after the two bytes that start a JPEG, where decoders look for the
    // orientation.
    const QByteArray whole = told.isEmpty() ? jpeg : jpeg.first(startSize) + marker + jpeg.sliced(startSize);
    return jpegData(imageFromData(whole, largestPreview), quality);
}
}

// Lists a few files at a time, and then lets other requests go first.
class TavConnectedCamera::Listing : public std::enable_shared_from_this<Listing> {
public:
    Listing(std::shared_ptr<TavConnectedCamera> device, IngestSession::Ref session)
        : m_device(std::move(device))
        , m_session(std::move(session))
    {
    }

    void goOn()
    {
        // The queued task holds the pointer that keeps this object alive, as list() doesn't store
        // one. The listing therefore goes away by itself when no further step is queued.
        cameraThread().start([self = shared_from_this()] { self->step(); }, Urgency::Listing);
    }

private:
    void step();
    void openFolder(platform::CameraConnection &camera, const QByteArray &folder);
    void tellSomeFiles(platform::CameraConnection &camera);
    void finish();
    void tellWhyClosed(int error);

    const std::shared_ptr<TavConnectedCamera> m_device;
    const IngestSession::Ref m_session;
    QByteArrayList m_folders = {"/"};
    QByteArrayList m_files;
    QStringList m_otherSuffixes; // of the files that aren't photos or videos
    quint32 m_lastId = 0;
    int m_lastError = 0;
};

void TavConnectedCamera::Listing::step()
{
    if (!m_session->isOpen())
        return;
    int error = 0;
    // Asked for again in each step, because letGo may have closed the connection since the last
    // one.
    platform::CameraConnection *const camera = m_device->connection(&error);
    if (!camera)
        return tellWhyClosed(error);
    if (m_files.isEmpty() && m_folders.isEmpty())
        return finish();
    // The files of one folder are all told before the next folder is opened, so m_files never
    // holds more than one folder's.
    if (m_files.isEmpty())
        openFolder(*camera, m_folders.takeFirst());
    else
        tellSomeFiles(*camera);
    goOn();
}

void TavConnectedCamera::Listing::openFolder(platform::CameraConnection &camera, const QByteArray &folder)
{
    // Only the root already ends with a slash. "/DCIM" becomes "/DCIM/", and its subfolder "100"
    // is queued as "/DCIM/100".
    const QByteArray start = folder.endsWith('/') ? folder : folder + '/';
    QByteArrayList folders, files;
    if (const int error = camera.list(folder, &folders, &files)) {
        TavForceLog("error " + QString::number(error) + " listing " + fileNameText(folder) + " of "
            + m_device->name());
        // The listing goes on after an error, with whatever names arrived and with the other
        // folders.
        m_device->noteUnread(*m_session, folder.sliced(1));
    }
    // Hidden folders are skipped with everything in them.
    for (const QByteArray &name : std::as_const(folders)) {
        if (!name.startsWith('.'))
            m_folders << start + name;
    }
    for (const QByteArray &name : std::as_const(files)) {
        const QString text = fileNameText(name);
        if (name.startsWith('.'))
            continue;
        if (fteIsPhotoSuffix(text) || fteIsMovieSuffix(text))
            m_files << start + name;
        else
            m_otherSuffixes << QFileInfo(text).suffix();
    }
}

void TavConnectedCamera::Listing::tellSomeFiles(platform::CameraConnection &camera)
{
    constexpr qsizetype filesAtOnce = 14;
    QList<IngestFile> portion;
    // A folder with 30 files takes three steps, of 14, 14 and 2 files. Between them, waiting
    // downloads and other urgent tasks get their turn.
    while (!m_files.isEmpty() && portion.size() < filesAtOnce) {
        const QByteArray path = m_files.takeFirst();
        platform::CameraConnection::File facts;
        if (const int error = camera.describe(path, &facts))
            TavLog("error " + QString::number(error) + " asking about " + fileNameText(path));
        IngestFile file;
        // IDs start at 1 and run on through all folders. Another listing starts at 1 again, so
        // they identify a file only within one listing.
        file.id = ++m_lastId;
        // Paths are handed out without the leading slash: "/DCIM/a.jpg" becomes "DCIM/a.jpg", with
        // the name "a.jpg". Thumbnails, deletion and fetch put the slash back.
        file.path = path.sliced(1);
        file.name = fileNameText(path.sliced(path.lastIndexOf('/') + 1));
        file.size = facts.size;
        file.modified = facts.modified;
        file.modifiedLocally = civilFromUnixTime(facts.modified).toSecsSinceEpoch();
        // Files without a date count as new, so that they aren't missed.
        file.created =
            civilFromUnixTime(facts.modified ? facts.modified : QDateTime::currentSecsSinceEpoch());
        portion << file;
    }
    m_session->tell([=](IngestListener &listener) { listener.filesArrived(portion); });
}

void TavConnectedCamera::Listing::finish()
{
    m_device->identity(); // caches it, so that the window doesn't have to wait for it later
    m_session->tell([others = m_otherSuffixes](IngestListener &listener) {
        listener.otherFilesFound(others);
        listener.allFilesListed();
    });
}

// Desktops open a camera as soon as it's connected, and release it when people eject it there. So keep
// trying.
void TavConnectedCamera::Listing::tellWhyClosed(int error)
{
    constexpr double secondsBetween = 2;
    const QString name = m_device->name();
    const bool isInUse = error == EBUSY;
    // The folders and files still to do are untouched, so the next step resumes where this one
    // stopped. Other errors aren't retried and end the listing.
    if (isInUse)
        RunLoop::after(
            secondsBetween, QCoreApplication::instance(), [self = shared_from_this()] { self->goOn(); });
    // A camera that stays in use gives one message, not one every two seconds. The retry must be
    // set up before this return, or it would stop after the second attempt.
    if (std::exchange(m_lastError, error) == error)
        return;
    const QString trouble =
        isInUse ? Text::CameraIsInUse(name) : Text::CameraNotOpened(name, resultText(desktopResult(error)));
    m_session->tell([=](IngestListener &listener) { listener.deviceHasTrouble(trouble); });
}

TavConnectedCamera::TavConnectedCamera(const platform::ConnectedCamera &camera)
    : m_camera(camera)
{
}

TavConnectedCamera::~TavConnectedCamera()
{
    // The connection moves into the task, because this object will be gone when the task runs. The
    // body is empty: the connection closes when the task's captured pointer is destroyed.
    if (m_connection)
        cameraThread().start([connection = std::shared_ptr(std::move(m_connection))] {}, Urgency::Looking);
}

QList<platform::ConnectedCamera> TavConnectedCamera::allNow()
{
    QList<platform::ConnectedCamera> cameras;
    waitForCameras(Urgency::Looking, [&] { cameras = platform::connectedCameras(); });
    return cameras;
}

std::shared_ptr<TavConnectedCamera> TavConnectedCamera::self()
{
    return std::static_pointer_cast<TavConnectedCamera>(shared_from_this());
}

bool TavConnectedCamera::isThere() const
{
    // Asks for the current list of cameras each time, so it may have to wait until a running
    // download ends.
    return allNow().contains(m_camera);
}

// Call this on the camera thread only. The pointer stays good until the connection is closed by
// another task, so don't keep it from one task to the next. If it's null, `error` says why.
platform::CameraConnection *TavConnectedCamera::connection(int *error) const
{
    *error = m_connection ? 0 : platform::openCamera(m_camera, &m_connection);
    return m_connection.get();
}

QString TavConnectedCamera::findIdentity() const
{
    QString serial;
    waitForCameras(Urgency::Looking, [&] {
        int error = 0;
        if (platform::CameraConnection *const camera = connection(&error))
            serial = camera->serialNumber();
    });
    // A camera that can't be opened or gives no serial number is known by its model alone.
    return serial.isEmpty() ? m_camera.model : m_camera.model + ' ' + serial;
}

void TavConnectedCamera::list(const IngestSession::Ref &session)
{
    std::make_shared<Listing>(self(), session)->goOn();
}

// Closes the connection so that other programs can use the camera.
void TavConnectedCamera::letGo()
{
    // Queued rather than done here, so that a task that is using the connection can finish first.
    // The next task that needs the camera opens it again.
    cameraThread().start([self = self()] { self->m_connection.reset(); }, Urgency::Looking);
}

void TavConnectedCamera::makeThumbnail(const IngestSession::Ref &session, const IngestFile &file)
{
    const auto make = [self = self(), session, id = file.id, path = '/' + file.path] {
        int error = 0;
        // Requests left over from a closed session don't touch the camera, so they clear the queue
        // quickly.
        platform::CameraConnection *const camera = session->isOpen() ? self->connection(&error) : nullptr;
        const QByteArray picture =
            camera ? uprightPreview(camera->thumbnail(path), camera->exif(path)) : QByteArray();
        session->tell([=](IngestListener &listener) { listener.thumbnailArrived(id, picture); });
    };
    // Each request outranks those still waiting: number 8 runs before number 7.
    cameraThread().start(make, ++m_thumbnailsWanted);
}

void TavConnectedCamera::remove(const IngestSession::Ref &session, const QList<IngestFile> &files)
{
    const auto removeAll = [self = self(), session, files] {
        int error = 0;
        platform::CameraConnection *const camera = self->connection(&error);
        QList<quint32> removed;
        for (const IngestFile &file : files) {
            // Without a connection, the error from opening it stands for each file, and none
            // counts as removed. With one, each file gets its own result, so a failure doesn't
            // stop the rest.
            error = camera ? camera->remove('/' + file.path) : error;
            if (error)
                TavLog("error " + QString::number(error) + " deleting media file " + fileNameText(file.path));
            else
                removed << file.id;
        }
        session->tellOfDeletion(removed, files.size());
    };
    cameraThread().start(removeAll, Urgency::Download);
}

Result TavConnectedCamera::fetch(
    const IngestFile &file, const QString &path, platform::CopyObserver &observer)
{
    const QByteArray target = fileSystemPath(path);
    platform::FileId taken;
    // This early check only saves a useless download. Another program can still take the name
    // meanwhile, which the rename at the end detects.
    if (target.isNull() || platform::fileId(target, &taken) == 0)
        return target.isNull() ? Result::NoPath : Result::FileExistsAlready;
    platform::UnfinishedFile unfinished(platform::hiddenNameBeside(target));
    const QByteArray &hidden = unfinished.path();
    int copy = -1;
    if (const int error = platform::createFile(hidden, DEFFILEMODE, &copy))
        return desktopResult(error);

    quint64 done = 0;
    // `part` is the finished share of the file, but the observer wants the bytes added since the
    // last call. For 1,000 bytes, 0.25 reports 250 and then 0.75 reports 500. If the share ever
    // falls, max makes the difference 0; otherwise the unsigned subtraction would wrap around to a
    // huge number.
    const auto goesOn = [&](double part) {
        const auto now = std::max(done, quint64(part * double(file.size)));
        return observer.goesOnAfter(now - std::exchange(done, now));
    };
    // Check for free space first, because the camera library wouldn't say that the disk is full. Don't try to
    // reserve more space than there is: that would fill the disk for a moment, and other programs would run
    // out of space.
    struct statvfs disk = {};
    // Some file systems report no block counts. Their free space is then unknown, and only the
    // reservation below can show that the disk is full.
    const bool isKnown = ::fstatvfs(copy, &disk) == 0 && disk.f_blocks > 0;
    const bool isTooLarge = isKnown && file.size > quint64(disk.f_bavail) * disk.f_frsize;
    // FALLOC_FL_KEEP_SIZE reserves space but leaves the file's length at 0, so the length can
    // later show how much really arrived. Errors other than ENOSPC are ignored, because not all
    // file systems can reserve space.
    const bool isFull =
        isTooLarge || (::fallocate(copy, FALLOC_FL_KEEP_SIZE, 0, off_t(file.size)) != 0 && errno == ENOSPC);
    int error = isFull ? ENOSPC : 0;
    // `error` and `done` are used on the camera thread here, but this thread waits meanwhile, so
    // they need no lock.
    if (!isFull)
        waitForCameras(Urgency::Download, [&] {
            if (platform::CameraConnection *const camera = connection(&error))
                error = camera->download('/' + file.path, copy, goesOn);
        });
    platform::FileId arrived;
    if (!error)
        error = platform::fileId(copy, &arrived);
    if (!error && arrived.size < file.size)
        error = EIO; // the camera was unplugged
    // Set after the last write, which would change the date again. Without a date from the camera,
    // the file keeps the time of the copy.
    if (!error && file.modified) {
        const timespec date = {file.modified, 0};
        const timespec dates[] = {date, date};
        ::futimens(copy, dates);
    }
    if (!error)
        error = platform::flushFile(copy);
    // Closes the file after errors too. Closing can itself report a failed write, but an earlier
    // error says more about the cause and is kept.
    if (platform::fileLayer().close(copy) != 0 && !error)
        error = errno;
    // Comes last, so that the final name appears only on a file that is complete, dated and
    // closed.
    if (!error)
        error = platform::renameNoReplace(hidden, target);
    // On success, goesOn(1) reports the bytes not yet counted, such as the last 250 of 1,000 after
    // 0.75. Its answer no longer matters, because the file is already in place.
    if (error)
        unfinished.giveUp();
    else
        goesOn(1);
    return error == ECANCELED ? int(Result::Cancelled) : desktopResult(error);
}
