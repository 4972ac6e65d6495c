#include "catalog/fileformat/sidefile.h"

#include "catalog/contents/blocks.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/attributes.h"
#include "platform/filelayer.h"
#include "platform/filelock.h"
#include "platform/files.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QThread>
#include <cerrno>
#include <fcntl.h>

namespace {
const QByteArray prefix = ".tavrolind-";
const QByteArray suffix = ".saving";
const QByteArray lockSuffix = "-lock"; // behind the name of the side file

// The name says nothing to people, and a long one would not fit with anything added.
QByteArray sideName(const QByteArray &catalogName)
{
    return prefix + QCryptographicHash::hash(catalogName, QCryptographicHash::Sha1).toHex().first(20)
        + suffix;
}

QByteArray sidePath(const QByteArray &catalog)
{
    return platform::folderOf(catalog) + '/' + sideName(catalog.sliced(catalog.lastIndexOf('/') + 1));
}

bool leadsTo(const QByteArray &path, int file)
{
    platform::FileId named, open;
    return platform::fileId(path, &named) == 0 && platform::fileId(file, &open) == 0 && named.sameFile(open);
}

// File numbers don't tell on shares that make them from names. Other shares have true ones, but let nobody
// read what has a lock, not even through a second descriptor of ours.
bool startsAs(const QByteArray &path, int file)
{
    constexpr quint64 length = 4096;
    int named;
    if (platform::openRegularFile(path, false, &named, false) != 0)
        return false;
    QByteArray first(length, '\0'), second = first;
    quint64 done;
    const bool areReadable = platform::readAt(file, 0, first.data(), length, &done) == 0
        && platform::readAt(named, 0, second.data(), length, &done) == 0;
    feCloseFile(named);
    return !areReadable || first == second;
}

// A file that nobody has written to for a while.
bool isAbandoned(int file)
{
    constexpr qint64 tenMinutes = qint64(600) * 1'000'000'000;
    platform::FileId id;
    return platform::fileId(file, &id) == 0
        && QDateTime::currentMSecsSinceEpoch() * 1'000'000 - id.modified > tenMinutes;
}

bool isNoRegularFile(int errorOfOpening)
{
    return errorOfOpening == EINVAL || errorOfOpening == ELOOP;
}

// Where the catalog itself can't be written to.
int finishInCopy(int sideFile, const QByteArray &catalog)
{
    int file;
    int error = platform::openRegularFile(catalog, false, &file, false);
    if (error)
        return error;
    if (SaveJournal::belongsTo(sideFile, file)) {
        error = feSaveFile(QString::fromUtf8(catalog), [&](int copy) {
            const quint64 kept = qMin(feGetEOF(file), SaveJournal::sizeAfterwards(sideFile));
            const Result copying = feCopyFileData(file, 0, kept, copy, 0);
            return copying ? int(copying) : SaveJournal::recover(sideFile, copy);
        });
    }
    feCloseFile(file);
    return error;
}

int finishWork(int sideFile, const QByteArray &catalog)
{
    int file;
    int error = platform::openRegularFile(catalog, true, &file, false);
    if (error == ENOENT || isNoRegularFile(error))
        return 0;
    if (error == EOPNOTSUPP)
        return finishInCopy(sideFile, catalog);
    if (error)
        return error;
    if (SaveJournal::belongsTo(sideFile, file)) {
        platform::FileId id;
        platform::fileId(file, &id);
        error = SaveJournal::recover(sideFile, file);
        if (!error)
            platform::renewDate(file, id.modified);
        if (!error)
            error = platform::flushAsIfClosed(file);
    }
    feCloseFile(file);
    return error;
}

// Some shares lock only what can be written; but reading is enough to finish the work of another user.
int openSideFile(const QByteArray &path, int *file)
{
    const int error = platform::openRegularFile(path, true, file, false);
    const bool isReadable = error == EACCES || error == EOPNOTSUPP;
    return isReadable ? platform::openRegularFile(path, false, file, false) : error;
}

int isJournal(const QByteArray &path, bool *journal)
{
    int file;
    if (const int error = platform::openRegularFile(path, false, &file, false))
        return error;
    *journal = SaveJournal::isJournal(file);
    feCloseFile(file);
    return 0;
}

// A link, pipe or folder under the side file's name is nobody's lock. A folder keeps what it holds.
int putOutOfTheWay(const QByteArray &path)
{
    if (platform::fileLayer().remove(path.constData()) == 0 || errno == ENOENT)
        return 0;
    const QByteArray aside = path + ' ' + QByteArray::number(QDateTime::currentMSecsSinceEpoch());
    return platform::renameNoReplace(path, aside);
}

// 0 when the side file is gone afterward.
int clear(const QByteArray &path, const QByteArray &catalog)
{
    int file;
    int error = openSideFile(path, &file);
    if (isNoRegularFile(error))
        return putOutOfTheWay(path);
    if (error)
        return error == ENOENT ? 0 : error;
    const platform::FileLock lock = platform::lockFile(file);
    if (lock == platform::FileLock::HeldByOthers
        || (lock == platform::FileLock::Unknown && !isAbandoned(file))) {
        error = Result::Busy;
    } else if (leadsTo(path, file)) {
        // A journal waits for the catalog that it belongs to. For the rest there is no hurry, and some
        // shares do not tell us of another computer's lock.
        if (catalog.isNull())
            error = SaveJournal::isJournal(file) || !isAbandoned(file) ? EEXIST : 0;
        else
            error = finishWork(file, catalog);
        if (!error && platform::fileLayer().remove(path.constData()) != 0)
            error = errno;
    }
    feCloseFile(file);
    return error;
}
}

