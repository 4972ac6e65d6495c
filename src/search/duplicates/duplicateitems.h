#pragma once

#include "catalog/items/vextalitem.h"
#include "core/base/notification.h"
#include "search/duplicates/duplicatelist.h"

namespace Notify {
inline constexpr Notification<> DuplicatesStart{"dupSearchStart"}; // the list is new and still empty
inline constexpr Notification<quint64> DuplicatesNew{"dupSearchNew"}; // groups or unique items found so far
inline constexpr Notification<> DuplicatesDone{"dupSearchDone"};
inline constexpr Notification<> DuplicatesChanged{"dupSearchChangd"}; // some items are gone, or all
}

// A file or folder in the list of duplicates. The first one of each group is its head and has the others as
// children.
class VextalItemDuplicate : public VextalItem {
public:
    using ListRef = std::shared_ptr<const DuplicateList>;

    VextalItemDuplicate(const DuplicateMember &member, const ItemRef &parent, ListRef list, size_t group);

    // All files that are duplicates of this one, including itself. Deleted ones are left out.
    std::vector<DuplicateMember> group() const { return m_list->membersOf(m_group); }
    std::vector<DuplicateMember> entriesOf(const DuplicateMember &member) const
    {
        return m_list->entriesOf(member);
    }
    DuplicateMember head() const { return m_list->head(m_group); }
    size_t groupNumber() const { return m_group; }
    quint64 twins() const; // the number of its children
    bool idsHold() const { return m_list->idsHold(); } // of its whole list; see DuplicateList

    QString description() const override;

protected:
    std::optional<ItemList> loadSubNodes() override;

private:
    const ListRef m_list;
    const size_t m_group;
};

// The results of the last search for duplicates. The list follows the database: deleted items disappear from
// it until people undo that. When a catalog with listed files is updated, the list is emptied, because item
// IDs change. Main thread.
class DuplicateItems {
public:
    static DuplicateItems &singleton(); // call this once at start, before there are windows

    ItemRef root() const; // the groups, or the unique items
    VextalItemDuplicate::ListRef list(); // updated to the current state of the catalogs
    std::function<void()> placesOf(quint32 catalog, const std::vector<quint32> &items); // see Searches

    // Call these before and after a search. The second returns false if the catalogs have changed so much
    // that the list stays empty.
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
    QSet<quint32> m_changed; // catalogs that may have lost items
    bool m_isSearching = false;
    bool m_willLook = false;
    bool m_willAnnounce = false;
    QObject m_observer;
};
