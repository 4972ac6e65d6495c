#pragma once

#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "support/savedsettings.h"

#include <QTemporaryDir>
#include <cerrno>
#include <fcntl.h>
#include <functional>
#include <memory>
#include <mutex>
#include <random>
#include <unistd.h>
#include <vector>

// While this object exists, it intercepts everything the program changes on disk. It can make calls fail,
// fill the disk, and simulate a power failure, which undoes everything that wasn't flushed. All files must be
// in the system's temporary folder.
class FaultyDisk : public platform::FileLayer {
public:
    FaultyDisk() { platform::setFileLayer(this); }
    ~FaultyDisk() override { platform::setFileLayer(nullptr); }

    int calls = 0; // the number of changes requested so far
    int failAt = 0; // the number of the call that fails, starting at 1
    int error = EIO;
    bool dies = false; // if true, all later calls fail, too, and a failing write still writes its first half
    qint64 room = std::numeric_limits<qint64>::max(); // in bytes, until the disk is full

    // If `seed` isn't 0, some changes that weren't flushed survive at random: any of the written data, and
    // the earliest changes of names.
    void losePower(unsigned seed = 0)
    {
        std::mt19937 random(seed);
        const size_t survivingNames = seed ? random() % (m_names.size() + 1) : 0;
        while (m_names.size() > survivingNames) {
            m_names.back().undo();
            m_names.pop_back();
        }
        for (auto change = m_data.rbegin(); change != m_data.rend(); ++change) {
            if (!seed || random() % 2)
                change->undo();
        }
        m_names.clear();
        m_data.clear();
    }

    int open(const char *path, int flags, mode_t mode) override
    {
        if (isOfSettings(path))
            return FileLayer::open(path, flags, mode);
        const std::lock_guard lock(m_mutex);
        const bool creates = (flags & O_CREAT) && ::access(path, F_OK) != 0;
        if (creates && fails())
            return -1;
        const int file = FileLayer::open(path, flags, mode);
        if (file >= 0 && creates)
            nameChanged(path, [name = QByteArray(path)] { ::remove(name); });
        return file;
    }

    ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override
    {
        if (isOfSettings(file))
            return FileLayer::pwrite(file, data, length, offset);
        const std::lock_guard lock(m_mutex);
        const bool failed = fails();
        if (failed && !dies)
            return -1;
        if (room <= 0) {
            errno = ENOSPC;
            return -1;
        }
        length = failed ? length / 2 : std::min<quint64>(length, room);
        dataChanges(file, offset, length);
        const ssize_t done = FileLayer::pwrite(file, data, length, offset);
        room -= done;
        errno = error;
        return failed ? -1 : done;
    }

    int ftruncate(int file, off_t length) override
    {
        if (isOfSettings(file))
            return FileLayer::ftruncate(file, length);
        const std::lock_guard lock(m_mutex);
        if (fails())
            return -1;
        const off_t size = idOf(file).size;
        dataChanges(file, std::min(length, size), std::abs(length - size));
        return FileLayer::ftruncate(file, length);
    }

    int fsync(int file) override
    {
        if (isOfSettings(file))
            return FileLayer::fsync(file);
        const std::lock_guard lock(m_mutex);
        if (fails())
            return -1;
        const auto flushed = [id = idOf(file)](const Change &change) { return change.place.sameFile(id); };
        std::erase_if(m_data, flushed);
        std::erase_if(m_names, flushed);
        return 0;
    }

    int close(int file) override
    {
        if (isOfSettings(file))
            return FileLayer::close(file);
        const std::lock_guard lock(m_mutex);
        const bool failed = fails();
        const int result = FileLayer::close(file);
        errno = error;
        return failed ? -1 : result;
    }

    int rename(const char *from, const char *to, unsigned flags) override
    {
        if (isOfSettings(to))
            return FileLayer::rename(from, to, flags);
        const std::lock_guard lock(m_mutex);
        if (fails())
            return -1;
        const QByteArray replaced = keep(to);
        const int result = FileLayer::rename(from, to, flags);
        if (result == 0) {
            nameChanged(to, [from = QByteArray(from), to = QByteArray(to), replaced] {
                ::rename(to, from);
                if (!replaced.isEmpty())
                    ::rename(replaced, to);
            });
        }
        return result;
    }

    int remove(const char *path) override
    {
        if (isOfSettings(path))
            return FileLayer::remove(path);
        const std::lock_guard lock(m_mutex);
        if (fails())
            return -1;
        const QByteArray removed = keep(path);
        const int result = FileLayer::remove(path);
        if (result == 0)
            nameChanged(path, [path = QByteArray(path), removed] { ::rename(removed, path); });
        return result;
    }

private:
    struct Change {
        platform::FileId place; // flushing this file or folder makes the change permanent
        std::function<void()> undo;
    };

    bool fails()
    {
        ++calls;
        errno = error;
        return failAt && (calls == failAt || (dies && calls > failAt));
    }

    static platform::FileId idOf(int file)
    {
        platform::FileId id;
        platform::fileId(file, &id);
        return id;
    }

    void nameChanged(const QByteArray &path, std::function<void()> undo)
    {
        platform::FileId folder;
        platform::fileId(platform::folderOf(path), &folder, true);
        m_names.push_back({folder, std::move(undo)});
    }

    // Keeps a file that is about to lose its name, by adding another hard link.
    QByteArray keep(const char *path)
    {
        const QByteArray kept = m_attic.filePath(QString::number(++m_kept)).toUtf8();
        return ::link(path, kept) == 0 ? kept : QByteArray();
    }

    void dataChanges(int file, off_t offset, size_t length)
    {
        const std::shared_ptr<int> own(new int(::fcntl(file, F_DUPFD_CLOEXEC, 3)), [](int *file) {
            ::close(*file);
            delete file;
        });
        const platform::FileId before = idOf(file);
        QByteArray old(length, '\0'); // contains zeros beyond the end of the file
        const bool read = ::pread(file, old.data(), length, offset) >= 0;
        m_data.push_back({before, [=, end = offset + length] {
                              const bool grewHere = before.size < end && idOf(*own).size <= end;
                              if (!read || ::pwrite(*own, old, length, offset) != ssize_t(length)
                                  || (grewHere && ::ftruncate(*own, before.size) != 0))
                                  abort(); // the real disk has failed
                          }});
    }

    std::mutex m_mutex; // several threads may write at the same time
    QTemporaryDir m_attic;
    int m_kept = 0;
    std::vector<Change> m_names, m_data;
};
