#pragma once

#include "catalog/items/vextalitem.h"

class ListedPart;

// One hit of the last search in the catalogues (livehit.h has those on the disks). It knows its name and what
// stands behind it, also while the search runs and after it has left the list; all other values are those of
// the catalogue or item behind it. After initFoundItemsEngine() the factories of VextalItem make hits and
// found sets from their tokens.
class VextalItemFoundItem : public VextalItem {
public:
    VextalItemFoundItem(std::shared_ptr<const ListedPart> part, quint32 hit, const ItemRef &parent);
    static ItemRef itemWithFoundItemItemID(quint32 hit, const ItemRef &parent = {}); // never null

    ItemRef copyWithParent(const ItemRef &parent) const override;
    pmrToken realToken() const override;
    bool isFolder() const override { return itemIsFolder(); }
    QString name() const override;
    std::optional<float> similarity() const override;

private:
    const std::shared_ptr<const ListedPart> m_part; // null for a hit that is not in the list
};

// New items for the hits in the order of the list; with `after`, only for those that were found later.
ItemList fdFoundItemsVextalItemList(const ItemRef &parent = {}, quint32 after = 0);

// An item whose children are all hits. At Notify::NewFounds and SearchDone, appendNewSubNodes() puts the hits
// that came since behind the children it has. After SearchStarted and ClearedFounds drop the children: the
// list is another one.
template <class Item>
class WithHits : public Item {
public:
    using Item::Item;

    void appendNewSubNodes() override
    {
        if (ItemList *children = this->loadedSubNodes())
            *children += takeNewHits();
        else
            this->subNodes();
    }

protected:
    std::optional<ItemList> loadSubNodes() override
    {
        m_lastHit = 0;
        return takeNewHits();
    }

private:
    ItemList takeNewHits()
    {
        const ItemList hits = fdFoundItemsVextalItemList(this->shared_from_this(), m_lastHit);
        if (!hits.isEmpty())
            m_lastHit = hits.last()->itemSubID();
        return hits;
    }

    quint32 m_lastHit = 0; // that was made a child
};

using VextalItemFoundSet = WithHits<VextalItem>; // VextalItem::itemWithFoundSet(0)
