#pragma once

#include "core/files/copycheck.h"
#include "inspector/commands/copynotes.h"

#include <map>

class PanelProgress;

// The duplicates that people have selected to move to the Trash. Such a file may only be deleted if a copy of
// it remains. That must be another file in its group with the same bytes, not the same file at another path,
// and it must have everything that people have added to the deleted file. The exception is a group that
// people have selected completely. Main thread.
class ChosenDuplicates {
public:
    // Looks for each file on its disk. If that takes long, it handles events, and people can press Stop. If
    // an update gives items new IDs meanwhile, it tells people and counts as stopped, too.
    explicit ChosenDuplicates(const ItemList &items);
    bool wasStopped() const { return m_wasStopped; } // then nothing may be deleted

    // Selected files that must stay because no other copy was found. No file has been read for this yet.
    const std::set<DuplicateMember> &lastCopies() const { return m_lastCopies; }
    // True if some files will be deleted with all their copies, because people selected the whole group.
    bool anyWithoutCopy() const { return m_anyWithoutCopy; }
    // Entries for the other selected files in further catalogs.
    std::vector<DuplicateMember> furtherEntries() const;

    // Call this right before you delete an item from any kind of list. It compares the item's file with the
    // copies that remain, and handles events while it does.
    bool mayGo(const DuplicateMember &entry, PanelProgress &progress);

    // Call this right after that file went to the Trash. Returns false if a copy has gone with it, because
    // both were the same file. Then restore it.
    bool copiesRemain(const DuplicateMember &entry, PanelProgress &progress);

    // Call this before a Redo. These items were restored, perhaps with new IDs, and must be compared again.
    void expectAgain(const ItemList &items);

    struct Kept {
        quint64 withoutCopy = 0; // the bytes differ or couldn't be read, or both are the same file
        quint64 withMore = 0; // have notes that no copy has
    };
    Kept kept() const; // files kept so far

private:
    enum class Fate { Unknown, Goes, HasNoCopy, HasMoreThanCopies };
    struct Copy {
        QString path;
        CopyNotes notes;
    };
    struct File {
        std::vector<DuplicateMember> entries;
        QString path; // null if it doesn't go to the Trash
        CopyNotes notes;
        size_t group = 0;
        Fate fate = Fate::Unknown;
        ItemsOnDisk comparedWith = {}; // copies that together have everything
    };

    void addFile(const VextalItemDuplicate &anyOfGroup, const DuplicateMember &member, const QString &path,
        NotesInCatalogs &notes);
    Fate fateOf(File &file, const std::function<bool(quint64 moreBytes)> &goesOn) const;
    void keep(File &file, Fate fate);

    bool m_wasStopped = false;
    std::set<DuplicateMember> m_lastCopies;
    bool m_anyWithoutCopy = false;
    std::vector<File> m_files;
    std::map<DuplicateMember, size_t> m_fileOf;
    std::map<size_t, std::vector<Copy>> m_copies; // copies that remain, by group number
};

// Null unless the file is on a disk and hasn't changed since it was cataloged.
QString pathOfCopy(const DuplicateMember &member);
