/*
 * Turns the members of an archive into items in the same order, so member n becomes entry n - 1
 * and parent numbers need no translation. The item counts follow in a second pass, when all
 * entries exist.
 */
#include "cataloging/archives/memberitems.h"

// What the item count of a folder or archive includes depends on the kind of archive.
static void countMembers(const MemberTree &tree, ArchiveKind kind, FoundMembers &found)
{
    const bool countsAllFiles = kind == ArchiveKind::Zip || kind == ArchiveKind::Rar;
    // Goes backwards because folders come before their contents: a folder's own count is complete
    // when it is added to its parent's. Folders keep this count in `type`, where files have their
    // type code.
    for (quint32 number = tree.count(); number > 0; --number) {
        const MemberTree::Member &member = tree[number];
        const bool isFolder = member.type == ArchiveEntry::Folder;
        const quint32 below = isFolder ? found.entries[number - 1].record.type : 0;
        quint32 &count = member.parent ? found.entries[member.parent - 1].record.type : found.count;
        // Take a/b with two files in b. Zip and Rar give 2 for b, a and the archive. Tar gives 2,
        // 3 and 1, and other kinds 2, 1 and 1.
        if (countsAllFiles)
            count += isFolder ? below : 1;
        else
            count += kind == ArchiveKind::Tar && member.parent ? below + !member.isImplied : 1;
    }
}

FoundMembers itemsOfMembers(const MemberTree &tree, ArchiveKind kind)
{
    FoundMembers found;
    found.entries.reserve(tree.count());
    for (quint32 number = 1; number <= tree.count(); ++number) {
        const MemberTree::Member &member = tree[number];
        FoundEntry &entry = found.entries.emplace_back();
        entry.name = member.name();
        if (kind == ArchiveKind::StuffIt && entry.name.contains(':')) // stands for "/" on a Mac
            entry.values.insert(ItemField::Name, otherCatalogName(entry.name));
        ItemRecord &record = entry.record;
        record.parent = member.parent;
        record.flags = ItemFlag::Archive | quint32(kind);
        record.created = member.created;
        record.modified = member.modified;
        if (member.type == ArchiveEntry::Folder) {
            record.flags |= ItemFlag::Folder;
        } else {
            record.setSize(member.size);
            record.type = member.typeCode;
            record.creator = member.creatorCode;
        }
    }
    countMembers(tree, kind, found);
    return found;
}
