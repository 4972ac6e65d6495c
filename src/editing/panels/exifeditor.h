#pragma once

#include "catalog/items/itemchange.h"

#include <QDialog>

class QFormLayout;

// Edits what a camera or scanner says about pictures. Only the fields that people change are written.
class TavEXIFEditor : public QDialog {
public:
    static void editEXIFDataForItems(const ItemList &items);

private:
    explicit TavEXIFEditor(const ItemList &items);
    void addDate(QFormLayout *form);

    const ItemList m_items;
    ItemChange m_change;
};
