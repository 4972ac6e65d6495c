#include "helper/archives/disctree.h"

#include <QSet>

void DiscTree::readFolders(DiscMember top, const ReadFolder &readFolder, ArchiveReply &reply)
{
    std::vector<DiscMember> folders{std::move(top)};
    QSet<quint64> known; // on damaged discs, a folder can be within itself
    for (size_t at = 0; at < folders.size(); ++at) {
        reply.getsOn();
        const DiscMember folder = folders[at];
        std::vector<DiscMember> found;
        const bool isNew = !known.contains(folder.content.firstPlace());
        known << folder.content.firstPlace();
        const bool isShown = !isNew || readFolder(folder, found);
        if (at > 0 && isShown)
            members.push_back(folder);
        for (DiscMember &member : found)
            (member.entry.type == ArchiveEntry::Folder ? folders : members).push_back(std::move(member));
    }
}

bool nameMember(DiscMember &member, const DiscMember &folder, QByteArray name)
{
    name.replace('/', '_').replace('\0', '_');
    member.entry.path = folder.entry.path.isEmpty() ? name : folder.entry.path + '/' + name;
    return !name.isEmpty() && name != "." && name != "..";
}
