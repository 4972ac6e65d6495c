#pragma once

#include "cataloging/archives/foldercache.h"
#include "metadata/client/archiveclient.h"

// What an archive or disk image holds, as folders and files. Whatever the paths of its listing were, those
// here lead neither upwards nor to the root, and are of a sane depth.
class MemberTree {
public:
    static constexpr int deepest = 256; // folders

    struct Member : ArchiveEntry {
        quint32 parent = 0; // its number; 0: the archive itself
        bool isImplied = false; // a folder that is known only by what it holds

        QByteArrayView name() const; // followed by a 0
    };

    MemberTree();
    MemberTree(const MemberTree &) = delete;

    // `progress` is called after each portion. The members that came before an error stay.
    ArchiveOutcome list(crashGuardBlock &helper, const QString &path, ArchiveKind kind,
        const QString &workFolder, const std::function<void()> &progress);
    void add(ArchiveEntry entry);

    // They are numbered from 1 in the order of the listing, and every folder comes before what it holds.
    quint32 count() const { return quint32(m_members.size()); }
    const Member &operator[](quint32 number) const { return m_members[number - 1]; }
    quint64 tooDeep() const { return m_tooDeep; } // how many were left out for that

private:
    quint32 append(Member member);

    std::vector<Member> m_members;
    folderCache2 m_folders;
    quint64 m_bytes = 0; // that all this takes, roughly
    quint64 m_tooDeep = 0;
};
