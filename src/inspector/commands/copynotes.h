#pragma once

#include "search/duplicates/duplicateitems.h"

#include <set>

// What people have added to one copy of a file, each as a text: its comment, its label, its tags and its
// sidecars. Of a folder, also what they have added to anything in it.
using CopyNotes = std::set<QString>;
CopyNotes notesInCatalogs(const std::vector<DuplicateMember> &entries); // that list this copy
// Comments and tags by the file manager, which the catalogs may not know yet, and the sidecars by their
// content. Reads them.
CopyNotes notesOnDisk(const QString &path);

// Which copies "Select All Duplicates" leaves out: of each group the one with the most notes, or without any
// the first. Also those with further notes, and sidecars, which go only with their files. Quick while the
// items of a group follow each other. Main thread.
class CopiesToKeep {
public:
    CopiesToKeep();
    ~CopiesToKeep();

    bool contains(const VextalItemDuplicate &item);

private:
    class ListedSidecars;

    void choose(const VextalItemDuplicate &anyOfGroup);

    const ManyItemReads m_reads;
    std::unique_ptr<ListedSidecars> m_sidecars;
    std::optional<size_t> m_group;
    std::set<DuplicateMember> m_kept;
};
