#pragma once

#include "catalog/items/vextalitem.h"
#include "core/base/notification.h"
#include "search/duplicates/duplicatelist.h"

namespace Notify {
inline constexpr Notification<> DuplicatesStart{"dupSearchStart"}; // the list is another one, still empty
inline constexpr Notification<quint64> DuplicatesNew{"dupSearchNew"}; // groups or unique items so far
inline constexpr Notification<> DuplicatesDone{"dupSearchDone"};
inline constexpr Notification<> DuplicatesChanged{"dupSearchChangd"}; // some have left, or all
}

// A file or folder among the duplicates. The first of a group is its head, and has the others as children.
class VextalItemDuplicate : public VextalItem {
public:
    using ListRef = std::shared_ptr<const DuplicateList>;

    VextalItemDuplicate(const DuplicateMember &member, const ItemRef &parent, ListRef list, size_t group);

    // All that are the same as this one, with itself, as far as they are still there.
    std::vector<DuplicateMember> group() const { return m_list->membersOf(m_group); }
    std::vector<DuplicateMember> entriesOf(const DuplicateMember &member) const
    {
        return m_list->entriesOf(member);
    }
    DuplicateMember head() const { return m_list->head(m_group); }
    size_t groupNumber() const { return m_group; }
    quint64 twins() const; // below this one

    QString description() const override;

protected:
    std::optional<ItemList> loadSubNodes() override;

private:
    const ListRef m_list;
    const size_t m_group;
};

// What the last search for duplicates has found. It follows the database: what is deleted leaves the list,
// and with the update of a catalogue it ends, since the IDs mean others. Main thread.
class DuplicateItems {
public:
    static DuplicateItems &singleton(); // first asked at start, before there are windows

    ItemRef root() const; // the groups, or the unique items
    VextalItemDuplicate::ListRef list(); // as the catalogues are now

    // Around a search. False: its catalogues have changed so much that the list stays empty.
    void duplicateItemsPrepare(const dupSearchParamBlock &what);
    bool duplicateItemsDone(DuplicateGroups &&groups, const dupSearchParamBlock &what);

private:
    DuplicateItems();

    void itemDeleted(const pmrToken &item);
    void catalogChanged(quint32 catalog);
    void clear();
    void dropVanished();
    void announceChange();

    std::shared_ptr<DuplicateList> m_list = std::make_shared<DuplicateList>();
    QSet<quint32> m_changed; // catalogues that may have lost items
    bool m_isSearching = false;
    bool m_willLook = false;
    bool m_willAnnounce = false;
    QObject m_observer;
};
