#include "platform/files/lockfile.h"

#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/hangingservers.h"
#include "platform/system/processname.h"

#include <QHash>
#include <QUuid>
#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <ctime>
#include <fcntl.h>
#include <mutex>
#include <thread>
#include <unistd.h>

// The first line of the file is a random number and the name of the owner's process. After that, the owner
// adds a byte at regular intervals to show that it's alive.
namespace platform {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {
// If a lock has no first line, it's about to be written, or a power failure has removed it. An owner that
// needed longer than this to write it checks whether it still has the lock.
constexpr auto longestWriting = 50ms;
constexpr auto betweenTries = 10ms;

struct Content {
    QByteArray owner; // the first line, which may be incomplete
    quint64 size = 0;
    qint64 modified = 0; // without a first line, this is the only difference between locks
    bool isWhole = false;
    bool isFile = true;

    QByteArray process() const { return owner.sliced(owner.indexOf(' ') + 1); }
    bool operator==(const Content &) const = default;
};

int readContent(const QByteArray &path, Content *content)
{
    *content = {};
    int file;
    const int error = openRegularFile(path, false, &file, false);
    FileId id;
    if (error == EINVAL || error == ELOOP) {
        content->isFile = false; // anybody could have put something else there
        return 0;
    }
    // It belongs to another user, but we can see whether it grows.
    if (error == EACCES && fileId(path, &id) == 0) {
        content->size = id.size;
        content->modified = id.modified;
        content->isWhole = true;
        return 0;
    }
    if (error)
        return error;
    QByteArray start(1024, '\0');
    quint64 done = 0;
    const int reading = readAt(file, 0, start.data(), quint64(start.size()), &done);
    if (fileId(file, &id) == 0)
        content->size = id.size;
    fileLayer().close(file);
    const qsizetype end = start.first(qsizetype(done)).indexOf('\n');
    content->isWhole = end >= 0;
    content->modified = content->isWhole ? 0 : id.modified;
    content->owner = start.first(end >= 0 ? end : qsizetype(done));
    return reading;
}

// The locks of this process. For the locks of others, how long they haven't changed.
class KnownLocks {
public:
    void add(const QByteArray &path, const QByteArray &owner);
    void remove(const QByteArray &owner);
    bool isOwn(const QByteArray &owner);
    Clock::duration silenceOf(const QByteArray &path, const Content &content);
    bool isTooLong(Clock::duration silence);
    void setLongestSilence(Clock::duration silence);

    static KnownLocks &singleton()
    {
        // Never deleted, because threads may still have locks while the program quits.
        static auto *locks = new KnownLocks;
        return *locks;
    }

private:
    void giveSigns();

