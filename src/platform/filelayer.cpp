#include "platform/filelayer.h"

#include "platform/hangingservers.h"

#include <QThreadPool>
#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <functional>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

namespace {
// An answer that may come when nobody waits for it any more.
struct CallResult {
    int result = -1, error = 0;
    struct statx facts = {};
    std::atomic<bool> isTaken = false; // by the one who asked, or by the thread that was abandoned
};
}

// If the answer comes too late, nobody knows of the open file.
static int openToRead(const char *path, int flags)
{
    const auto answer = std::make_shared<CallResult>();
    const auto open = [answer, path = QByteArray(path), flags] {
        answer->result = ::open(path.constData(), flags);
        answer->error = errno;
        if (answer->isTaken.exchange(true) && answer->result >= 0)
            ::close(answer->result);
    };
    if (!askServer(path, open) && !answer->isTaken.exchange(true))
        return -1;
    errno = answer->error;
    return answer->result;
}

int FileLayer::open(const char *path, int flags, mode_t mode)
{
    const bool changes = (flags & O_ACCMODE) != O_RDONLY;
    if (!(changes ? mayChange(path) : mayAskFor(path)))
        return -1;
    const auto open = [=] { return ::open(path, flags, mode); };
    return !isOnServer(path) ? open() : changes ? callServer(path, open) : openToRead(path, flags);
}

ssize_t FileLayer::pread(int file, void *data, size_t length, off_t offset)
{
    return callServer(file, [=] { return ::pread(file, data, length, offset); });
}

ssize_t FileLayer::pwrite(int file, const void *data, size_t length, off_t offset)
{
    return callServer(file, [=] { return ::pwrite(file, data, length, offset); });
}

int FileLayer::ftruncate(int file, off_t length)
{
    return callServer(file, [=] { return ::ftruncate(file, length); });
}

int FileLayer::fsync(int file)
{
    return callServer(file, [=] { return ::fsync(file); });
}

int FileLayer::close(int file)
{
    return callServer(file, [=] { return ::close(file); });
}

// Asks first, so that the work on one share doesn't begin if the other one hangs.
static bool mayChangeBoth(const char *from, const char *to)
{
    return mayAskFor(from) && mayAskFor(to) && mayChange(from) && mayChange(to);
}

// Only one of the two may be on a share.
static int callBothServers(const char *from, const char *to, const std::function<int()> &call)
{
    return callServer(from, [=] { return callServer(to, call); });
}

int FileLayer::rename(const char *from, const char *to, unsigned flags)
{
    const auto rename = [=] {
        return flags ? ::renameat2(AT_FDCWD, from, AT_FDCWD, to, flags) : ::rename(from, to);
    };
    return mayChangeBoth(from, to) ? callBothServers(from, to, rename) : -1;
}

int FileLayer::link(const char *from, const char *to)
{
    return mayChangeBoth(from, to) ? callBothServers(from, to, [=] { return ::link(from, to); }) : -1;
}

int FileLayer::remove(const char *path)
{
    return mayChange(path) ? callServer(path, [=] { return ::remove(path); }) : -1;
}

int FileLayer::look(int folder, const char *path, int flags, unsigned wanted, struct statx *found)
{
    // Whoever has a file open reads and writes it without asking, so its size must be known, too.
    if (path[0] == '\0')
        return callServer(folder, [=] { return ::statx(folder, path, flags, wanted, found); });
    const bool isInFolder = folder != AT_FDCWD && path[0] != '/';
    const QByteArray whole = isInFolder ? pathOfFile(folder, path) : QByteArray(path);
    if (!isOnServer(whole))
        return ::statx(folder, path, flags, wanted, found);
    if (!mayAskFor(whole))
        return -1;
    const auto answer = std::make_shared<CallResult>();
    const auto ask = [=, path = QByteArray(path)] {
        answer->result = ::statx(folder, path.constData(), flags, wanted, &answer->facts);
        answer->error = errno;
    };
    if (!askServer(whole, ask))
        return -1;
    *found = answer->facts;
    errno = answer->error;
    return answer->result;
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
