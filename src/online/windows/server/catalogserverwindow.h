#pragma once

#include <QDialog>

// The settings of the catalogue server, over a window.
class VXCatalogServerGUIController : public QDialog {
public:
    VXCatalogServerGUIController();

    static void displayGUIForWindow(QWidget *window);
};
