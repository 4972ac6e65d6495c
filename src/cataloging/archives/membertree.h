#pragma once

#include "cataloging/archives/foldercache.h"
#include "metadata/client/archiveclient.h"

// The contents of an archive or disk image, as folders and files. Whatever paths the archive names, the paths
// here never lead to its parent or to the root folder, and have a limited depth.
class MemberTree {
public:
    static constexpr int deepest = 256; // folders

    struct Member : ArchiveEntry {
        quint32 parent = 0; // the number of its folder; 0: the archive itself
        bool isImplied = false; // a folder that isn't listed, but appears in the paths of other members

        QByteArrayView name() const; // followed by a NUL character
    };

    MemberTree();
    MemberTree(const MemberTree &) = delete;

    // `progress` is called after each part of the list. After an error, everything listed so far is kept.
    ArchiveOutcome list(crashGuardBlock &helper, const QString &path, ArchiveKind kind,
        const QString &workFolder, const std::function<void()> &progress);
    void add(ArchiveEntry entry);

    // Members are numbered from 1 in the order of the list. Each folder comes before its contents.
    quint32 count() const { return quint32(m_members.size()); }
    const Member &operator[](quint32 number) const { return m_members[number - 1]; }
    quint64 tooDeep() const { return m_tooDeep; } // how many members were skipped because they were too deep

private:
    quint32 append(Member member);

    std::vector<Member> m_members;
    folderCache2 m_folders;
    quint64 m_bytes = 0; // roughly how much memory this takes
    quint64 m_tooDeep = 0;
};
