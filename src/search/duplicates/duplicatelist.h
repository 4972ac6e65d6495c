#pragma once

#include "search/duplicates/duplicatesearch.h"

#include <QSet>

// The groups of the last search, and which of their members are still there. Main thread.
class DuplicateList {
public:
    DuplicateList() = default;
    DuplicateList(DuplicateGroups &&groups, const dupSearchParamBlock &what);

    bool isUniqueOnly() const { return m_uniqueOnly; }
    bool isOfFolders() const { return m_foldersOnly; }
    size_t count() const { return m_groups.count(); } // of groups, also of those that are gone
    DuplicateMember head(size_t group) const { return m_groups.members[begin(group)]; }
    bool hasHead(size_t group) const { return !m_gone[begin(group)]; }
    std::vector<DuplicateMember> membersOf(size_t group) const; // still there; the head first
    bool hasTwins(size_t group) const; // beside the head
    // A member's file in the catalogs: itself first, then the entries of other catalogs that list it too.
    std::vector<DuplicateMember> entriesOf(const DuplicateMember &member) const;

    enum class Removed { Nothing, Member, LastTwin };
    Removed remove(const DuplicateMember &member);
    // Members whose items are no longer in these catalogues go; whether there were any.
    bool dropVanished(const QSet<quint32> &catalogs);
    bool idsHold() const; // no catalogue was updated or has gone

private:
    size_t begin(size_t group) const { return m_begins.empty() ? group : m_begins[group]; }
    size_t end(size_t group) const { return begin(group + 1); }
    size_t placeOf(const DuplicateMember &member);

    DuplicateGroups m_groups;
    bool m_uniqueOnly = false;
    bool m_foldersOnly = false;
    std::vector<quint32> m_begins; // of the groups, and the end; empty while each has one member
    std::vector<bool> m_gone;
    std::vector<quint32> m_places; // in the order of their members; made when it is needed
};
