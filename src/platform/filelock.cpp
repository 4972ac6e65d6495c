#include "platform/filelock.h"

#include "platform/filelayer.h"
#include "platform/files.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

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

int renewDate(int file, qint64 laterThan)
{
    constexpr qint64 second = 1'000'000'000;
    timespec now;
    ::clock_gettime(CLOCK_REALTIME, &now);
    const qint64 date = std::max(now.tv_sec * second + now.tv_nsec, laterThan + 1);
    const timespec dates[] = {{0, UTIME_OMIT}, {date / second, date % second}};
    return ::futimens(file, dates) == 0 ? 0 : errno;
}
}
