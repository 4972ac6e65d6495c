/*
 * Reads and replaces one small file that several computers share. Reading compares the file's ID
 * with the remembered one, loads the file only if they differ, and hands over only content that
 * differs from the last. A change first awaits its turn through a lock file, then locks the file
 * itself, reads it again, and only then asks for the new content.
 */
#include "catalog/database/sharedfile.h"

#include "catalog/database/database.h"
#include "catalog/database/sharedturn.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "platform/files/filelock.h"

#include <QThread>
#include <cerrno>

namespace {
// Locks the file for older versions. They know only flock() and replace the file, so after waiting for one of
// them, we have to open the new file.
class HeldFile {
public:
    explicit HeldFile(const QByteArray &path)
    {
        constexpr int attempts = 200;
        // Sleeps for at most 200 times 10 ms, about two seconds, and then gives up with EBUSY.
        for (int i = 0; i < attempts; ++i) {
            m_error = platform::openRegularFile(path, true, &m_file, false);
            if (m_error == EOPNOTSUPP) // a server mounted by GNOME
                m_error = platform::openRegularFile(path, false, &m_file, false);
            if (m_error)
                return;
            platform::FileId held, named;
            // The lock counts only if the path still names the file we've opened. Otherwise
            // somebody has replaced it meanwhile, and we would hold a file that the path no longer
            // leads to.
            if (platform::lockFile(m_file) != platform::FileLock::HeldByOthers
                && platform::fileId(m_file, &held) == 0 && platform::fileId(path, &named, true) == 0
                && held.sameFile(named))
                return;
            feCloseFile(m_file);
            QThread::msleep(10);
        }
        m_error = EBUSY;
    }
    ~HeldFile()
    {
        // After an error, the file was never opened or is closed already.
        if (!m_error)
            feCloseFile(m_file);
    }
    HeldFile(const HeldFile &) = delete;
    int error() const { return m_error; }

private:
    int m_file = -1;
    int m_error = 0;
};
}

QString SharedFile::path(bool makeFolder) const
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    const QString folder = database ? database->sharedDatabaseInfoFolder(makeFolder) : QString();
    return folder.isEmpty() ? QString() : folder + '/' + m_name;
}

bool SharedFile::isLocked() const
{
    const QByteArray file = fileSystemPath(path());
    platform::FileId id;
    const bool isThere = platform::fileId(file, &id) == 0;
    return file.isNull() || platform::isLocked(isThere ? file : platform::folderOf(file));
}

static bool isLink(const QString &path)
{
    platform::FileId file;
    return platform::fileId(fileSystemPath(path), &file) == 0 && file.isLink();
}

Result SharedFile::readAt(const QString &path, const Take &take)
{
    if (isLink(path))
        return ELOOP;
    platform::FileId file;
    const int error = platform::currentFileId(fileSystemPath(path), &file);
    if (error && error != ENOENT)
        return fileResult(error);
    if (m_seen != file || m_seenPath != path) {
        QByteArray content;
        // If there is no file, the content is empty and the ID stays zeros. A failed load leaves
        // the remembered state alone, so the next call tries again.
        if (const int loading = error ? 0 : feLoadFile(path, &content, m_largest))
            return loading;
        if (m_taken != content)
            m_isUnderstood = take(content);
        m_taken = content;
        // This ID is from before loading, so a change made in between is noticed by the next call.
        m_seen = file;
        m_seenPath = path;
    }
    return m_isUnderstood ? Result::Ok : Result::EndOfFile;
}

Result SharedFile::read(const Take &take)
{
    const QString file = path();
    const Result result = file.isEmpty() ? Result(Result::NoPath) : readAt(file, take);
    // While the server hangs, what was last read is used.
    const bool wasRead = result == ETIMEDOUT && m_seenPath == file;
    return wasRead ? Result(m_isUnderstood ? Result::Ok : Result::EndOfFile) : result;
}

Result SharedFile::change(const Take &take, const std::function<QByteArray()> &change)
{
    if (!awaitHangingServer(CatalogFolders::singleton().databasePath()))
        return ETIMEDOUT;
    const QString file = path(true);
    if (file.isEmpty())
        return VXCoreDatabase::whyNoInfoFolder();
    const QByteArray folder = platform::folderOf(fileSystemPath(file));
    SharedTurn turn;
    if (const Result error = turn.await(folder + "/.tavrolind-" + m_name.toUtf8() + ".lock"))
        return error;
    constexpr int attempts = 3; // another program may create the file at the same moment
    for (int i = 0; i < attempts; ++i) {
        const HeldFile held(fileSystemPath(file));
        const bool isThere = held.error() != ENOENT;
        if (isThere && held.error())
            return isLink(file) ? Result(ELOOP) : Result(fileResult(held.error()));
        // Content that `take` refuses gives EndOfFile here, so it isn't overwritten.
        if (const Result error = readAt(file, take))
            return error;
        const QByteArray content = change();
        if (content.isNull())
            return Result::Ok;
        const Result error = feSaveFileItself(file, content, isThere);
        // Somebody has created the file since we looked. The next attempt reads theirs first, so
        // that it isn't lost.
        if (!isThere && error == EEXIST)
            continue;
        if (!error) {
            // The next read loads the file again, but calls `take` only if it's no longer what we
            // stored.
            m_taken = content;
            m_seen.reset(); // others may have changed it by now
        }
        return error;
    }
    return Result::Busy;
}
