#pragma once

#include "catalog/items/itemref.h"
#include "core/base/hook.h"
#include "core/base/notification.h"

class QWidget;
struct findQueryRecord;

namespace Notify {
inline constexpr Notification<> SelectionChanged{"selectionChanged"}; // ask for frontmostSelection()
}

// Lets tool windows ask about the windows that show items. Main thread.
class ItemWindows : public Hook<ItemWindows> {
public:
    virtual QWidget *frontmostWindow() { return nullptr; }
    virtual ItemList frontmostSelection() { return {}; } // in that window
    // These act in the main window and bring it to the front.
    virtual void runQuery(const findQueryRecord &) { }
    virtual void showItem(const ItemRef &) { } // shows its folder and selects the item

protected:
    ItemWindows() = default;
};
