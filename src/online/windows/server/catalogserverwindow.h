#pragma once

#include <QDialog>

// The settings of the catalog server, shown as a dialog of a window.
class VXCatalogServerGUIController : public QDialog {
public:
    VXCatalogServerGUIController();

    static void displayGUIForWindow(QWidget *window);
};
