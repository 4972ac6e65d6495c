#pragma once

#include <sys/types.h>

struct statx;

// The system calls for creating, reading, changing, removing and examining files. Use fileLayer() for all
// files that we write. Tests can replace it to simulate a disk that is full, fails, loses everything that
// wasn't flushed, or doesn't support all features. Like the system calls, these return -1 and set errno after
// a failure.
namespace platform {

class FileLayer {
public:
    virtual ~FileLayer() = default;
    virtual int open(const char *path, int flags, mode_t mode);
    virtual ssize_t pread(int file, void *data, size_t length, off_t offset);
    virtual ssize_t pwrite(int file, const void *data, size_t length, off_t offset);
    virtual int ftruncate(int file, off_t length);
    virtual int fsync(int file);
    virtual int close(int file);
    virtual int rename(const char *from, const char *to, unsigned flags); // with the flags of renameat2()
    virtual int link(const char *from, const char *to);
    virtual int remove(const char *path); // removes a file or an empty folder
    virtual int look(
        int folder, const char *path, int flags, unsigned wanted, struct statx *found); // the same as statx()
    // FAT disks store local time, which the kernel converts with a time zone of its own, often UTC. Returns
    // its seconds east of Greenwich.
    virtual int kernelTimeZone();
};

FileLayer &fileLayer();
// Null restores the system's; don't call this while files are being written.
void setFileLayer(FileLayer *layer);
}
