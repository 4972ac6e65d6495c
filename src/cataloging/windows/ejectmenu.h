#pragma once

#include <QMenu>

// A menu of everything that can be ejected. The list is updated each time the menu opens.
class VXEjectMenuController : public QMenu {
public:
    explicit VXEjectMenuController(QWidget *parent = nullptr);

private:
    void menuNeedsUpdate();
};
