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

// All hits: VextalItem::itemWithFoundSet(0). At Notify::NewFounds and SearchDone, appendNewSubNodes() puts
// the hits that came since behind the children it has. After SearchStarted and ClearedFounds drop the
// children: the list is another one.
class VextalItemFoundSet : public VextalItem {
public:
    using VextalItem::VextalItem;

    void appendNewSubNodes() override;

protected:
    std::optional<ItemList> loadSubNodes() override;

private:
    ItemList takeNewHits();

    quint32 m_lastHit = 0; // that was made a child
};

// New items for the hits in the order of the list; with `after`, only for those that were found later.
ItemList fdFoundItemsVextalItemList(const ItemRef &parent = {}, quint32 after = 0);
