#pragma once

#include "catalog/items/itemref.h"
#include "core/base/hook.h"
#include "core/base/notification.h"

class QWidget;
struct findQueryRecord;

namespace Notify {
inline constexpr Notification<> SelectionChanged{"selectionChanged"}; // ask for frontmostSelection()
}

// The windows that show items, for those that stay open beside them. Main thread.
class ItemWindows : public Hook<ItemWindows> {
public:
    virtual QWidget *frontmostWindow() { return nullptr; }
    virtual ItemList frontmostSelection() { return {}; } // in it
    // In the main window, which comes to the front.
    virtual void runQuery(const findQueryRecord &) { }
    virtual void showItem(const ItemRef &) { } // selected in its folder

protected:
    ItemWindows() = default;
};
