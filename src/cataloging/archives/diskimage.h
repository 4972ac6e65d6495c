#pragma once

#include "cataloging/archives/membertree.h"
#include "core/files/temporaryfolder.h"
#include "metadata/client/helperconnection.h"

// The contents of a disk image. Its files can be unpacked as long as this object exists.
class DiskImage {
public:
    // After an error, the object has everything that was listed before it.
    ArchiveOutcome open(crashGuardBlock &helper, const QString &path, const std::function<void()> &progress);

    // These functions use the numbers of members in the tree. If several members have the same path, only the
    // first can be found.
    const MemberTree &tree() const { return m_tree; }
    std::optional<quint32> find(const QByteArray &path) const; // the empty path is the top, number 0
    std::optional<quint32> findCataloged(const QByteArray &path) const; // also by names that were cut short
    const std::vector<quint32> &children(quint32 folder) const { return m_children[folder]; }
    std::vector<quint32> withAllInIt(quint32 member) const;
    quint64 sizeOf(const std::vector<quint32> &members) const; // only counts files

    // The path of the image's top folder if members are unpacked into `folder`, without a trailing "/".
    QByteArray topIn(const TemporaryFolder &folder) const;
    // Unpacks files and folders, but no links. Keeps files that are already there, and leaves no incomplete
    // ones. `folder` must be in crashGuardTemporaryFolder().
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
