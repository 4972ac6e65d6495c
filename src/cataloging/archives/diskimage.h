#pragma once

#include "cataloging/archives/membertree.h"
#include "core/files/temporaryfolder.h"
#include "metadata/client/helperconnection.h"

// A disk image that was listed, and whose files can be unpacked while this lives.
class DiskImage {
public:
    // After an error it has what was listed until then.
    ArchiveOutcome open(crashGuardBlock &helper, const QString &path, const std::function<void()> &progress);

    // Members by their numbers in the tree. Of several with one path only the first is found.
    const MemberTree &tree() const { return m_tree; }
    std::optional<quint32> find(const QByteArray &path) const; // the empty path is 0, the top
    std::optional<quint32> findCataloged(const QByteArray &path) const; // perhaps by an earlier version
    const std::vector<quint32> &children(quint32 folder) const { return m_children[folder]; }
    std::vector<quint32> withAllInIt(quint32 member) const;
    quint64 sizeOf(const std::vector<quint32> &members) const; // of the files among them

    // Where the top comes to lie when members are unpacked into that folder, without a "/" at its end.
    QByteArray topIn(const TemporaryFolder &folder) const;
    // Files and folders, never links. Those that are there already stay, and none is left cut short. The
    // folder is one in crashGuardTemporaryFolder().
    ArchiveOutcome unpack(
        crashGuardBlock &helper, const std::vector<quint32> &members, const TemporaryFolder &folder) const;
    bool isUnpacked(quint32 member, const TemporaryFolder &folder) const;

private:
    const TemporaryFolder m_workFolder{crashGuardTemporaryFolder()};
    MemberTree m_tree;
    ImageVolume m_volume;
    QHash<QByteArray, quint32> m_byPath;
    std::vector<std::vector<quint32>> m_children;
};
