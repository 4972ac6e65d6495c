/*
 * Remembers the sorted file lists of two folders, so that repeated searches needn't read them
 * again. beginningWith() uses a list as long as the folder's state on disk is the remembered one,
 * and otherwise reads it anew. A change by the program itself would alter that state, so OwnChange
 * drops outdated lists before the change, and afterward corrects the rest for the changed paths
 * and takes over the new state. One mutex guards the lists.
 */
#include "core/files/filesinfolder.h"

#include "core/files/fileengine.h"

#include <QDir>
#include <algorithm>

static QString folderOf(const QString &path)
{
    // Keeps the slash: "/a/b.jpg" gives "/a/".
    return path.first(path.lastIndexOf('/') + 1);
}

static platform::FileId stateOf(const QString &folder)
{
    platform::FileId state;
    return platform::fileId(fileSystemPath(folder), &state, true) == 0 ? state : platform::FileId();
}

FilesInFolder &FilesInFolder::singleton()
{
    static auto *const files = new FilesInFolder; // never deleted, because threads may still use it
    return *files;
}

QStringList FilesInFolder::beginningWith(const QString &path)
{
    const std::lock_guard lock(m_mutex);
    const QString name = folderOf(path);
    // The search leaves out the last entry, so `known` is that entry if nothing else matches, and
    // never the end. It moves to the front and is reused if it is another folder: with A and B
    // remembered, asking for C gives C and A.
    const auto known = std::find_if(
        m_folders.begin(), m_folders.end() - 1, [&](const Folder &folder) { return folder.path == name; });
    std::rotate(m_folders.begin(), known, known + 1);
    Folder &folder = m_folders.front();
    // The state is taken before the list is read. If a file is added meanwhile, the next call sees
    // a different state and reads again.
    const platform::FileId now = stateOf(name);
    if (folder.path != name || folder.state != now) {
        const Clock::time_point begin = Clock::now();
        folder = {name, now, {}};
        if (now.isFolder()) // otherwise, the server may be hanging
            folder.files = QDir(name).entryList(QDir::Files | QDir::Hidden | QDir::System, QDir::Unsorted);
        for (QString &file : folder.files)
            file.prepend(name);
        std::ranges::sort(folder.files);
        folder.readingTime = Clock::now() - begin;
    }
    // In a sorted list, the paths with the same beginning stand together. "/a/IMG_1" also finds
    // "/a/IMG_10.jpg", so callers must check what follows.
    const auto first = std::ranges::lower_bound(folder.files, path);
    return {first, std::find_if_not(first, folder.files.end(), [&](const QString &other) {
                return other.startsWith(path);
            })};
}

bool FilesInFolder::Folder::hasOneOf(const QStringList &paths) const
{
    return std::ranges::any_of(paths, [this](const QString &file) { return folderOf(file) == path; });
}

void FilesInFolder::Folder::lookAgainAt(const QString &file)
{
    // Inserting at this place keeps the list sorted, which the binary searches need.
    const auto place = std::ranges::lower_bound(files, file);
    const bool isListed = place != files.end() && *place == file, isThere = feFileExists(file);
    if (isThere && !isListed)
        files.insert(place, file);
    else if (isListed && !isThere)
        files.erase(place);
}

FilesInFolder::OwnChange::OwnChange(const QStringList &paths)
    : m_paths(paths)
{
    FilesInFolder &all = singleton();
    const std::lock_guard lock(all.m_mutex);
    for (Folder &folder : all.m_folders) {
        // Correcting single paths works only if the list was right before the change.
        if (folder.hasOneOf(paths) && folder.state != stateOf(folder.path))
            folder = {}; // other programs have changed it
    }
}

void FilesInFolder::OwnChange::lookAgain()
{
    FilesInFolder &all = singleton();
    const std::lock_guard lock(all.m_mutex);
    // Restarts the clock, so that a later call, such as the destructor's, measures only the time
    // since this one.
    const Clock::duration length = Clock::now() - std::exchange(m_begin, Clock::now());
    for (Folder &folder : all.m_folders) {
        if (!folder.hasOneOf(m_paths))
            continue;
        // The folder's state can't show whether other programs have changed it during our own change. If that
        // took longer than reading the folder, such as copying a video, reading it again costs little.
        if (length > folder.readingTime) {
            folder = {};
            continue;
        }
        for (const QString &path : m_paths) {
            if (folderOf(path) == folder.path)
                folder.lookAgainAt(path);
        }
        // Without the new state, the next search would take our own change for another program's
        // and read the folder again.
        folder.state = stateOf(folder.path);
    }
}
