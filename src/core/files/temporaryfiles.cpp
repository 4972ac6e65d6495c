/*
 * Creates temporary files and folders whose names carry the ID of their process, and later finds
 * those whose process has gone. Names come from temporaryPath(), and isLeftBehind() reads the same
 * form back, so the two have to change together. Deletion here goes through removeTemporary(),
 * which tries several times. setTemporaryFolder() affects only what is created or looked for after
 * it.
 */
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "platform/files/files.h"

#include <QDir>
#include <QRegularExpression>
#include <cerrno>
#include <csignal>
#include <filesystem>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

static const QString namePrefix = "tavrolind-tmp-";

static QString &temporaryFolder()
{
    static QString folder = QDir::tempPath();
    return folder;
}

void setTemporaryFolder(const QString &path)
{
    if (QFileInfo(path).isDir())
        temporaryFolder() = path;
    else if (!path.isNull() && !feFileExists(path))
        TavLog(formatText("'tmpFolder' path not valid (will use default location instead):     %@", {path}));
}

QString feCopyOfficialTempFolder()
{
    return temporaryFolder();
}

// The second number is the ID of the process that owns the file. When that process is gone, the file can be
// deleted.
static QString temporaryPath(const QString &folder, quint32 ticks)
{
    // Ticks 5000 in process 321 give the name tavrolind-tmp-5000-321.
    return folder + '/' + namePrefix + QString::number(ticks) + '-' + QString::number(::getpid());
}

QString feCreateAndOpenUniqueTempFile(int *file, const QString &extension)
{
    *file = -1;
    // A name that is taken leads to the next number. Any other error ends the search with a null
    // path.
    for (quint32 ticks = quint32(KVTickCount());; ++ticks) {
        const QString path = temporaryPath(feCopyOfficialTempFolder(), ticks) + extension;
        const int error = platform::createFile(fileSystemPath(path), 0600, file);
        if (error != EEXIST)
            return error ? QString() : path;
    }
}

// A program that is just ending can still write files here, or leave folders that are read-only.
static void removeTemporary(const std::filesystem::path &path)
{
    namespace fs = std::filesystem;
    for (int tries = 5; tries > 0; --tries) {
        std::error_code error, ignored;
        fs::remove_all(path, error);
        if (!error)
            return;
        // Deleting an entry needs write access to its folder, so the owner gets that before the
        // next try. It has to happen before increment() enters the folder. symlink_status() keeps
        // links from being followed.
        for (fs::recursive_directory_iterator item(path, error); !error && item != decltype(item)();
             item.increment(error)) {
            if (fs::is_directory(item->symlink_status(ignored)))
                fs::permissions(item->path(), fs::perms::owner_all, ignored);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}

TemporaryFolder::TemporaryFolder(Readers readers)
{
    makeIn(feCopyOfficialTempFolder(), readers);
}

TemporaryFolder::TemporaryFolder(const QString &parent)
{
    if (!parent.isNull())
        makeIn(parent, Readers::Us);
}

void TemporaryFolder::makeIn(const QString &parent, Readers readers)
{
    for (quint32 ticks = quint32(KVTickCount());; ++ticks) {
        const QString path = QFileInfo(temporaryPath(parent, ticks)).absoluteFilePath();
        if (::mkdir(fileSystemPath(path).constData(), 0700) == 0) {
            m_path = path;
            if (readers == Readers::Us)
                m_unfinished.emplace(fileSystemPath(path));
        }
        // errno means something only after mkdir() has failed, so m_path is checked first.
        if (!m_path.isNull() || errno != EEXIST)
            return;
    }
}

TemporaryFolder::~TemporaryFolder()
{
    if (!m_path.isNull())
        removeTemporary(fileSystemPath(m_path).constData());
}

void TemporaryFolder::clear() const
{
    std::vector<platform::FolderItem> items;
    const QByteArray folder = fileSystemPath(m_path);
    if (m_path.isNull() || platform::listFolder(folder, &items) != 0)
        return;
    for (const platform::FolderItem &item : items)
        removeTemporary((folder + '/' + item.name).constData());
}

bool hasRoomFor(quint64 bytes, const QString &folder)
{
    constexpr quint64 reserve = 64 << 20;
    std::error_code error;
    const std::filesystem::space_info space =
        std::filesystem::space(fileSystemPath(folder).constData(), error);
    const bool isUnknown = space.capacity == 0; // FTP servers and some others report no size
    // Comparing with the reserve first keeps the unsigned subtraction from wrapping around. With
    // 100 MiB available, up to 36 MiB fit.
    return !error && (isUnknown || (space.available >= reserve && bytes <= space.available - reserve));
}

static bool isLeftBehind(const std::filesystem::path &path)
{
    static const QRegularExpression form(
        '^' + namePrefix + "[0-9]+-([0-9]+)", QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(fileNameText(path.filename().c_str()));
    // No match, or a number too large for an int, gives 0. That is refused below, because kill()
    // would take 0 as the program's own process group.
    const pid_t process = match.captured(1).toInt();
    struct stat item;
    // Signal 0 only asks whether the process exists. EPERM would mean that it runs under another
    // user, so only ESRCH counts as gone. lstat() looks at a link itself, so links are left alone.
    return process > 0 && ::lstat(path.c_str(), &item) == 0
        && (S_ISREG(item.st_mode) || S_ISDIR(item.st_mode)) && item.st_uid == ::geteuid()
        && ::kill(process, 0) != 0 && errno == ESRCH;
}

void feDeleteAllTavrolindTempFiles()
{
    std::error_code error;
    std::filesystem::directory_iterator item(fileSystemPath(feCopyOfficialTempFolder()).constData(), error);
    for (; !error && item != std::filesystem::directory_iterator(); item.increment(error)) {
        if (isLeftBehind(item->path()))
            removeTemporary(item->path());
    }
}