    struct Seen {
        Content content;
        Clock::time_point since;
    };
    std::mutex m_mutex;
    std::condition_variable m_isShortened;
    Clock::duration m_longestSilence = 10min;
    QHash<QByteArray, QByteArray> m_own; // paths by owner
    QHash<QByteArray, Seen> m_others; // by path
    bool m_givesSigns = false;
};
}

void KnownLocks::add(const QByteArray &path, const QByteArray &owner)
{
    const std::lock_guard lock(m_mutex);
    m_own.insert(owner, path);
    m_others.remove(path);
    if (!m_givesSigns)
        std::thread(&KnownLocks::giveSigns, this).detach();
    m_givesSigns = true;
}

void KnownLocks::remove(const QByteArray &owner)
{
    const std::lock_guard lock(m_mutex);
    m_own.remove(owner);
}

bool KnownLocks::isOwn(const QByteArray &owner)
{
    const std::lock_guard lock(m_mutex);
    return m_own.contains(owner);
}

Clock::duration KnownLocks::silenceOf(const QByteArray &path, const Content &content)
{
    const std::lock_guard lock(m_mutex);
    const auto seen = m_others.find(path);
    if (seen != m_others.end() && seen->content == content)
        return Clock::now() - seen->since;
    m_others.insert(path, {content, Clock::now()});
    return {};
}

bool KnownLocks::isTooLong(Clock::duration silence)
{
    const std::lock_guard lock(m_mutex);
    return silence >= m_longestSilence;
}

void KnownLocks::setLongestSilence(Clock::duration silence)
{
    const std::lock_guard lock(m_mutex);
    m_longestSilence = silence;
    m_isShortened.notify_all();
}

// If the lock belongs to somebody else by now, the extra byte does no harm.
static void giveSign(const QByteArray &path)
{
    const int file =
        ::open(path.constData(), O_WRONLY | O_APPEND | O_CLOEXEC | O_NOCTTY | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0)
        return;
    std::ignore = ::write(file, ".", 1);
    ::close(file);
}

void KnownLocks::giveSigns()
{
    constexpr int signsInSilence = 20;
    std::unique_lock lock(m_mutex);
    for (;;) {
        m_isShortened.wait_for(lock, m_longestSilence / signsInSilence);
        const QList<QByteArray> paths = m_own.values();
        m_givesSigns = !paths.isEmpty();
        if (paths.isEmpty())
            return;
        lock.unlock(); // unlock first, because a share may not respond
        std::ranges::for_each(paths, giveSign);
        lock.lock();
    }
}

static bool isAbandoned(const QByteArray &path, const Content &content)
{
    if (!content.isFile)
        return true;
    KnownLocks &locks = KnownLocks::singleton();
    if (locks.isOwn(content.owner))
        return false;
    if (!content.isWhole)
        return locks.silenceOf(path, content) >= longestWriting;
    const QByteArray process = content.process();
    return process == nameOfThisProcess() || hasEnded(process)
        || locks.isTooLong(locks.silenceOf(path, content));
}

// Removes an abandoned lock. Returns 0 if it's gone. Several computers may find it at the same time, but only
// one may remove it. Otherwise, the others would remove the new lock that has replaced it.
static int putAway(const QByteArray &path, const Content &content)
{
    LockFile turn;
    if (const int error = turn.take(path + '+'))
        return error;
    Content now;
    if (const int error = readContent(path, &now); error || now != content)
        return error == ENOENT ? 0 : error;
    const QByteArray aside = path + '-' + QUuid::createUuid().toByteArray(QUuid::Id128);
    if (fileLayer().rename(path.constData(), aside.constData(), 0) != 0)
        return errno == ENOENT ? 0 : errno;
    if (readContent(aside, &now) == 0 && now != content) // its owner has just continued
        return renameNoReplace(aside, path);
    fileLayer().remove(aside.constData()); // this fails for a folder that isn't empty
    return 0;
}

// Includes the time that the computer was asleep.
static qint64 secondsSinceStart()
{
    timespec now;
    ::clock_gettime(CLOCK_BOOTTIME, &now);
    return now.tv_sec;
}

int LockFile::create(const QByteArray &path)
{
    const auto began = Clock::now();
    int file;
    if (const int error = createFile(path, 0666, &file))
        return error;
    m_path = path;
    m_owner = QUuid::createUuid().toByteArray(QUuid::Id128) + ' ' + nameOfThisProcess();
    m_confirmed = secondsSinceStart();
    KnownLocks::singleton().add(path, m_owner);
    const QByteArray line = m_owner + '\n';
    int error = writeAt(file, 0, line.constData(), quint64(line.size()));
    if (fileLayer().close(file) != 0 && !error) // on some shares, others can't see the contents before this
        error = errno;
    if (!error && Clock::now() - began > longestWriting / 2 && !isOurs())
        return EEXIST;
    if (error)
        release();
    return error;
}

int LockFile::take(const QByteArray &path)
{
    release();
    constexpr int mostTries = 200, mostRefusals = 5;
    for (int i = 0; i < mostTries; ++i) {
        int error = create(path);
        // With SFTP, this can also mean that somebody else had the lock.
        const bool mayHaveBeenThere = error == EPERM && i < mostRefusals;
        if (error != EEXIST && !mayHaveBeenThere)
            return error;
        Content content;
        error = readContent(path, &content);
        if (!error && isAbandoned(path, content))
            error = putAway(path, content);
        else if (!error && content.isWhole)
            error = EBUSY;
        else // shares may still show a file that is already gone
            std::this_thread::sleep_for(betweenTries);
        if (error && error != ENOENT)
            return error;
    }
    return EBUSY;
}

bool LockFile::isOurs(int trusted)
{
    const qint64 now = secondsSinceStart();
    if (m_path.isEmpty())
        return false;
    if (now - m_confirmed < trusted)
        return true;
    Content content;
    if (readContent(m_path, &content) == 0 && content.owner == m_owner) {
        m_confirmed = now;
        return true;
    }
    KnownLocks::singleton().remove(m_owner);
    m_path.clear();
    return false;
}

void LockFile::release()
{
    constexpr int minute = 60;
    if (!isOurs(minute))
        return;
    fileLayer().remove(m_path.constData());
    KnownLocks::singleton().remove(m_owner);
    m_path.clear();
}

void LockFile::removeAbandoned(const QByteArray &path)
{
    Content content;
    if (readContent(path, &content) == 0 && content.isFile && isAbandoned(path, content))
        std::ignore = putAway(path, content);
}

void LockFile::setLongestSilence(std::chrono::milliseconds silence)
{
    KnownLocks::singleton().setLongestSilence(silence);
}
}
