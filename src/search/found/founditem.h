#pragma once

#include "catalog/items/vextalitem.h"

class ListedPart;

// A result of the last search in the catalogs (livehit.h has those on disks). It knows its name and the item
// or catalog it stands for, even while the search is running or after it was removed from the list. All other
// values come from that item or catalog. After initFoundItemsEngine(), the factory functions of VextalItem
// can also create these from tokens.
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
    const std::shared_ptr<const ListedPart> m_part; // null if the result isn't in the list
};

// Creates items for the results, in the order of the list. With `after`, only for results that were found
// after that one.
ItemList fdFoundItemsVextalItemList(const ItemRef &parent = {}, quint32 after = 0);

// Adds items for the results that were found after the last of these.
ItemList fdWithNewHits(ItemList hits, const ItemRef &parent);

// An item with all results as its children. On Notify::NewFounds and Notify::SearchDone, call
// appendNewSubNodes() to add the new ones. After Notify::SearchStarted and Notify::ClearedFounds, drop the
// children, because the list is a new one.
template <class Item>
class WithHits : public Item {
public:
    using Item::Item;

    void appendNewSubNodes() override
    {
        this->setSubNodes(fdWithNewHits(this->subNodes(), this->shared_from_this()));
    }

protected:
    std::optional<ItemList> loadSubNodes() override
    {
        return fdFoundItemsVextalItemList(this->shared_from_this());
    }
};

using VextalItemFoundSet = WithHits<VextalItem>; // VextalItem::itemWithFoundSet(0)
