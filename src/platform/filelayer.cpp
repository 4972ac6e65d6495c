#include "platform/filelayer.h"

#include <QThreadPool>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

int FileLayer::open(const char *path, int flags, mode_t mode)
{
    return ::open(path, flags, mode);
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

int FileLayer::rename(const char *from, const char *to, unsigned flags)
{
    return flags ? ::renameat2(AT_FDCWD, from, AT_FDCWD, to, flags) : ::rename(from, to);
}

int FileLayer::link(const char *from, const char *to)
{
    return ::link(from, to);
}

int FileLayer::remove(const char *path)
{
    return ::remove(path);
}

int FileLayer::look(int folder, const char *path, int flags, unsigned wanted, struct statx *found)
{
    return ::statx(folder, path, flags, wanted, found);
}

static FileLayer systemLayer;
static FileLayer *currentLayer = &systemLayer;

FileLayer &fileLayer()
{
    return *currentLayer;
}

void setFileLayer(FileLayer *layer)
{
    constexpr int longestSaveMs = 5000;
    QThreadPool::globalInstance()->waitForDone(longestSaveMs); // another thread may be saving the settings
    currentLayer = layer ? layer : &systemLayer;
}
}
