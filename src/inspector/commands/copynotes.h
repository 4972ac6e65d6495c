#pragma once

#include "search/duplicates/duplicateitems.h"

#include <set>

// What people have added to a copy of a file, each as a text: its comment, label, tags, albums and sidecars.
// For a folder, this includes what they have added to anything in it.
using CopyNotes = std::set<QString>;
// Reads them from the catalog entries of a copy, and from the albums. Use the same object for many copies,
// because it reads the albums only once. Main thread.
class NotesInCatalogs {
public:
    CopyNotes of(const std::vector<DuplicateMember> &entries);

private:
    CopyNotes ofItem(const ItemReader &item);

    QHash<quint32, QMultiHash<quint32, QString>> m_albums; // by catalog and item
};
// Comments and tags from the file manager, which the catalogs may not know yet, and the contents of sidecars.
// This reads the files.
CopyNotes notesOnDisk(const QString &path);

// Decides which copies "Select All Duplicates" doesn't select. From each group, it keeps a copy on the
// computer's own disk if there is one, because cards get erased and other disks get lost. Among those, it
// keeps the copy with the most notes, or the first if none has notes. It also keeps copies that have other
// notes or sidecars, which would be deleted with their files. It is fast as long as the items of a group
// follow each other. Main thread.
class CopiesToKeep {
public:
    CopiesToKeep();
    ~CopiesToKeep();

    bool contains(const VextalItemDuplicate &item);

private:
    class ListedSidecars;

    void choose(const VextalItemDuplicate &anyOfGroup);
    bool isOnOwnDisk(quint32 catalog);

    const ManyItemReads m_reads;
    NotesInCatalogs m_notes;
    std::unique_ptr<ListedSidecars> m_sidecars;
    QHash<quint32, bool> m_ownDisks; // by catalog
    std::optional<size_t> m_group;
    std::set<DuplicateMember> m_kept;
};
