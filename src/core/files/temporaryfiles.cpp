#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "platform/files.h"

#include <QDir>
#include <QRegularExpression>
#include <cerrno>
#include <csignal>
#include <filesystem>
#include <sys/stat.h>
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

// The second number is the process that owns the file: its files go when it is gone.
QString feCreateAndOpenUniqueTempFile(int *file, const QString &extension)
{
    *file = -1;
    for (quint32 ticks = quint32(KVTickCount());; ++ticks) {
        const QString path = feCopyOfficialTempFolder() + '/' + namePrefix + QString::number(ticks) + '-'
            + QString::number(::getpid()) + extension;
        const int error = platform::createFile(fileSystemPath(path), 0600, file);
        if (error != EEXIST)
            return error ? QString() : path;
    }
}

static bool isLeftBehind(const std::filesystem::path &path)
{
    static const QRegularExpression form(
        '^' + namePrefix + "[0-9]+-([0-9]+)", QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(fileNameText(path.filename().c_str()));
    const pid_t process = match.captured(1).toInt();
    struct stat item;
    return process > 0 && ::lstat(path.c_str(), &item) == 0
        && (S_ISREG(item.st_mode) || S_ISDIR(item.st_mode)) && item.st_uid == ::geteuid()
        && ::kill(process, 0) != 0 && errno == ESRCH;
}

void feDeleteAllTavrolindTempFiles()
{
    std::error_code error, ignored;
    std::filesystem::directory_iterator item(fileSystemPath(feCopyOfficialTempFolder()).constData(), error);
    for (; !error && item != std::filesystem::directory_iterator(); item.increment(error)) {
        if (isLeftBehind(item->path()))
            std::filesystem::remove_all(item->path(), ignored);
    }
}
