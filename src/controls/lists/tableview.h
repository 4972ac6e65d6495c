#pragma once

#include "controls/lists/outlineview.h"

// Shows the children of one container, rootIndex(), as a flat list without a header.
class KVTableView : public KVOutlineView {
public:
    explicit KVTableView(ItemTreeModel *model, QWidget *parent = nullptr)
        : KVOutlineView(model, parent)
    {
        setHeaderHidden(true);
        setRootIsDecorated(false);
        setItemsExpandable(false);
    }
};
