#pragma once

#include "catalog/filetrees/filetree.h"
#include "search/live/filesystemwatcher.h"

#include <memory>

// Manages the smart folders. Each one is a search with a name and a label, stored in a file. If people have
// created a folder for them in the database folder, they are stored there, so that all computers share them.
// Otherwise, they are in this program's data folder.
class VXSmartFoldersManager : public FileTree, private VXFileSystemWatcherThread::Delegate {
public:
    VXSmartFoldersManager();
    ~VXSmartFoldersManager() override;
    static VXSmartFoldersManager *sharedManager(); // null while there is none

    // `query` is a text made by findQueryAsXMLString().
    Result addSmartFolder(const QString &name, const QString &query, quint32 group, pmrToken *added);
    Result duplicateSmartFolder(const pmrToken &smartFolder, pmrToken *added); // puts the copy beside it
    QString query(const pmrToken &smartFolder) const; // reads its file; null if that fails
    // Keeps the label. People can undo this. `shown` is the search that they have changed. If others have
    // changed its conditions meanwhile, the smart folder gets the changes of both.
    Result saveSmartFolder(
        const pmrToken &smartFolder, const QString &newQuery, const QString &shown = QString());

    void monitorChangesToFolder(const QString &path); // notices deleted files; only one folder at a time

private:
    QString baseFolder(bool create) override;
    bool isReadable(const QByteArray &text) const override;
    void willLoad() override;
    void installDefaults() const;
    void takeBack(const QString &smartFolder, const QString &query, const QString &expected);

    void fsItemDeleted(const QString &path) override;
    void fsItemCreated(const QString &) override { }
    void fsItemRenamed(const QString &) override { }
    void fsItemModified(const QString &) override { }

    QString m_folder;
    bool m_isShared = false; // m_folder is in the database folder
    std::unique_ptr<VXFileSystemWatcherThread> m_watcher;
};
