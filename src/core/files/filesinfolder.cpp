#include "core/files/filesinfolder.h"

#include "core/files/fileengine.h"

#include <QDir>
#include <algorithm>

static QString folderOf(const QString &path)
{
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

void FilesInFolder::lookAgainAt(const QStringList &paths)
{
    const std::lock_guard lock(m_mutex);
    for (const QString &path : paths) {
        if (folderOf(path) != m_folder)
            continue;
        const auto place = std::ranges::lower_bound(m_paths, path);
        const bool isListed = place != m_paths.end() && *place == path, isThere = feFileExists(path);
        if (isThere && !isListed)
            m_paths.insert(place, path);
        else if (isListed && !isThere)
            m_paths.erase(place);
    }
    m_state = stateOf(m_folder);
}

FilesInFolder::OwnChange::OwnChange(const QStringList &paths)
    : m_paths(paths)
    , m_isKnown(!paths.isEmpty() && singleton().isUpToDate(paths.first()))
{
}

FilesInFolder::OwnChange::~OwnChange()
{
    if (m_isKnown)
        singleton().lookAgainAt(m_paths);
}
