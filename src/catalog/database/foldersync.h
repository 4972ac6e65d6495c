#pragma once

#include "catalog/storage/catalogfolders.h"

#include <QHash>

class UnreadCatalogs;

// Updates the lists for one folder of the database. Files and folders are recognized by their names. If a
// name is new, the file may be a known one that somebody has renamed or moved. Such a catalog keeps its ID
// and its unsaved edits.
class FolderSync {
public:
    // Returns the number of entries it has checked, or 0 if nothing has changed or the folder is unavailable.
    // Adds new files that are damaged to `damaged`.
    static size_t run(quint32 folder, UnreadCatalogs *damaged = nullptr);
    // Whether run() has anything to do. Any thread, but it may wait for a server that hangs.
    static bool hasNews(quint32 folder);
    // Finds renamed and moved files and folders without removing anything from the lists. Returns false if
    // something was changing at the same time, because then a missing file may still turn up.
    static bool followMoves();

private:
    explicit FolderSync(quint32 folder);
    bool hasChanged() const;
    bool list();
    void rememberVisit() const;
    void takeIn();
    void followSpellings();
    void respell(const QString &oldName, const QString &name);
    void removeMissing();

    void keep(const QString &name);
    void takeInFolder(const QString &name, const platform::FileId &file);
    void takeInNewFolder(quint32 id);
    void takeInLinkedFolder(const QString &name);
    void takeInIcon() const;
    void takeInFile(const QString &name, const platform::FolderItem &item);
    void syncReadPossibleNewCatalogFile(
        const CatalogRef &found, const QString &name, const QString &linkTarget);
    void takeInMoved(const CatalogRef &catalog, const QString &name, const QString &linkTarget);

    const quint32 m_folder;
    const QString m_path;
    platform::FileId m_file;
    std::vector<platform::FolderItem> m_items;
    UnreadCatalogs *m_damaged = nullptr;
    bool m_lookAgain = false; // check this folder again soon, because something was changing
    // Somebody may still be copying a file, which doesn't change the folder's date.
    bool m_sawHalfAFile = false;
    // What the lists contain for this folder, by name on disk. Entries are removed when they are found, so
    // the rest is missing. Two catalogs can have the same name until the one whose file was replaced is
    // removed.
    QMultiHash<QString, CatalogRef> m_catalogs;
    QHash<QString, quint32> m_folders;
};
