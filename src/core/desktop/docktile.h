#pragma once

#include <QIcon>
#include <QtPlugin>

// The program's tile in the dock. Docks here load no plug-ins, so the icon of the program's windows, which
// they and task bars show while it runs, stands for it.
class DockTile {
public:
    virtual ~DockTile() = default;
    virtual void setContentView(const QIcon &picture) = 0;
    virtual void display() = 0; // until then nothing changes
};

class DockTilePlugIn {
public:
    virtual ~DockTilePlugIn() = default;
    virtual void setDockTile(DockTile *tile) = 0; // null when the program leaves the dock
};

Q_DECLARE_INTERFACE(DockTilePlugIn, "de.kestrovel.tavrolind.docktile/1")
