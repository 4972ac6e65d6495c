#pragma once

#include "catalog/items/removeditems.h"
#include "core/files/trash.h"

#include <functional>

// What people have removed with one command, and how it comes back: the files from the Trash, the items into
// their catalogs and albums. Main thread.
class Removal {
public:
    // Removes the items anew, without asking.
    using Redo = std::function<void(const ItemList &items)>;
    explicit Removal(Redo redo)
        : m_redo(std::move(redo))
    {
    }

    void add(const RemovedItems &items) { m_items.push_back(items); }
    // A catalog, a catalog folder, or what is kept in a tree of files.
    void addFile(quint32 itemClass, const TrashedItem &file);
    // The file of an item, with its sidecars. `items` gets all that have lost their file by that.
    Result trash(quint32 catalog, quint32 item, const QString &path, std::vector<quint32> *items);
    bool hasTrashed(const QString &path) const;
    void countOne() { ++m_count; } // of those that people have chosen, for the name of the step
    void offerToTakeBack() const; // as one step

private:
    struct LibraryFile {
        quint32 itemClass;
        TrashedItem file;
    };

    void takeBack() const;
    ItemList takeBackItems() const;
    ItemList takeBackLibraryFiles() const;

    Redo m_redo;
    qsizetype m_count = 0;
    std::vector<RemovedItems> m_items;
    QList<QList<TrashedItem>> m_files; // originals, each with its sidecars
    std::vector<LibraryFile> m_libraryFiles;
};
