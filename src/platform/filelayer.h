#pragma once

#include <sys/types.h>

struct statx;

// The calls through which files come to be, change and go, and through which one looks at them. Whoever
// writes files makes them through fileLayer(), so that a test can put a disk there that is full, fails,
// forgets what was not flushed, or tells less of its files than others do. Answers are the system's own: -1
// with errno on failure.
namespace platform {

class FileLayer {
public:
    virtual ~FileLayer() = default;
    virtual int open(const char *path, int flags, mode_t mode);
    virtual ssize_t pwrite(int file, const void *data, size_t length, off_t offset);
    virtual int ftruncate(int file, off_t length);
    virtual int fsync(int file);
    virtual int close(int file);
    virtual int rename(const char *from, const char *to, unsigned flags); // flags of renameat2()
    virtual int link(const char *from, const char *to);
    virtual int remove(const char *path); // a file or an empty folder
    virtual int look(
        int folder, const char *path, int flags, unsigned wanted, struct statx *found); // statx()
};

FileLayer &fileLayer();
void setFileLayer(FileLayer *layer); // null: the system's; not while files are written
}
