#pragma once

#include "controls/dialogs/toolwindow.h"
#include "export/windows/barcodelabel.h"

class QLabel;
class QPushButton;
class QTableWidget;
class VextalItem;

// Makes a barcode from a catalog's name, and prints it on a sheet of labels or saves it.
class VXBarcoderGUI : public ToolWindow {
public:
    VXBarcoderGUI();
    static VXBarcoderGUI &singleton();

    void showGUIForCatalog(const VextalItem &catalog);

private:
    QWidget *labelSelector();
    void printAction();
    void saveAction();

    BarcodeLabel m_label;
    QLabel *const m_icon;
    QLabel *const m_name;
    QLabel *const m_barcode;
    QTableWidget *const m_places;
    QPushButton *const m_print;
    QPushButton *const m_save;
};
