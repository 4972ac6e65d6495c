/*
 * Builds a tree of numbered members from the flat list of an archive. Each entry gets a plain
 * path, then the folder cache finds its parent or appends the missing folders through the
 * callback. Listed and implied members thus share one numbering, with parents first.
 */
#include "cataloging/archives/membertree.h"

static constexpr quint64 mostMemberBytes = quint64(2) << 30; // about seven million members

// Turns "/a", "./a" and "../a" into "a", as unpacking programs do.
static QByteArray plainPath(const QByteArray &path)
{
    const auto isNoName = [](const QByteArray &name) {
        return name.isEmpty() || name == "." || name == "..";
    };
    // This quick test also catches harmless names such as "a/.b", which come out of the split and
    // join unchanged.
    if (!path.startsWith('.') && !path.startsWith('/') && !path.endsWith('/') && !path.contains("/.")
        && !path.contains("//"))
        return path;
    QByteArrayList names = path.split('/');
    names.removeIf(isNoName);
    return names.join('/');
}

QByteArrayView MemberTree::Member::name() const
{
    return QByteArrayView(path).sliced(path.lastIndexOf('/') + 1);
}

MemberTree::MemberTree()
    : m_folders('/', 0, [this](QByteArrayView path, QByteArrayView, quint32 parent) {
        return append({{path.toByteArray(), ArchiveEntry::Folder}, parent, true});
    })
{
}

ArchiveOutcome MemberTree::list(crashGuardBlock &helper, const QString &path, ArchiveKind kind,
    const QString &workFolder, const std::function<void()> &progress)
{
    return crashGuardListArchive(
        helper, path, kind, workFolder, [&](const std::vector<ArchiveEntry> &portion) {
            for (const ArchiveEntry &entry : portion)
                add(entry);
            progress();
            return m_bytes < mostMemberBytes;
        });
}

void MemberTree::add(ArchiveEntry entry)
{
    if (const qsizetype end = entry.path.indexOf('\0'); end >= 0)
        entry.path.truncate(end);
    entry.path = plainPath(entry.path);
    if (entry.path.isEmpty())
        return;
    const bool isFolder = entry.type == ArchiveEntry::Folder;
    // The cheap size test spares short paths the counting. A file inside 256 folders is kept, but
    // a folder at level 257 is skipped.
    if (entry.path.size() > deepest && entry.path.count('/') + isFolder > deepest) {
        ++m_tooDeep;
        return;
    }
    const QByteArrayView folder = QByteArrayView(entry.path).first(qMax(0, entry.path.lastIndexOf('/')));
    const quint32 parent = m_folders.folderCache2GetParentIDAndCreate(folder);
    // A folder that is already known, for example from the path of an earlier file, keeps its
    // number, so its contents still point to it. Only its details are replaced, and it no longer
    // counts as implied.
    if (isFolder)
        m_members[m_folders.folderCache2GetParentIDAndCreate(entry.path) - 1] = {entry, parent};
    else
        append({std::move(entry), parent});
}

quint32 MemberTree::append(Member member)
{
    constexpr quint64 besidesPath = 256; // in this tree and as an item
    m_bytes += besidesPath + quint64(member.path.size());
    m_members.push_back(std::move(member));
    return count();
}