int savingResult(int error)
{
    switch (error) {
    case ENOSPC:
    case EDQUOT:
        return Result::DiskFull;
    case ENOENT:
        return Result::FileNotFound;
    case EROFS:
        return Result::WritePermission;
    default:
        return fileResult(error);
    }
}

SideFile::~SideFile()
{
    release();
}

void SideFile::release()
{
    if (m_file >= 0) {
        constexpr int minute = 60;
        if (!m_keep && m_lock.isOurs(minute))
            platform::fileLayer().remove(m_path.constData());
        feCloseFile(m_file);
        m_file = -1;
    }
    m_lock.release();
}

// This computer may have slept, and another one taken over. Older versions take the side file alone.
bool SideFile::isStillOurs()
{
    if (m_lock.isOurs() && leadsTo(m_path, m_file) && startsAs(m_path, m_file))
        return true;
    m_keep = true; // what has its name now is somebody else's
    return false;
}

int SideFile::take(const QString &catalog)
{
    release();
    m_catalog = fileSystemPath(catalog);
    if (m_catalog.isNull())
        return Result::NoPath;
    m_path = sidePath(m_catalog);
    m_keep = false;
    if (const int error = m_lock.take(m_path + lockSuffix))
        return savingResult(error);
    constexpr int mostTries = 100; // something may have that name and never go away
    for (int i = 0; i < mostTries; ++i) {
        int file;
        int error = platform::createFile(m_path, 0666, &file);
        if (error == EEXIST) {
            error = clear(m_path, m_catalog);
            if (error)
                return savingResult(error);
            if (i > 0) // a share may show for a while what is gone already
                QThread::msleep(10);
            continue;
        }
        if (error)
            return savingResult(error);
        // Whoever came between took it for a leftover.
        if (platform::lockFile(file) != platform::FileLock::HeldByOthers && leadsTo(m_path, file)) {
            m_file = file;
            return Result::Ok;
        }
        feCloseFile(file);
    }
    return Result::Busy;
}

