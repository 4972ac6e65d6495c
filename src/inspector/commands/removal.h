#pragma once

#include "catalog/changes/removeditems.h"
#include "core/files/trash.h"

#include <QMap>
#include <functional>

class UndoManager;

// Everything that people removed with one command, and how to restore it: files from the Trash, and items to
// their catalogs and albums. Main thread.
class Removal {
public:
    // Removes the items again without asking.
    using Redo = std::function<void(const ItemList &items)>;
    explicit Removal(Redo redo)
        : m_redo(std::move(redo))
    {
    }

    void add(const RemovedItems &items) { m_items.push_back(items); }
    // The catalogs and folders in a catalog folder, by path, so that a folder comes before its contents.
    static QMap<QString, pmrToken> contentsOf(quint32 folder);
    // Adds a catalog, a catalog folder with its contents before the removal, or a file such as an album that
    // people keep in a tree of folders.
    void addFile(const pmrToken &item, const TrashedItem &file, const QMap<QString, pmrToken> &inside);
    // Moves the file of an item and its sidecars to the Trash. `items` receives all items whose files are now
    // gone.
    Result trash(quint32 catalog, quint32 item, const QString &path, std::vector<quint32> *items);
    Result putBackLast(); // restores what trash() has just moved
    // Call this before you remove these items from their catalog; see settleInTrash().
    Result settle(quint32 catalog) const;
    bool hasTrashed(const QString &path) const; // perhaps with its folder
    void countOne() { ++m_count; } // counts an item that people have selected, for the name in the Undo menu
    // Makes the removal undoable, as a single step. Its name in the Undo menu is "Removal" by default.
    void offerToTakeBack(const QString &step = {}) const;

private:
    struct LibraryFile {
        pmrToken item;
        TrashedItem file;
        QMap<QString, pmrToken> inside;
    };
    struct TrashedOriginal {
        quint32 catalog;
        QString mountPath; // the disk can come back in a different place
        QList<TrashedItem> files; // the file with its sidecars
        std::vector<quint32> items; // their items in the catalog
    };

    using Register = void (UndoManager::*)(QObject *, const QString &, std::function<void()>, qint64);
    void offer(Register how, const QString &step = {}) const;
    void takeBack() const;
    QList<QList<TrashedItem>> originalsNow() const; // with the present paths
    bool mayBeRestoredLater(const TrashedItem &file) const; // for a file that can't be restored now
    // These add what can't be restored now to `rest`.
    std::vector<RemovedItems> takeBackOriginals(const QList<QList<TrashedItem>> &files, Removal *rest) const;
    ItemList takeBackLibraryFiles(Removal *rest) const;
    ItemList takeBackItems(const std::vector<RemovedItems> &removed, Removal *rest) const;

    Redo m_redo;
    bool m_isRest = false; // people have already tried to undo it
    bool m_canTryAgain = false; // even if no file could be restored
    qsizetype m_count = 0;
    std::vector<RemovedItems> m_items;
    std::vector<TrashedOriginal> m_originals;
    std::vector<LibraryFile> m_libraryFiles;
};
