#pragma once

#include "catalog/filetrees/filetree.h"
#include "search/live/filesystemwatcher.h"

#include <memory>

// Keeps the smart folders: searches with a name and a label, each in a file. They lie in the database folder
// when somebody has made a place for them there, so that all computers share them, else in the data folder of
// this program.
class VXSmartFoldersManager : public FileTree, private VXFileSystemWatcherThread::Delegate {
public:
    VXSmartFoldersManager();
    ~VXSmartFoldersManager() override;
    static VXSmartFoldersManager *sharedManager(); // null while there is none

    // Searches are texts as findQueryAsXMLString() makes them.
    Result addSmartFolder(const QString &name, const QString &query, quint32 group, pmrToken *added);
    Result duplicateSmartFolder(const pmrToken &smartFolder, pmrToken *added); // beside it
    QString query(const pmrToken &smartFolder) const; // as the file has it now; null when it cannot be read
    // The label stays. Can be undone.
    Result saveSmartFolder(const pmrToken &smartFolder, const QString &newQuery);

    void monitorChangesToFolder(const QString &path); // one at a time: what is deleted there goes at once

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
    bool m_isShared = false; // it lies in the database folder
    std::unique_ptr<VXFileSystemWatcherThread> m_watcher;
};
