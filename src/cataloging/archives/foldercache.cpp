/*
 * Maps folder paths to IDs and creates missing folders from the top down. A request goes up to the
 * nearest known ancestor, then the callback makes one level at a time, because each new folder
 * needs its parent's ID.
 */
#include "cataloging/archives/foldercache.h"

folderCache2::folderCache2(char separator, quint32 rootID, AddFolder addFolderToCatalog)
    : m_separator(separator)
    , m_rootID(rootID)
    , m_addFolder(std::move(addFolderToCatalog))
{
}

void folderCache2::folderCache2AddFolder(quint32 id, const QByteArray &path)
{
    m_folders.insert(path, id);
}

std::optional<quint32> folderCache2::folderCache2GetItemID(QByteArrayView path) const
{
    if (path.isEmpty())
        return m_rootID;
    const auto found = m_folders.constFind(QByteArray::fromRawData(path.data(), path.size()));
    return found == m_folders.constEnd() ? std::nullopt : std::optional(*found);
}

quint32 folderCache2::folderCache2GetParentIDAndCreate(QByteArrayView path)
{
    qsizetype known = path.size();
    std::optional<quint32> id;
    while (!(id = folderCache2GetItemID(path.first(known))))
        known = qMax(0, path.first(known).lastIndexOf(m_separator));
    while (known < path.size()) {
        // With "a" known, the path "a/b/c" first creates "a/b" with the name "b" (start 2, end 3),
        // then "a/b/c" with the name "c".
        const qsizetype start = known == 0 ? 0 : known + 1, end = path.indexOf(m_separator, known + 1);
        known = end < 0 ? path.size() : end;
        id = m_addFolder(path.first(known), path.sliced(start, known - start), *id);
        folderCache2AddFolder(*id, path.first(known).toByteArray());
    }
    return *id;
}
