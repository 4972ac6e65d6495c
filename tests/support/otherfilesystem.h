#pragma once

#include "platform/files/filelayer.h"

#include <QByteArray>
#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>

// While this object exists, files behave as if they were on a network share or USB stick with fewer features
// than a Linux disk.
class OtherFileSystem : public platform::FileLayer {
public:
    OtherFileSystem() { platform::setFileLayer(this); }
    ~OtherFileSystem() override { platform::setFileLayer(nullptr); }
    OtherFileSystem(const OtherFileSystem &) = delete;

    bool caseCounts = true;
    quint64 renumbered = 0; // added to each file's inode number
    qint64 secondsPerTick = 0; // the resolution of file dates
    qint64 secondsAhead = 0; // how far the server's clock is ahead of ours
    bool knowsBirths = true;
    bool canRefuseToReplace = true;
    bool canChangeFiles = true; // if false, only new files can be written
    bool acceptsAllNames = true; // if false, names with these characters get the error of exFAT through FUSE

    int open(const char *path, int flags, mode_t mode) override
    {
        errno = EOPNOTSUPP;
        if (!canChangeFiles && (flags & (O_ACCMODE | O_CREAT)) == O_RDWR)
            return -1;
        if ((flags & O_CREAT) && refuses(path))
            return -1;
        return FileLayer::open(asSpelled(path), flags, mode);
    }
    int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
    {
        const int result = FileLayer::look(folder, asSpelled(path), flags, wanted, found);
        found->stx_ino += renumbered;
        found->stx_mtime.tv_sec += secondsAhead;
        if (secondsPerTick) {
            found->stx_mtime.tv_sec -= found->stx_mtime.tv_sec % secondsPerTick;
            found->stx_mtime.tv_nsec = 0;
        }
        if (!knowsBirths)
            found->stx_mask &= ~unsigned(STATX_BTIME);
        return result;
    }
    int ftruncate(int file, off_t length) override
    {
        errno = EOPNOTSUPP;
        return canChangeFiles ? FileLayer::ftruncate(file, length) : -1;
    }
    int rename(const char *from, const char *to, unsigned flags) override
    {
        errno = EINVAL;
        if (flags && !canRefuseToReplace)
            return -1;
        return refuses(to) ? -1 : FileLayer::rename(from, to, flags);
    }

private:
    bool refuses(QByteArrayView path) const
    {
        errno = ENOENT;
        const auto isRefused = [](char c) { return QByteArrayView("\"*:<>?\\|").contains(c); };
        return !acceptsAllNames && std::ranges::any_of(path, isRefused);
    }

    QByteArray asSpelled(const QByteArray &path) const
    {
        const qsizetype slash = path.lastIndexOf('/');
        if (caseCounts || slash <= 0 || ::access(path.constData(), F_OK) == 0)
            return path;
        const QByteArray folder = asSpelled(path.first(slash));
        std::error_code error;
        for (const auto &item : std::filesystem::directory_iterator(folder.constData(), error)) {
            const QByteArray name = item.path().filename().c_str();
            if (name.toLower() == path.sliced(slash + 1).toLower())
                return folder + '/' + name;
        }
        return path;
    }
};
