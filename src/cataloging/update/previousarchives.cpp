/*
 * Links an archive found by an update to its old item, and matches the members of both by path.
 * recognise() decides whether the old contents can be reused, and recallMembers() turns those into
 * a list. For an archive that was read again, recogniseMembers() and hasMoreNow() rely on match().
 * In these lists a member's parent is a position counted from 1, and 0 is the archive itself.
 */
#include "cataloging/update/previousarchives.h"

#include "cataloging/update/archivekinds.h"
#include "cataloging/update/jolietname.h"

#include <algorithm>

PreviousArchives::PreviousArchives(
    const PreviousItems &items, const Annotations &annotations, const catSettingsBlock &settings)
    : m_items(items)
    , m_annotations(annotations)
    , m_settings(settings)
{
}

void PreviousArchives::recognise(const ItemRecord &before, FoundEntry &entry, bool isSame) const
{
    if (entry.record.isFolder() && !isSparseBundleName(entry.name)) // unpacked under its own name
        return;
    if (entry.archiveKind == ArchiveKind::None && !m_annotations.areIn(before.id))
        return;
    const bool wantsNewPictures = entry.archiveKind == ArchiveKind::DiskImage
        && (m_settings.regeneratePhotoThumbs || m_settings.regenerateVideoThumbs);
    entry.previousArchive = before.id;
    const bool namesMayBeCut = entry.archiveKind == ArchiveKind::DiskImage && mayHoldCutNames(before.id);
    // Old members have neither new thumbnails nor the full form of cut names, so such an image
    // can't reuse them even if it's unchanged.
    entry.hasSameMembers = isSame && before.creator != membersAreStale && !wantsNewPictures && !namesMayBeCut;
    entry.contents.reset(); // for a sparse bundle
    if (entry.record.isFolder() && entry.record.size() == 0)
        entry.record.setSize(before.size());
}

bool PreviousArchives::mayHoldCutNames(quint32 image) const
{
    return std::ranges::any_of(m_items.allBelow(image), [&](quint32 id) {
        const QByteArray name = itemName(m_items.data(), id);
        // UTF-8 never has fewer bytes than UTF-16 has units, so the first test skips short names
        // without decoding them.
        return name.size() >= longestJolietName && QString::fromUtf8(name).size() == longestJolietName;
    });
}

FoundMembers PreviousArchives::recallMembers(quint32 archive) const
{
    const std::vector<quint32> ids = m_items.allBelow(archive);
    FoundMembers members;
    members.entries.reserve(ids.size());
    for (const quint32 id : ids) {
        ItemRecord &record = members.entries.emplace_back(m_items.asItWas(*m_items.data().record(id))).record;
        // Needs the order by ID. If 11, 12 and 15 are below archive 10, a member of folder 12 gets
        // parent 2.
        const auto folder = std::ranges::lower_bound(ids, record.parent);
        record.parent = record.parent == archive ? 0 : quint32(folder - ids.begin()) + 1;
    }
    return members;
}

// Finds members by folder and name. If an archive has several members with the same path, they are matched in
// order.
PreviousArchives::MatchedMembers PreviousArchives::match(quint32 archive, const FoundMembers &members) const
{
    QHash<std::pair<quint32, QByteArray>, QList<const ItemRecord *>> before;
    for (const quint32 id : m_items.allBelow(archive)) {
        const ItemRecord *item = m_items.data().record(id);
        before[{item->parent, m_items.nameKey(*item)}].append(item);
    }
    MatchedMembers matched;
    std::vector<quint32> formerIDs{archive}; // of folders, by position; 0 for other members
    for (const FoundEntry &entry : members.entries) {
        // Folders must come before their members, or formerIDs has no element for them yet.
        // Members of a new folder look under 0, not in another old folder.
        const auto found = before.find({formerIDs[entry.record.parent], nameKey(entry.catalogName())});
        const ItemRecord *item = found == before.end() || found->isEmpty() ? nullptr : found->takeFirst();
        formerIDs.push_back(item && entry.record.isFolder() ? item->id : 0);
        matched.former.push_back(item);
    }
    const QSet<quint32> folders(formerIDs.begin(), formerIDs.end());
    // A missing folder is left over in its own parent, so the members of unmatched folders needn't
    // count again.
    for (const auto &[place, missing] : before.asKeyValueRange())
        matched.areComplete &= missing.isEmpty() || !folders.contains(place.first);
    return matched;
}

void PreviousArchives::recogniseMembers(quint32 archive, FoundMembers &members) const
{
    const MatchedMembers matched = match(archive, members);
    for (size_t i = 0; i < matched.former.size(); ++i) {
        if (matched.former[i])
            m_annotations.keep(*matched.former[i], members.entries[i]);
    }
}

bool PreviousArchives::hasMoreNow(quint32 archive, const FoundMembers &members) const
{
    const MatchedMembers matched = match(archive, members);
    // One missing old member makes this false, however many new ones there are.
    return matched.areComplete && std::ranges::count(matched.former, nullptr) > 0;
}
