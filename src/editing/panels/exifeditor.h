#pragma once

#include "catalog/changes/itemchange.h"

#include <QDialog>

class DatePickerControl;
class QFormLayout;

// Edits what a camera or scanner has written about pictures. Writes only fields that people change.
class TavEXIFEditor : public QDialog {
public:
    static void editEXIFDataForItems(const ItemList &items);

private:
    explicit TavEXIFEditor(const ItemList &items);
    void addDate(QFormLayout *form);
    void accept() override; // does nothing until the date is complete or empty

    const ItemList m_items;
    ItemChange m_change;
    DatePickerControl *const m_date;
};
