#include "platform/files/unfinished.h"

#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"
#include "platform/files/filelock.h"
#include "platform/files/files.h"

#include <QByteArrayList>
#include <QUuid>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace platform {

static const char *prefixOf(Unfinished kind)
{
    return kind == Unfinished::Copy ? ".tavrolind-copy-" : ".tavrolind-edit-";
}

QByteArray hiddenNameBeside(const QByteArray &path, Unfinished kind)
{
    const QByteArray id = QUuid::createUuid().toByteArray(QUuid::Id128);
    if (isUnfinishedFile(QByteArrayView(path).sliced(path.lastIndexOf('/') + 1)))
        return path + '-' + id; // so that it's removed together with that file
    return folderOf(path) + '/' + prefixOf(kind) + id;
}

bool isUnfinishedFile(QByteArrayView name, Unfinished kind)
{
    return name.startsWith(prefixOf(kind));
}

bool isUnfinishedFile(QByteArrayView name)
{
    return isUnfinishedFile(name, Unfinished::Copy) || isUnfinishedFile(name, Unfinished::Edit);
}

// Reads only the names, because looking at each file would take long in a large folder on a share.
static QByteArrayList pathsIn(const QByteArray &folder)
{
    QByteArrayList paths;
    std::error_code error;
    std::filesystem::directory_iterator item(folder.constData(), error);
    for (; !error && item != std::filesystem::directory_iterator(); item.increment(error))
        paths << folder + '/' + item->path().filename().c_str();
    return paths;
}

void removeUnfinished(const QByteArray &path)
{
    FileId item;
    if (fileId(path, &item) != 0)
        return;
    if (item.isFolder()) {
        ::chmod(path.constData(), S_IRWXU);
        std::ranges::for_each(pathsIn(path), removeUnfinished);
    }
    fileLayer().remove(path.constData());
}

// Tools create their own files beside an unfinished one and add something to its name. The name of a
// temporary folder ends with a process ID, so if another digit follows, it belongs to another process.
static bool belongsTo(const QByteArray &path, const QByteArray &unfinished)
{
    const QByteArray rest = path.startsWith(unfinished) ? path.sliced(unfinished.size()) : QByteArray("0");
    return rest.isEmpty() || rest[0] < '0' || rest[0] > '9';
}

// Renames the folder first, so that no thread can give it its final name when half of it has been removed.
static void removeAtOnce(const QByteArray &path)
{
    const QByteArray removed = path + "-removed";
    const bool isRenamed = fileLayer().rename(path.constData(), removed.constData(), 0) == 0;
    removeUnfinished(isRenamed ? removed : path);
}

static QByteArrayList remainsOf(const QByteArray &path)
{
    QByteArrayList remains = pathsIn(folderOf(path));
    remains.removeIf([&](const QByteArray &other) { return !belongsTo(other, path); });
    return remains;
}

// Returns whether the file is definitely gone. If its disk is missing, it may come back. Threads and tools
// that are just being stopped may still add something, so this tries several times.
static bool removeAbandoned(const QByteArray &path)
{
    using namespace std::chrono_literals;
    FileId folder;
    if (fileId(folderOf(path), &folder, true) != 0)
        return false;
    for (int tries = 5; tries > 0; --tries) {
        const QByteArrayList remains = remainsOf(path);
        if (remains.isEmpty())
            return true;
        std::ranges::for_each(remains, removeAtOnce);
        std::this_thread::sleep_for(10ms);
    }
    return false;
}

namespace {
// The record contains the paths of unfinished files, and of those that were left on disks that aren't
// available. Each path is followed by a zero byte, and the last one by another. The whole record is
// written again for each file, which takes only one system call.
struct Making {
    std::mutex mutex;
    QByteArrayList paths, left;
    QByteArray recordPath;
    int record = -1;
    bool isRemovingLeft = false, mustLookAgain = false;

    void writeRecord() const;
    static Making &now()
    {
        static auto *making = new Making;
        return *making;
    }
};
}

void Making::writeRecord() const
{
    if (record < 0)
        return;
    const QByteArray text = (paths + left).join('\0') + QByteArray(2, '\0');
    // People can continue working even if the disk is full.
    std::ignore = ::pwrite(record, text.constData(), text.size(), 0);
}

