#include "catalog/fileformat/sidefile.h"

#include "catalog/contents/blocks.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"
#include "platform/files/filelock.h"
#include "platform/files/files.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QThread>
#include <cerrno>
#include <fcntl.h>

namespace {
const QByteArray prefix = ".tavrolind-";
const QByteArray suffix = ".saving";
const QByteArray lockSuffix = "-lock"; // follows the name of the side file

// A hash, because the catalog's name may be so long that nothing can be added to it.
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

// Some shares make up file numbers from names, so those don't prove that it's the same file. Other shares
// have real numbers, but don't let anybody read a locked file, not even us through a second descriptor.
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

// Whether nobody has written to the file for a while.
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

// For catalogs that can't be written to directly.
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

// Some shares can lock only files opened for writing. But reading is enough to finish another user's save.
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

// A link, pipe or folder with the side file's name isn't a lock. Folders are renamed, because they may not be
// empty.
int putOutOfTheWay(const QByteArray &path)
{
    if (platform::fileLayer().remove(path.constData()) == 0 || errno == ENOENT)
        return 0;
    const QByteArray aside = path + ' ' + QByteArray::number(QDateTime::currentMSecsSinceEpoch());
    return platform::renameNoReplace(path, aside);
}

// Returns 0 if the side file is gone now.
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
        // Without its catalog, a journal can't be finished, so it stays. For other files, wait until nobody
        // has written to them for a while, because some shares don't show locks of other computers.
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

// This computer may have been asleep, and another one may have taken over. Older versions create only the
// side file.
bool SideFile::isStillOurs()
{
    if (m_lock.isOurs() && leadsTo(m_path, m_file) && startsAs(m_path, m_file))
        return true;
    m_keep = true; // the file with this name now belongs to somebody else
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
    constexpr int mostTries = 100; // something else may have this name permanently
    for (int i = 0; i < mostTries; ++i) {
        int file;
        int error = platform::createFile(m_path, 0666, &file);
        if (error == EEXIST) {
            error = clear(m_path, m_catalog);
            if (error)
                return savingResult(error);
            if (i > 0) // shares may still show a file that is already gone
                QThread::msleep(10);
            continue;
        }
        if (error)
            return savingResult(error);
        // If somebody has removed the file in between, it looked like a leftover to them: try again.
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
    platform::FileId old; // the new file may get the same file number, so it needs a later date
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
    m_keep = true; // it's the catalog now
    return savingResult(platform::flushFolder(platform::folderOf(m_catalog)));
}

// For catalogs that can't be written to directly.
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
    // Other people who share the folder must be able to finish the save.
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

    m_keep = true; // from now on, the journal is needed until all changes are written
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
    // While a whole new catalog is being written, the old one can be read safely.
    if (!journal)
        return 0;
    platform::LockFile lock; // nobody has this lock if the owner of the side file is gone
    const int error = lock.take(side + lockSuffix);
    // If the disk is full, the lock can't be created, but the catalog must stay readable.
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
