#pragma once

#include <QByteArray>
#include <QHash>
#include <functional>
#include <optional>

// Makes folders of the paths in a flat list, each once: for the members of archives, and for importers. Paths
// are compared by their bytes, and have no separator at either end.
class folderCache2 {
public:
    // Makes the folder that `path` ends with, and answers its ID.
    using AddFolder = std::function<quint32(QByteArrayView path, QByteArrayView name, quint32 parent)>;

    folderCache2(char separator, quint32 rootID, AddFolder addFolderToCatalog);

    void folderCache2AddFolder(quint32 id, const QByteArray &path); // one that was made in another way
    std::optional<quint32> folderCache2GetItemID(QByteArrayView path) const; // the empty path is the root
    // The folder of that path, which is made when it is missing, after those that it lies in.
    quint32 folderCache2GetParentIDAndCreate(QByteArrayView path);

private:
    const char m_separator;
    const quint32 m_rootID;
    const AddFolder m_addFolder;
    QHash<QByteArray, quint32> m_folders;
};