Result SideFile::replaceCatalog(bool replacesOld)
{
    platform::FileId old; // whose number the next file may get
    if (replacesOld && platform::fileId(m_catalog, &old) == 0)
        platform::renewDate(m_file, old.modified);
    int error = replacesOld ? platform::copyRights(m_catalog, m_file) : 0;
    if (!error)
        error = platform::flushAsIfClosed(m_file);
    if (!error && !isStillOurs())
        return Result::Busy;
    if (!error && replacesOld)
        error = platform::fileLayer().rename(m_path.constData(), m_catalog.constData(), 0) == 0 ? 0 : errno;
    else if (!error)
        error = platform::renameNoReplace(m_path, m_catalog);
    if (error)
        return error == EEXIST ? int(Result::FileExists) : savingResult(error);
    m_keep = true; // under its new name
    return savingResult(platform::flushFolder(platform::folderOf(m_catalog)));
}

// Where the catalog itself can't be written to.
Result SideFile::replaceWithCopy(const SaveJournal &journal, int catalog)
{
    const quint64 kept = qMin(feGetEOF(catalog), journal.fileSize);
    int error = feCopyFileData(catalog, 0, kept, m_file, 0);
    if (!error)
        error = journal.apply(m_file, [] { return true; });
    return error ? savingResult(error) : int(replaceCatalog(true));
}

Result SideFile::changeCatalog(const SaveJournal &journal, int catalog, platform::FileId *changed)
{
    if ((::fcntl(catalog, F_GETFL) & O_ACCMODE) == O_RDONLY) {
        const Result error = replaceWithCopy(journal, catalog);
        return error ? int(error) : savingResult(platform::currentFileId(m_catalog, changed));
    }
    platform::FileId old;
    int error = platform::fileId(catalog, &old);
    // Others who share the folder must be able to finish the work.
    if (!error)
        error = platform::copyRights(m_catalog, m_file);
    if (!error)
        error = journal.write(m_file);
    if (!error)
        error = platform::flushAsIfClosed(m_file);
    if (!error)
        error = platform::flushFolder(platform::folderOf(m_catalog));
    if (!error && !isStillOurs())
        error = EBUSY;
    constexpr int minute = 60;
    const auto isOurs = [this] { return m_lock.isOurs(minute); };
    if (!error)
        error = journal.grow(catalog, isOurs);
    if (error)
        return savingResult(error);

    m_keep = true; // until all of it has arrived
    error = journal.apply(catalog, isOurs);
    if (!error)
        platform::renewDate(catalog, old.modified);
    if (!error)
        error = platform::flushAsIfClosed(catalog);
    if (!error)
        error = platform::currentFileId(catalog, changed);
    m_keep = error;
    return savingResult(error);
}

int SideFile::settle(const QString &catalog)
{
    const QByteArray path = fileSystemPath(catalog);
    if (path.isNull())
        return Result::NoPath;
    const QByteArray side = sidePath(path);
    bool journal;
    if (const int error = isJournal(side, &journal))
        return error == ENOENT || isNoRegularFile(error) ? 0 : fileResult(error);
    // While a whole new catalog is written, the old one can be read in peace.
    if (!journal)
        return 0;
    platform::LockFile lock; // free when its owner is gone
    const int error = lock.take(side + lockSuffix);
    // A full disk has no room for the lock, but what's there must stay readable.
    const bool mayClear = !error || savingResult(error) == Result::DiskFull;
    return fileResult(mayClear ? clear(side, path) : error);
}

void SideFile::removeAbandoned(const QString &folder, const std::vector<platform::FolderItem> &items)
{
    for (const platform::FolderItem &item : items) {
        const QByteArray path = fileSystemPath(folder) + '/' + item.name;
        const bool isOurs = item.name.startsWith(prefix);
        platform::LockFile lock;
        if (isOurs && item.name.contains(suffix + lockSuffix))
            platform::LockFile::removeAbandoned(path);
        else if (isOurs && item.name.endsWith(suffix) && lock.take(path + lockSuffix) == 0)
            clear(path, {});
        else if (item.name.startsWith(BLOBWriterRef::spoolPrefix))
            clear(path, {});
    }
}
