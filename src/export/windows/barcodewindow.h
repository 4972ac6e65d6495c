#pragma once

#include "controls/dialogs/toolwindow.h"
#include "export/windows/barcodelabel.h"

class QLabel;
class QPushButton;
class QTableWidget;
class VextalItem;

// Makes a barcode of a catalogue's name, prints it on a label of a sheet that people choose, or saves it.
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
