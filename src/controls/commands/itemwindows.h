#pragma once

#include "catalog/items/itemref.h"
#include "core/base/hook.h"

struct findQueryRecord;

// The windows that show items, for those that stay open beside them. Main thread.
class ItemWindows : public Hook<ItemWindows> {
public:
    virtual ItemList frontmostSelection() { return {}; }
    virtual void runQuery(const findQueryRecord &) { } // in the main window, which comes to the front

protected:
    ItemWindows() = default;
};
