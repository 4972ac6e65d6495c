#pragma once

#include <QMenu>

// The menu of the menu bar that lists what can be ejected, anew each time it opens.
class VXEjectMenuController : public QMenu {
public:
    explicit VXEjectMenuController(QWidget *parent = nullptr);

private:
    void menuNeedsUpdate();
};
