#pragma once

#include "catalog/items/remembereditems.h"

#include <functional>

// The items about which people are typing. An update of their catalog may end meanwhile and give them other
// IDs, and while it runs, the catalog takes no changes. What was typed reaches the right items all the same.
class EditedItems {
public:
    using Write = std::function<void(const ItemList &items)>;

    EditedItems() = default;
    explicit EditedItems(const ItemList &items);

    const ItemList &asBegun() const { return m_items; }
    bool areBeingUpdated() const;
    ItemList now() const; // in the same order; null for those that are gone
    QString missing() const; // the name of one that is gone; null: they are all there
    // At once, or when the update has ended. People are told if it has to wait, and of items that are gone.
    void write(const Write &write) const;
    static void writeWhatWaits(); // for quitting, once the updates have been stopped

private:
    bool tryToWrite(const Write &write) const;

    ItemList m_items;
    RememberedItems m_remembered;
};
