#pragma once

#include "search/duplicates/duplicatesearch.h"

#include <QSet>
#include <map>

// The groups found by the last search, and which of their members still exist. Main thread.
class DuplicateList {
public:
    DuplicateList() = default;
    DuplicateList(DuplicateGroups &&groups, const dupSearchParamBlock &what);

    bool isUniqueOnly() const { return m_uniqueOnly; }
    bool isOfFolders() const { return m_foldersOnly; }
    size_t count() const { return m_groups.count(); } // includes groups that are gone
    DuplicateMember head(size_t group) const { return m_groups.members[begin(group)]; }
    bool hasHead(size_t group) const { return !m_gone[begin(group)]; }
    std::vector<DuplicateMember> membersOf(size_t group) const; // those that still exist, the head first
    bool hasTwins(size_t group) const; // apart from the head
    // All catalog entries of a member's file: the member itself, then the same file in other catalogs.
    std::vector<DuplicateMember> entriesOf(const DuplicateMember &member) const;

    enum class Removed { Nothing, Member, LastTwin };
    Removed remove(const DuplicateMember &member);
    // Those of the items that are members, or other entries of their files.
    std::vector<quint32> entriesAmong(quint32 catalog, const std::vector<quint32> &items);
    // Shows restored items again. The keys are the IDs that they had before, the values those that they have
    // now. Returns whether the list has changed.
    bool putBack(const std::map<DuplicateMember, DuplicateMember> &items);
    // Removes members whose items no longer exist in these catalogs. Returns whether there were any.
    bool dropVanished(const QSet<quint32> &catalogs);
    bool idsHold() const; // false after a catalog was updated or removed

private:
    size_t begin(size_t group) const { return m_begins.empty() ? group : m_begins[group]; }
    size_t end(size_t group) const { return begin(group + 1); }
    size_t placeOf(const DuplicateMember &member);

    DuplicateGroups m_groups;
    bool m_uniqueOnly = false;
    bool m_foldersOnly = false;
    std::vector<quint32> m_begins; // where groups begin, and the end; empty if each has one member
    std::vector<bool> m_gone;
    std::vector<quint32> m_places; // sorts members by their IDs; made when first needed
};
