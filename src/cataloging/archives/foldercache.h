#pragma once

#include <QByteArray>
#include <QHash>
#include <functional>
#include <optional>

// Creates folders from the paths in a flat list, each one once. Used for archives and importers. Paths are
// compared byte by byte, and don't begin or end with a separator.
class folderCache2 {
public:
    // Creates the last folder of `path` and returns its ID.
    using AddFolder = std::function<quint32(QByteArrayView path, QByteArrayView name, quint32 parent)>;

    folderCache2(char separator, quint32 rootID, AddFolder addFolderToCatalog);

    void folderCache2AddFolder(quint32 id, const QByteArray &path); // for one created in another way
    std::optional<quint32> folderCache2GetItemID(QByteArrayView path) const; // the empty path is the root
    // Returns the folder with this path. Creates it if it is missing, together with its parent folders.
    quint32 folderCache2GetParentIDAndCreate(QByteArrayView path);

private:
    const char m_separator;
    const quint32 m_rootID;
    const AddFolder m_addFolder;
    QHash<QByteArray, quint32> m_folders;
};
