#include "platform/files/filelayer.h"

#include "platform/files/hangingservers.h"

#include <QThreadPool>
#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

namespace platform {

int FileLayer::open(const char *path, int flags, mode_t mode)
{
    const bool changes = (flags & O_ACCMODE) != O_RDONLY;
    return (changes ? mayChange(path) : mayAskFor(path)) ? ::open(path, flags, mode) : -1;
}

ssize_t FileLayer::pread(int file, void *data, size_t length, off_t offset)
{
    return ::pread(file, data, length, offset);
}

ssize_t FileLayer::pwrite(int file, const void *data, size_t length, off_t offset)
{
    return ::pwrite(file, data, length, offset);
}

int FileLayer::ftruncate(int file, off_t length)
{
    return ::ftruncate(file, length);
}

int FileLayer::fsync(int file)
{
    return ::fsync(file);
}

int FileLayer::close(int file)
{
    return ::close(file);
}

// Asks first, so that the work on one share doesn't begin if the other one hangs.
static bool mayChangeBoth(const char *from, const char *to)
{
    return mayAskFor(from) && mayAskFor(to) && mayChange(from) && mayChange(to);
}

int FileLayer::rename(const char *from, const char *to, unsigned flags)
{
    if (!mayChangeBoth(from, to))
        return -1;
    return flags ? ::renameat2(AT_FDCWD, from, AT_FDCWD, to, flags) : ::rename(from, to);
}

int FileLayer::link(const char *from, const char *to)
{
    return mayChangeBoth(from, to) ? ::link(from, to) : -1;
}

int FileLayer::remove(const char *path)
{
    return mayChange(path) ? ::remove(path) : -1;
}

int FileLayer::look(int folder, const char *path, int flags, unsigned wanted, struct statx *found)
{
    // Whoever has a file open reads and writes it without asking, so its size must be known, too.
    const bool isOpenFile = path[0] == '\0';
    const bool isInFolder = folder != AT_FDCWD && path[0] != '/';
    const bool may = isOpenFile || (isInFolder ? mayAskFor(folder, path) : mayAskFor(path));
    return may ? ::statx(folder, path, flags, wanted, found) : -1;
}

int FileLayer::kernelTimeZone()
{
    struct timezone zone = {};
    ::syscall(SYS_gettimeofday, nullptr, &zone); // the C library's gettimeofday() hides the zone
    return -60 * zone.tz_minuteswest;
}

static FileLayer systemLayer;
static std::atomic<FileLayer *> currentLayer = &systemLayer;

FileLayer &fileLayer()
{
    return *currentLayer.load();
}

void setFileLayer(FileLayer *layer)
{
    constexpr int longestSaveMs = 5000;
    QThreadPool::globalInstance()->waitForDone(longestSaveMs); // another thread may be saving the settings
    currentLayer = layer ? layer : &systemLayer;
}
}
