#include "platform/files/otherwriters.h"

#include "platform/mounts/mountinfo.h"

#include <QSet>
#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <thread>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {
using Clock = std::chrono::steady_clock;

// The paths of files that we have written in the last ten to twenty seconds.
class OwnFiles {
public:
    void add(const QByteArray &path)
    {
        const std::lock_guard lock(m_mutex);
        dropOld();
        m_latest.insert(path);
    }
    void rename(const QByteArray &from, const QByteArray &to)
    {
        const auto isIn = [](const QByteArray &path, const QByteArray &place) {
            return path.startsWith(place) && (path.size() == place.size() || path[place.size()] == '/');
        };
        const std::lock_guard lock(m_mutex);
        for (QSet<QByteArray> *paths : {&m_latest, &m_earlier}) {
            QList<QByteArray> renamed;
            paths->removeIf([&](const QByteArray &path) {
                if (isIn(path, from))
                    renamed << to + path.sliced(from.size());
                return isIn(path, from) || isIn(path, to); // another file has that name now
            });
            for (const QByteArray &path : std::as_const(renamed))
                paths->insert(path);
        }
    }
    bool contains(const QByteArray &path)
    {
        const std::lock_guard lock(m_mutex);
        dropOld();
        return m_latest.contains(path) || m_earlier.contains(path);
    }

private:
    void dropOld()
    {
        constexpr std::chrono::seconds period(10);
        const Clock::duration age = Clock::now() - m_begin;
        if (age < period)
            return;
        m_earlier = std::exchange(m_latest, {});
        if (age >= 2 * period)
            m_earlier.clear();
        m_begin = Clock::now();
    }

    std::mutex m_mutex;
    Clock::time_point m_begin = Clock::now();
    QSet<QByteArray> m_latest, m_earlier;
};

OwnFiles &ownFiles()
{
    static auto *files =
        new OwnFiles; // never deleted, because threads may still write while the program ends
    return *files;
}

// Other computers may write there, which the kernel can't see.
bool isOnShare(const FileId &file)
{
    const bool isOnDisk = file.device >> 32;
    if (isOnDisk)
        return false;
    const QList<Mount> mounts = currentMounts();
    const auto mount = std::ranges::find(mounts, file.mount, &Mount::id);
    return mount == mounts.end() || isNetworkFileSystem(*mount) || holdsShares(*mount);
}

enum class Writers { None, Some, Unknown };

// The kernel grants a read lease only while nobody has the file open for writing. It doesn't grant any for
// the files of other users.
Writers writersOf(const QByteArray &path)
{
    int file;
    if (openRegularFile(path, false, &file) != 0)
        return Writers::Unknown;
    // If somebody opens the file for writing at this very moment, the kernel sends a signal. The usual one
    // would end the program, but this one is ignored.
    ::fcntl(file, F_SETSIG, SIGURG);
    const int error = ::fcntl(file, F_SETLEASE, F_RDLCK) == 0 ? 0 : errno;
    if (!error)
        ::fcntl(file, F_SETLEASE, F_UNLCK);
    ::close(file);
    return !error ? Writers::None : error == EAGAIN ? Writers::Some : Writers::Unknown;
}
}

bool isBeingWritten(const QByteArray &path, const FileId &file, qint64 now)
{
    constexpr qint64 longestPause = 5'000'000'000;
    Writers writers = isOnShare(file) ? Writers::Unknown : writersOf(path);
    // A tool that this program is just starting shares its open files for a moment.
    for (int tries = 0; writers == Writers::Some && tries < 20; ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        writers = writersOf(path);
    }
    if (writers != Writers::Unknown)
        return writers == Writers::Some;
    return std::abs(now - file.modified) < longestPause && !ownFiles().contains(path);
}

void wroteFile(const QByteArray &path)
{
    ownFiles().add(path);
}

void renamedFile(const QByteArray &from, const QByteArray &to)
{
    ownFiles().rename(from, to);
}
}
