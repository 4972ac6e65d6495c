#pragma once

#include "catalog/items/itemref.h"

#include <QPointer>

class QuickEditPanel;

// A small panel over a view for what people change most: rating, label, keywords and caption. It takes keys
// once people have clicked in it, and closes if the pointer leaves it before. Later it closes when they go on
// elsewhere, and then writes what they changed: into all selected items if the item is one of them. Escape
// closes it without that.
class TavQuickEditController {
public:
    static TavQuickEditController &singleton();
    static bool canShowItem(const VextalItem &item); // a file that takes XMP, and is there now

    void showItem(
        const ItemRef &item, const QPoint &positionInWindow, QWidget *window, const ItemList &withSelection);
    void closeQuickEdit(); // unless people are working in it

private:
    TavQuickEditController() = default;

    QPointer<QuickEditPanel> m_panel;
};
