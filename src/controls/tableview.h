#pragma once

#include "controls/outlineview.h"

// The children of one container, rootIndex(), as a flat list without a header.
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
