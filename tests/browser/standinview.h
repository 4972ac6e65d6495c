/*
 * Keeps a copy of the root item's child list and answers questions about indexes, items and the
 * selection from that copy. Reading refills the copy, empties the selection and puts the top index
 * back to 0, while the notices about single items merely add a word to a log. The selection is a
 * set of indexes into the list, so it has to be emptied whenever the list is replaced.
 */
#pragma once

#include "browser/views/itemviewcontroller.h"
#include "catalog/items/vextalitem.h"

#include <QWidget>
#include <set>

// A minimal item view that shows the root's children in their own order and records what it is told.
class StandInView : public ItemViewController {
public:
    QWidget *actualView() const override { return m_widget; }
    int numItemsInView() const override { return int(m_items.size()); }
    int numUnfilteredItems() const override { return numItemsInView(); }
    ItemRef tavrolindItemAtIndex(int index) const override { return m_items.value(index); }
    int indexOfTavrolindItem(const ItemRef &item) const override
    {
        // A null item ends the loop before its first turn and gives noItem. Entries are compared
        // with sameItem, so another object for the same item is found too.
        for (int index = 0; item && index < m_items.size(); ++index) {
            if (m_items[index]->sameItem(*item))
                return index;
        }
        return noItem;
    }

    void appendItems(bool) override { refresh(); }
    bool showSortOrderMenu() const override { return false; }
    void updateSortOrder() override { }

    int numSelected() const override { return int(m_selected.size()); }
    int indexOfFirstSelectedItem() const override
    {
        return m_selected.empty() ? noItem : *m_selected.begin();
    }
    ItemList getSelection() const override
    {
        ItemList items;
        // The set is ordered, so the items come back in the order of the view and not in the order
        // in which they were selected.
        for (const int index : m_selected)
            items.append(m_items[index]);
        return items;
    }
    void selectItems(const ItemList &items) override
    {
        // An empty list keeps the old selection and reports nothing, whereas a list of unknown
        // items clears the selection and does report it.
        if (items.isEmpty())
            return;
        m_selected.clear();
        for (const ItemRef &item : items)
            m_selected.insert(indexOfTavrolindItem(item));
        // Items that aren't in the view were inserted as noItem, which getSelection would
        // otherwise use as an index into m_items.
        m_selected.erase(noItem);
        selectionDidChange();
    }
    // Past the end mid() gives an empty list, and a negative index asks for 0 entries, so in both
    // cases selectItems leaves the selection alone.
    void selectItemAtIndex(int index) override { selectItems(m_items.mid(index, index < 0 ? 0 : 1)); }
    void selectAll() override { selectItems(m_items); }
    void invertSelection() override { }

    int indexOfFirstVisibleItem() const override { return m_top; }
    void scrollItemAtIndexToVisible(int) override { }
    void scrollItemAtIndexToTop(int index) override { m_top = index; }

    QStringList heard;

protected:
    QWidget *makeView() override { return m_widget = new QWidget; }
    void dropItems() override
    {
        m_items.clear();
        m_selected.clear();
    }
    void readItems() override
    {
        heard << "read";
        // The old items go before the root is checked, so a null root leaves an empty view.
        dropItems();
        if (rootItem())
            m_items = rootItem()->subNodes();
        m_top = 0;
    }
    void itemAdded(const pmrToken &) override { heard << "added"; }
    void itemDeleted(const pmrToken &) override { heard << "deleted"; }
    void itemMoved(const pmrToken &) override { heard << "moved"; }
    void itemChanged(const pmrToken &, Change change) override
    {
        heard << (change == Change::Name ? "renamed" : "changed");
    }

private:
    QWidget *m_widget = nullptr;
    ItemList m_items;
    std::set<int> m_selected;
    int m_top = 0;
};
