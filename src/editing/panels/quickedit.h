#pragma once

#include "catalog/items/itemref.h"

#include <QPointer>

class QuickEditPanel;

// A small panel over a view for the most common changes: rating, label, keywords and caption. It closes when
// the pointer leaves it, unless people have clicked in it. From then on it receives keys, and stays open
// until people click elsewhere, which saves the changes. If the item is selected, they apply to all selected
// items. Escape closes the panel without saving.
class TavQuickEditController {
public:
    static TavQuickEditController &singleton();
    static bool canShowItem(const VextalItem &item); // true if the item's file is available and can store XMP

    void showItem(
        const ItemRef &item, const QPoint &positionInWindow, QWidget *window, const ItemList &withSelection);
    void closeQuickEdit(); // does nothing while people are using it

private:
    TavQuickEditController() = default;

    QPointer<QuickEditPanel> m_panel;
};
