#include "platform/files/filelock.h"

#include "platform/files/filelayer.h"
#include "platform/files/files.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

FileLock lockFile(int file)
{
    while (::flock(file, LOCK_EX | LOCK_NB) != 0) {
        if (errno != EINTR)
            return errno == EWOULDBLOCK ? FileLock::HeldByOthers : FileLock::Unknown;
    }
    return FileLock::Taken;
}

int flushAsIfClosed(int file)
{
    if (const int error = flushFile(file))
        return error;
    const int copy = ::fcntl(file, F_DUPFD_CLOEXEC, 0);
    return copy >= 0 && fileLayer().close(copy) == 0 ? 0 : errno;
}

// People who can write to a file but don't own it can only set its date to now.
static int renewDateByWaiting(int file, qint64 otherThan)
{
    constexpr int mostTries = 100; // every 20 ms for two seconds
    for (int tries = 0; tries < mostTries; ++tries) {
        FileId renewed;
        if (::futimens(file, nullptr) != 0)
            return errno;
        if (fileId(file, &renewed) != 0 || renewed.modified != otherThan)
            break;
        ::usleep(20'000);
    }
    return 0;
}

int renewDate(int file, qint64 laterThan)
{
    constexpr qint64 second = 1'000'000'000;
    timespec now;
    ::clock_gettime(CLOCK_REALTIME, &now);
    // Some file systems store dates in steps of one or two seconds.
    for (const qint64 step : {qint64(1), second, 2 * second}) {
        const qint64 date = std::max(now.tv_sec * second + now.tv_nsec, laterThan + step);
        const timespec dates[] = {{0, UTIME_OMIT}, {date / second, date % second}};
        FileId renewed;
        if (::futimens(file, dates) != 0)
            return renewDateByWaiting(file, laterThan);
        if (fileId(file, &renewed) != 0 || renewed.modified > laterThan)
            break;
    }
    return 0;
}
}
