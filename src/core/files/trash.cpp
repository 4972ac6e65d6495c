#include "core/files/trash.h"

#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "platform/files.h"

#include <QDir>
#include <algorithm>
#include <mutex>

namespace {
// The names of the files in one folder. People often delete thousands of files from the same one, and reading
// it again for each of them would take minutes.
class FilesInFolder {
public:
    QStringList beginningWith(const QString &path);
    bool isUpToDate(const QString &path); // whether we know what is in the file's folder
    void haveGone(const QList<TrashedItem> &files); // call this if the folder was up to date before

private:
    static QString folderOf(const QString &path) { return path.first(path.lastIndexOf('/') + 1); }
    static platform::FileId stateOf(const QString &folder)
    {
        platform::FileId state;
        return platform::fileId(fileSystemPath(folder), &state, true) == 0 ? state : platform::FileId();
    }

    std::mutex m_mutex;
    QString m_folder; // ends with "/"
    platform::FileId m_state; // shows whether other programs have changed the folder
    QStringList m_paths; // sorted
};

QStringList FilesInFolder::beginningWith(const QString &path)
{
    const std::lock_guard lock(m_mutex);
    const QString folder = folderOf(path);
    const platform::FileId now = stateOf(folder);
    if (folder != m_folder || now != m_state) {
        m_folder = folder;
        m_state = now;
        m_paths = QDir(folder).entryList(QDir::Files | QDir::Hidden | QDir::System, QDir::Unsorted);
        for (QString &name : m_paths)
            name.prepend(folder);
        std::ranges::sort(m_paths);
    }
    const auto first = std::ranges::lower_bound(m_paths, path);
    return {first,
        std::find_if_not(first, m_paths.end(), [&](const QString &other) { return other.startsWith(path); })};
}

bool FilesInFolder::isUpToDate(const QString &path)
{
    const std::lock_guard lock(m_mutex);
    return m_folder == folderOf(path) && m_state == stateOf(m_folder);
}

void FilesInFolder::haveGone(const QList<TrashedItem> &files)
{
    const std::lock_guard lock(m_mutex);
    if (m_folder != folderOf(files.first().path))
        return;
    for (const TrashedItem &file : files) {
        const auto found = std::ranges::lower_bound(m_paths, file.path);
        if (found != m_paths.end() && *found == file.path)
            m_paths.erase(found);
    }
    m_state = stateOf(m_folder);
}

FilesInFolder &filesInFolder()
{
    static auto *const files = new FilesInFolder; // never deleted, because threads may still use it
    return *files;
}
}

// For example, IMG_1.CR2 and IMG_1.JPG can share IMG_1.xmp.
static bool isUsedByAnother(const QString &sidecar, const QString &file)
{
    const QStringList others = filesInFolder().beginningWith(sidecar.first(sidecar.lastIndexOf('.')));
    return std::ranges::any_of(others, [&](const QString &path) {
        return path != file && path != sidecar && ask<Sidecars>()->mayHaveOne(path)
            && sidecarsThatFollow(path).contains(sidecar);
    });
}

static QStringList sidecarsToTrash(const QString &path)
{
    if (fePathIsFolder(path) || !ask<Sidecars>()->mayHaveOne(path))
        return {};
    QStringList sidecars = sidecarsThatFollow(path);
    sidecars.removeIf([&](const QString &sidecar) { return isUsedByAnother(sidecar, path); });
    return sidecars;
}

Result trashWithSidecars(const QString &path, QList<TrashedItem> *trashed)
{
    QList<TrashedItem> done;
    const QStringList items = QStringList(path) + sidecarsToTrash(path);
    const bool isUpToDate = filesInFolder().isUpToDate(path);
    for (const QString &item : items) {
        TrashedItem moved;
        if (const Result error = moveToTrash(item, &moved)) {
            putBackFromTrash(done).logFailure(
                "restoring a file whose sidecar couldn't be moved to the Trash");
            return error;
        }
        done.append(moved);
    }
    if (isUpToDate)
        filesInFolder().haveGone(done);
    if (trashed)
        *trashed += done;
    return Result::Ok;
}

Result moveToTrash(const QString &path, TrashedItem *trashed)
{
    QString inTrash;
    const Result error = feMovePathToTrash(path, &inTrash);
    if (error || !trashed)
        return error;
    *trashed = {path, inTrash};
    if (platform::fileId(fileSystemPath(inTrash), &trashed->file))
        trashed->file = {}; // so we don't know it if people restore it themselves
    return Result::Ok;
}

static bool isBackAlready(const TrashedItem &item)
{
    platform::FileId there;
    return item.file.modified && !platform::fileId(fileSystemPath(item.path), &there)
        && there.size == item.file.size && there.modified == item.file.modified;
}

Result putBackFromTrash(const QList<TrashedItem> &trashed)
{
    for (auto item = trashed.begin(); item != trashed.end(); ++item) {
        const int error =
            platform::putBackFromTrash(fileSystemPath(item->inTrash), fileSystemPath(item->path));
        if (!error || (error == ENOENT && isBackAlready(*item)))
            continue;
        for (const TrashedItem &back : QList(trashed.begin(), item))
            feMovePathToTrash(back.path).logFailure("returning an item to the Trash");
        return desktopResult(error);
    }
    return Result::Ok;
}
