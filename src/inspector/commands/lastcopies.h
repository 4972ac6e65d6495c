#pragma once

#include "inspector/commands/copynotes.h"

#include <map>

class PanelProgress;

// What people have chosen in a list of duplicates to go to the Trash. The file of such an item may only go
// while a copy of it stays: another file of its group with the same bytes, not the very same one by another
// way, and with all that people have added to it. Or when people have chosen the whole group. Main thread.
class ChosenDuplicates {
public:
    explicit ChosenDuplicates(const ItemList &items); // may ask disks for each

    // Those of which no copy was found that could stay. Nothing was read for this yet.
    const std::set<DuplicateMember> &lastCopies() const { return m_lastCopies; }
    // Whether any go with all of their copies, as their whole group was chosen.
    bool anyWithoutCopy() const { return m_anyWithoutCopy; }
    // Of the others, what further catalogs have of the same files.
    std::vector<DuplicateMember> furtherEntries() const;

    // To be asked right before an item goes, of whatever list it is. Compares its file with copies that stay,
    // and handles events meanwhile.
    bool mayGo(const DuplicateMember &entry, PanelProgress &progress);

    // Before a Redo: these items were brought back, perhaps with other IDs, and are compared once more.
    void expectAgain(const ItemList &items);

    struct Kept {
        quint64 withoutCopy = 0; // the bytes differ, or could not be read
        quint64 withMore = 0; // notes that no copy has
    };
    Kept kept() const; // so far

private:
    enum class Fate { Unknown, Goes, HasNoCopy, HasMoreThanCopies };
    struct Copy {
        QString path;
        CopyNotes notes;
    };
    struct File {
        std::vector<DuplicateMember> entries;
        QString path; // null: nothing of it goes to the Trash
        CopyNotes notes;
        size_t group = 0;
        Fate fate = Fate::Unknown;
    };

    void addFile(const VextalItemDuplicate &anyOfGroup, const DuplicateMember &member, const QString &path);
    Fate fateOf(const File &file, const std::function<bool(quint64 moreBytes)> &goesOn) const;

    std::set<DuplicateMember> m_lastCopies;
    bool m_anyWithoutCopy = false;
    std::vector<File> m_files;
    std::map<DuplicateMember, size_t> m_fileOf;
    std::map<size_t, std::vector<Copy>> m_copies; // that stay, by the number of their group
};

QString pathOfCopy(const DuplicateMember &member); // null unless it is on a disk, as it was cataloged
