#include "cataloging/archives/diskimage.h"

#include "cataloging/update/jolietname.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"

#include <QDir>

ArchiveOutcome DiskImage::open(
    crashGuardBlock &helper, const QString &path, const std::function<void()> &progress)
{
    ArchiveOutcome outcome{ArchiveOutcome::NoRoom};
    if (!m_workFolder.path().isNull())
        outcome = m_tree.list(helper, path, ArchiveKind::DiskImage, m_workFolder.path(), progress);
    m_volume = outcome.volume;
    if (m_volume.top == "../" || m_volume.top == "/") // not a name that the tool would give a folder
        m_volume = {};
    m_children.resize(m_tree.count() + 1);
    m_byPath.insert({}, 0);
    for (quint32 number = 1; number <= m_tree.count(); ++number) {
        const MemberTree::Member &member = m_tree[number];
        const bool hasFolder = member.parent == 0 || find(m_tree[member.parent].path) == member.parent;
        if (!hasFolder || m_byPath.contains(member.path))
            continue;
        m_byPath.insert(member.path, number);
        m_children[member.parent].push_back(number);
    }
    return outcome;
}

std::optional<quint32> DiskImage::find(const QByteArray &path) const
{
    const auto found = m_byPath.constFind(path);
    return found == m_byPath.constEnd() ? std::nullopt : std::optional(*found);
}

std::optional<quint32> DiskImage::findCataloged(const QByteArray &path) const
{
    if (const std::optional<quint32> found = find(path))
        return found;
    quint32 member = 0;
    for (const QByteArray &name : path.split('/')) {
        std::vector<quint32> found;
        std::ranges::copy_if(m_children[member], std::back_inserter(found), [&](quint32 number) {
            return m_tree[number].name() == name || jolietName(m_tree[number].name()) == name;
        });
        if (found.size() != 1) // better none than a wrong one
            return {};
        member = found.front();
    }
    return member;
}

std::vector<quint32> DiskImage::withAllInIt(quint32 member) const
{
    std::vector<quint32> all{member};
    for (size_t i = 0; i < all.size(); ++i) {
        const std::vector<quint32> &inside = children(all[i]);
        all.insert(all.end(), inside.begin(), inside.end());
    }
    return all;
}

quint64 DiskImage::sizeOf(const std::vector<quint32> &members) const
{
    constexpr quint64 beyondAnyDisk = quint64(1) << 60; // keeps sums of made-up sizes from overflowing
    quint64 size = 0;
    for (const quint32 number : members) {
        if (m_tree[number].type == ArchiveEntry::File)
            size = qMin(size + qMin(m_tree[number].size, beyondAnyDisk), beyondAnyDisk);
    }
    return size;
}

QByteArray DiskImage::topIn(const TemporaryFolder &folder) const
{
    return (fileSystemPath(folder.path()) + '/' + m_volume.top).chopped(1);
}

bool DiskImage::isUnpacked(quint32 number, const TemporaryFolder &folder) const
{
    const MemberTree::Member &member = m_tree[number];
    platform::FileId file;
    if (folder.path().isNull() || platform::fileId(topIn(folder) + '/' + member.path, &file) != 0)
        return false;
    return member.type == ArchiveEntry::Folder ? file.isFolder()
                                               : file.isRegular() && file.size == member.size;
}

ArchiveOutcome DiskImage::unpack(
    crashGuardBlock &helper, const std::vector<quint32> &members, const TemporaryFolder &folder) const
{
    std::vector<quint32> missing;
    std::ranges::copy_if(members, std::back_inserter(missing), [&](quint32 number) {
        return m_tree[number].type != ArchiveEntry::Link && !isUnpacked(number, folder);
    });
    if (m_volume.file.isEmpty())
        return {ArchiveOutcome::Damaged};
    if (folder.path().isNull() || !hasRoomFor(sizeOf(missing), folder.path()))
        return {ArchiveOutcome::NoRoom};

    const auto pathOf = [&](quint32 number) {
        return fileNameText(topIn(folder) + '/' + m_tree[number].path);
    };
    QByteArrayList files;
    for (const quint32 number : missing) {
        if (m_tree[number].type == ArchiveEntry::File)
            files << m_tree[number].path;
        else
            QDir().mkpath(pathOf(number));
    }
    const ArchiveOutcome outcome =
        files.isEmpty() ? ArchiveOutcome() : crashGuardUnpackMembers(helper, m_volume, files, folder.path());
    for (const quint32 number : missing) {
        if (!isUnpacked(number, folder))
            QFile::remove(pathOf(number));
    }
    return outcome;
}
