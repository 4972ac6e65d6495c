#include "helper/archives/disctree.h"

#include <QSet>

// On damaged discs, folders can overlap or be within themselves. All sound ones together are smaller than the
// disc, but some room is needed because a single damaged one can seem to be as large.
void DiscTree::readFolders(
    const DiscImage &disc, DiscMember top, const ReadFolder &readFolder, ArchiveReply &reply)
{
    quint64 mayRead = 8 * disc.size();
    std::vector<DiscMember> folders{std::move(top)};
    QSet<quint64> known;
    for (size_t at = 0; at < folders.size(); ++at) {
        reply.getsOn();
        const DiscMember folder = folders[at];
        std::vector<DiscMember> found;
        const quint64 size = qMin(folder.content.size(), disc.size());
        const bool isNew = !known.contains(folder.content.firstPlace()), isRead = isNew && size <= mayRead;
        known << folder.content.firstPlace();
        mayRead -= isRead ? size : 0;
        isWhole &= isRead || !isNew;
        const bool isShown = !isRead || readFolder(folder, found);
        if (at > 0 && isShown)
            members.push_back(folder);
        for (DiscMember &member : found)
            (member.entry.type == ArchiveEntry::Folder ? folders : members).push_back(std::move(member));
    }
}

bool nameMember(DiscMember &member, const DiscMember &folder, QByteArray name)
{
    constexpr qsizetype longestPath = 32767; // on any system; damaged discs can claim millions of bytes
    name.replace('/', '_').replace('\0', '_');
    member.entry.path = folder.entry.path.isEmpty() ? name : folder.entry.path + '/' + name;
    return !name.isEmpty() && name != "." && name != ".." && member.entry.path.size() <= longestPath;
}

ByteReader readerAt(QByteArrayView bytes, qsizetype position, ByteReader::Order order)
{
    ByteReader reader(bytes, order);
    reader.seek(position);
    return reader;
}
