#include "platform/unfinished.h"

#include "platform/attributes.h"
#include "platform/filelayer.h"
#include "platform/filelock.h"
#include "platform/files.h"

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

namespace platform {

static const char *prefixOf(Unfinished kind)
{
    return kind == Unfinished::Copy ? ".tavrolind-copy-" : ".tavrolind-edit-";
}

QByteArray hiddenNameBeside(const QByteArray &path, Unfinished kind)
{
    return folderOf(path) + '/' + prefixOf(kind) + QUuid::createUuid().toByteArray(QUuid::Id128);
}

bool isUnfinishedFile(QByteArrayView name, Unfinished kind)
{
    return name.startsWith(prefixOf(kind));
}

bool isUnfinishedFile(QByteArrayView name)
{
    return isUnfinishedFile(name, Unfinished::Copy) || isUnfinishedFile(name, Unfinished::Edit);
}

// Without looking at them, which would take long in a large folder of a share.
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

// What a tool makes of such a file, it puts beside it under a name that only goes on. A temporary folder's
// name ends with the number of its process, and with another digit it is that of another one.
static bool belongsTo(const QByteArray &path, const QByteArray &unfinished)
{
    const QByteArray rest = path.startsWith(unfinished) ? path.sliced(unfinished.size()) : QByteArray("0");
    return rest.isEmpty() || rest[0] < '0' || rest[0] > '9';
}

// It first gets another name, so that no thread can give a folder its final one when half of it is gone.
static void removeAtOnce(const QByteArray &path)
{
    const QByteArray removed = path + "-removed";
    const bool isRenamed = fileLayer().rename(path.constData(), removed.constData(), 0) == 0;
    removeUnfinished(isRenamed ? removed : path);
}

// Whether it is gone for certain: its disk may come back. A thread or a tool that is just being ended may
// still add something.
static bool removeAbandoned(const QByteArray &path)
{
    using namespace std::chrono_literals;
    FileId folder;
    if (fileId(folderOf(path), &folder, true) != 0)
        return false;
    for (int tries = 5; tries > 0; --tries) {
        QByteArrayList left = pathsIn(folderOf(path));
        left.removeIf([&](const QByteArray &other) { return !belongsTo(other, path); });
        if (left.isEmpty())
            return true;
        std::ranges::for_each(left, removeAtOnce);
        std::this_thread::sleep_for(10ms);
    }
    return false;
}

namespace {
// The record holds the paths that are being made now, and those that the last runs have left on disks which
// are not there; each with a zero after it, and one more at the end. It is written over and over from its
// beginning: one call for each file.
struct Making {
    std::mutex mutex;
    QByteArrayList paths;
    QByteArray recordPath;
    int record = -1;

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
    const QByteArray text = paths.join('\0') + QByteArray(2, '\0');
    std::ignore = ::pwrite(record, text.constData(), text.size(), 0); // a full disk keeps nobody from working
}

UnfinishedFile::UnfinishedFile(QByteArray path)
    : m_path(std::move(path))
{
    Making &making = Making::now();
    const std::lock_guard lock(making.mutex);
    making.paths << m_path;
    making.writeRecord();
}

// Its path may stay in the record: nothing will ever have that name again.
UnfinishedFile::~UnfinishedFile()
{
    Making &making = Making::now();
    const std::lock_guard lock(making.mutex);
    making.paths.removeOne(m_path);
}

void UnfinishedFile::removeAll()
{
    Making &making = Making::now();
    making.mutex.lock();
    const auto done = std::make_shared<std::promise<void>>();
    std::thread([&making, done] {
        std::ranges::reverse(making.paths); // what earlier runs have left comes last: its disk may not answer
        making.paths.removeIf(removeAbandoned);
        making.writeRecord();
        if (making.record >= 0 && making.paths.isEmpty())
            ::unlink(making.recordPath.constData());
        done->set_value();
    }).detach();
    // A share that does not answer keeps nobody from quitting. The next start then removes what is left.
    done->get_future().wait_for(std::chrono::seconds(5));
}

// A power cut may have left anything there, and only such a whole name is surely ours to remove.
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

static void removeLeft(const QByteArrayList &paths)
{
    Making &making = Making::now();
    for (const QByteArray &path : paths) {
        if (!removeAbandoned(path))
            continue;
        const std::lock_guard lock(making.mutex);
        making.paths.removeOne(path);
    }
}

void UnfinishedFile::keepRecord(const QByteArray &path)
{
    const int record = ::open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, S_IRUSR | S_IWUSR);
    if (record < 0)
        return;
    if (lockFile(record) == FileLock::HeldByOthers) { // who are making what it names
        ::close(record);
        return;
    }
    Making &making = Making::now();
    const std::lock_guard lock(making.mutex);
    making.recordPath = path;
    making.record = record;
    const QByteArrayList left = pathsInRecord(record);
    making.paths << left;
    if (!left.isEmpty()) // on a share that does not answer it may take long
        std::thread(removeLeft, left).detach();
}
}
