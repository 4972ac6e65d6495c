#pragma once

#include "catalog/items/itemref.h"
#include "controls/dialogs/toolwindow.h"

class KVItemPickerTextField;
class QCheckBox;
class QLineEdit;
class QPushButton;
class QSlider;
class QVBoxLayout;

// Asks what to find in the photos of some catalogs, and starts the search. The window isn't modal and stays
// open until people search or cancel.
class QSRAITagSearcher : public ToolWindow {
public:
    QSRAITagSearcher();
    // Searches the catalogs that contain the items.
    static void showTagSearcherForCatalogs(const ItemList &items);

protected:
    void databaseWillLoad() override { close(); }

private:
    QLayout *makeForm();
    void showCatalogs(const ItemList &catalogs);
    void validate();
    void find();

    QList<quint32> m_catalogs;
    QVBoxLayout *const m_column;
    QWidget *m_heading = nullptr;
    KVItemPickerTextField *const m_tag;
    QSlider *const m_probability;
    QCheckBox *const m_usesAlbum;
    QLineEdit *const m_album;
    QPushButton *m_find;
};