UnfinishedFile::UnfinishedFile(QByteArray path)
    : m_path(std::move(path))
{
    fileId(folderOf(m_path), &m_folder, true);
    Making &making = Making::now();
    const std::lock_guard lock(making.mutex);
    making.paths << m_path;
    making.writeRecord();
}

// The path can stay in the record, because no other file will ever have that name.
UnfinishedFile::~UnfinishedFile()
{
    Making &making = Making::now();
    const std::lock_guard lock(making.mutex);
    making.paths.removeOne(m_path);
    if (m_isLeft) {
        making.left << m_path;
        making.writeRecord();
    }
}

// Removing a file from an unplugged disk can seem to succeed until the folder is flushed.
void UnfinishedFile::giveUp()
{
    FileId file, folder;
    const int error = fileId(m_path, &file);
    if (error == ENOENT) { // it was never created, or at most the mount folder is still there
        m_isLeft |= fileId(folderOf(m_path), &folder, true) != 0 || !folder.sameFile(m_folder);
        return;
    }
    removeUnfinished(m_path);
    m_isLeft = error || fileId(m_path, &file) != ENOENT || flushFolder(folderOf(m_path)) != 0;
}

void UnfinishedFile::removeAll()
{
    Making &making = Making::now();
    making.mutex.lock();
    const auto done = std::make_shared<std::promise<void>>();
    std::thread([&making, done] {
        making.paths.removeIf(removeAbandoned);
        // These are last, because their disk may not respond. If it's missing, its mount folder may be empty.
        making.left.removeIf([](const QByteArray &path) {
            return !pathsIn(folderOf(path)).isEmpty() && removeAbandoned(path);
        });
        making.writeRecord();
        if (making.record >= 0 && making.paths.isEmpty() && making.left.isEmpty())
            ::unlink(making.recordPath.constData());
        done->set_value();
    }).detach();
    // A share that doesn't respond must not keep people from quitting. The next start removes the rest.
    done->get_future().wait_for(std::chrono::seconds(5));
}

// After a power failure, the record may contain anything. Only a complete name of this kind is certainly one
// of our files.
static bool isHiddenPath(const QByteArray &path)
{
    constexpr qsizetype lengthOfName = 48;
    const QByteArray name = path.sliced(path.lastIndexOf('/') + 1);
    return path.startsWith('/') && isUnfinishedFile(name) && name.size() >= lengthOfName;
}

static QByteArrayList pathsInRecord(int record)
{
    QByteArray text(1 << 20, '\0');
    const ssize_t size = ::pread(record, text.data(), text.size(), 0);
    text.truncate(std::max<ssize_t>(size, 0));
    QByteArrayList paths = text.first(std::max<qsizetype>(text.indexOf(QByteArray(2, '\0')), 0)).split('\0');
    paths.removeIf(std::not_fn(isHiddenPath));
    return paths;
}

static void removeThoseLeft()
{
    Making &making = Making::now();
    std::unique_lock lock(making.mutex);
    while (std::exchange(making.mustLookAgain, false)) {
        for (const QByteArray &path : QByteArrayList(making.left)) {
            lock.unlock();
            // If the file isn't there, this may be the mount folder of the missing disk.
            const bool isGone = !remainsOf(path).isEmpty() && removeAbandoned(path);
            lock.lock();
            if (isGone)
                making.left.removeOne(path);
        }
    }
    making.isRemovingLeft = false;
}

void UnfinishedFile::removeLeft()
{
    Making &making = Making::now();
    const std::lock_guard lock(making.mutex);
    making.mustLookAgain = !making.left.isEmpty();
    if (making.mustLookAgain && !std::exchange(making.isRemovingLeft, true))
        std::thread(removeThoseLeft).detach(); // this may take long if a share doesn't respond
}

void UnfinishedFile::keepRecord(const QByteArray &path)
{
    const int record = ::open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, S_IRUSR | S_IWUSR);
    if (record < 0)
        return;
    if (lockFile(record) == FileLock::HeldByOthers) { // another process is still creating these files
        ::close(record);
        return;
    }
    Making &making = Making::now();
    {
        const std::lock_guard lock(making.mutex);
        making.recordPath = path;
        making.record = record;
        making.left << pathsInRecord(record);
    }
    removeLeft();
}
}
