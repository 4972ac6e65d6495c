#pragma once

#include "catalog/storage/catalogfolders.h"

#include <QHash>

// Brings one folder of the lists in line with the disk. A file or folder is known by its name, else by what
// it is: then somebody has renamed or moved it, and it keeps its ID and everything unsaved.
class FolderSync {
public:
    // Answers how many entries were looked at: 0 when nothing has changed or the folder is away.
    static size_t run(quint32 folder);
    // Whether that is worth it. Any thread: it waits for a server that hangs.
    static bool hasNews(quint32 folder);
    // Finds what others have renamed or moved, and removes nothing. False when something was changing just
    // then, and may be what is missed.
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
    bool m_lookAgain = false; // soon: something was changing just then
    bool m_sawHalfAFile = false; // a copy may be growing, which the folder's date does not show
    // What the lists have here, by its name on the disk, until it is found. A catalog whose file has become
    // another's shares that one's name until it is removed.
    QMultiHash<QString, CatalogRef> m_catalogs;
    QHash<QString, quint32> m_folders;
};
